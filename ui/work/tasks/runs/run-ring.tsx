/*
 * Maps a run's status to the state of its agent's ring, and adds the progress while it works.
 */
import { AgentRing, type AgentState } from "@core";
import type { CrewlineRun } from "../../../crewline";
import { isLiveRunStatus } from "./run-words";

const WAITING = ["awaiting_input", "waiting_for_human"];

/** The run's agent, as a ring that says how far it is. */
export function RunRing({ run: { agentId, agentName = "Agent", status, progress } }: { run: CrewlineRun }) {
  // Live statuses, "stale" among them, come first; what is neither live nor waiting is idle.
  const state: AgentState = isLiveRunStatus(status) ? "working" : WAITING.includes(status) ? "waits" : "idle";
  // Percent becomes a fraction: 40 gives 0.4.
  const done = state === "working" && progress !== undefined ? progress / 100 : undefined;
  return (
    <span className="mark">
      <AgentRing id={agentId} name={agentName} size="sm" state={state} done={done} />
    </span>
  );
}
