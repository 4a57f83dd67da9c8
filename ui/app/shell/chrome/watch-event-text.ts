import type { CrewlineWatchEvent } from "../../../crewline";

/** The two lines of a notice. */
export function watchEventText(event: CrewlineWatchEvent): { title: string; detail: string } {
  const { kind, taskKey, title, status, agentName, snippet } = event;
  const task = taskKey || title || "Task";
  if (kind === "status") return { title: task, detail: `Status → ${(status ?? "").replaceAll("_", " ")}` };
  if (kind === "inbox") return { title: task, detail: snippet || "Crewline update" };
  return { title: `${agentName || "Agent"} replied`, detail: [taskKey, snippet].filter(Boolean).join(" · ") };
}

/** How long ago something was, in the largest whole unit. */
export function watchEventAge(ts: number, now: number): string {
  const minutes = Math.floor((now - ts) / 60_000);
  if (minutes < 1) return "just now";
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}
