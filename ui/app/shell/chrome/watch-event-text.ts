import type { CrewlineWatchEvent } from "../../../crewline";

/** The two lines of a notice. */
export function watchEventText(event: CrewlineWatchEvent): { title: string; detail: string } {
  const { kind, taskKey, title, status, agentName, snippet } = event;
  const task = taskKey || title || "Task";
  if (kind === "status") return { title: task, detail: `Status → ${(status ?? "").replaceAll("_", " ")}` };
  if (kind === "inbox") {
    // It begins with the task's name, which may stand above it already.
    const news = snippet?.startsWith(`${task} — `) ? snippet.slice(task.length + 3) : snippet;
    return { title: task, detail: news || "Crewline update" };
  }
  return { title: `${agentName || "Agent"} replied`, detail: [taskKey, snippet].filter(Boolean).join(" · ") };
}
