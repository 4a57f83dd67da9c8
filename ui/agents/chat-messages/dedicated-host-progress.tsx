/*
 * Turns the latest progress from the context into a status line and draws it anew each second, so
 * that the age of the report goes on growing between two reports.
 */
import { Busy, useVisibleInterval } from "@core";
import { useContext, useReducer } from "react";
import { dedicatedHostProgressText } from "../dedicated-host";
import { HostTurnContext } from "./chat-contexts";

/** How far a turn is on the owner's machine. */
export function DedicatedHostProgress() {
  const { progress } = useContext(HostTurnContext);
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  // Without progress no redraw is asked for; the hook still has to stand before the early return,
  // to keep the order of hooks.
  useVisibleInterval(redraw, 1000, progress !== null);
  if (!progress) return null;
  return (
    <p className="host-progress" role="status" data-testid="dedicated-host-progress">
      <Busy />
      {dedicatedHostProgressText(progress.value, Date.now() - progress.receivedAt)}
    </p>
  );
}
