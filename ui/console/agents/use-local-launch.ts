/*
 * Tracks whether one agent runs on this computer, and starts or stops it through the desktop
 * bridge. A poll refreshes the running flag and, for hosted agents, the session count; a second
 * effect asks for the host's readiness at the start and on window focus. Launch, stop and reset go
 * through one wrapper that owns the busy flag and the error text, and they write the same state as
 * the poll.
 */
import { bridge, failureText, pollWhileVisible, useNewest } from "@core";
import type { HostReadiness } from "@shared/bridge";
import { useCallback, useEffect, useState } from "react";
import { askHostReadiness } from "../../code";
import { describeLaunchError } from "./launch-error-text";

const LAUNCH_STATUS_POLL_MS = 5000;
/** In place of a goal: the agent stays, and this computer answers for it until it is stopped. */
export const HOST_GOAL = "--host";

/** An agent on this computer: whether it runs here, and the ways to begin and end that. */
export function useLocalLaunch(agentId: string, isHosted: boolean) {
  const [running, setRunning] = useState(false);
  const [readiness, setReadiness] = useState<HostReadiness["state"] | null>(null);
  const [sessions, setSessions] = useState<number | null>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const begin = useNewest();

  const refresh = useCallback(async () => {
    const isNewest = begin();
    const status = await bridge()?.agentLaunchStatus?.(agentId);
    // A look overtaken by a newer one stops here, so that a slow answer can't overwrite fresher
    // state. The check is repeated after the second await for the same reason.
    if (!isNewest()) return;
    if (status) setRunning(Boolean(status.running));
    if (!isHosted) return;
    const summary = await bridge()?.agentHostSessions?.(agentId);
    // A refused or absent answer gives null, which keeps an unknown count apart from a count of 0.
    if (isNewest()) setSessions(summary?.ok ? (summary.sessions ?? null) : null);
  }, [agentId, isHosted, begin]);

  useEffect(() => {
    const look = () => void refresh().catch(() => undefined);
    look();
    return pollWhileVisible(look, LAUNCH_STATUS_POLL_MS, document);
  }, [refresh]);

  // The user may have installed it, or signed in, in another program.
  useEffect(() => {
    if (!isHosted) return;
    let left = false;
    // `left` drops an answer that arrives after cleanup, and an empty answer keeps the last
    // readiness.
    const check = () => void askHostReadiness().then((answer) => !left && answer && setReadiness(answer.state));
    check();
    window.addEventListener("focus", check);
    return () => {
      left = true;
      window.removeEventListener("focus", check);
    };
  }, [isHosted]);

  /** Gives whether it worked. */
  const act = async (work: () => Promise<string | null>): Promise<boolean> => {
    setBusy(true);
    setError(null);
    // A rejection becomes text like any returned failure, so null is the one sign of success.
    const failure = await work().catch((error) => failureText(error, "launch failed"));
    setBusy(false);
    setError(failure);
    return failure === null;
  };

  return {
    running,
    readiness,
    sessions,
    busy,
    error,
    clearError: () => setError(null),
    launch: (goal: string, persistSessions: boolean) =>
      act(async () => {
        // Spreading an empty list leaves the third argument out altogether, unless the goal is
        // HOST_GOAL and sessions are to persist.
        const options = goal === HOST_GOAL && persistSessions ? [{ persistSessions }] : [];
        const answer = await bridge()?.agentLaunchHere?.(agentId, goal, ...options);
        if (!answer) return "desktop bridge unavailable";
        if (!answer.ok) return describeLaunchError(answer.error || "launch refused");
        setRunning(true);
        return null;
      }),
    stop: () =>
      act(async () => {
        const answer = await bridge()?.agentLaunchStop?.(agentId);
        if (!answer?.ok) return "Could not stop the agent.";
        setRunning(false);
        return null;
      }),
    resetSessions: () =>
      act(async () => {
        const answer = await bridge()?.agentHostSessions?.(agentId, "reset");
        if (!answer?.ok) return "Could not reset the sessions.";
        setSessions(0);
        return null;
      }),
    // Runs outside `act`: busy and error stay as they are, and a rejection is swallowed.
    forgetSessions: () =>
      void bridge()
        ?.agentHostSessions?.(agentId, "sweep")
        .catch(() => undefined),
  };
}
