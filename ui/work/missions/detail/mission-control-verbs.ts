import type { MissionProjection } from "../mission";
import type { MissionVerb } from "../requests/transition-mission";

type Controlled = Pick<MissionProjection, "controls" | "status" | "terminal">;

/** What the engine lets the user do with the mission as a whole. One that has not begun is started, not resumed. */
export function missionControlVerbs({ controls, status }: Controlled): MissionVerb[] {
  const isQueued = status === "queued";
  const offered: Record<MissionVerb, boolean> = {
    start: controls.includes("start") || (isQueued && controls.includes("resume")),
    pause: controls.includes("pause"),
    resume: controls.includes("resume") && !isQueued,
    cancel: controls.includes("cancel"),
  };
  return (["start", "pause", "resume", "cancel"] as const).filter((verb) => offered[verb]);
}

/** Which panels change the mission's work. */
export function missionWorkActions({ controls, status, terminal }: Controlled): ("add" | "complete")[] {
  if (terminal) return [];
  const isGoing = status !== "queued" && status !== "paused";
  const canComplete = controls.includes("complete") || (isGoing && controls.includes("cancel"));
  return canComplete ? ["add", "complete"] : ["add"];
}
