import { useLatest } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import type { MissionRead } from "../mission";
import { type MissionPoller, pollMission } from "./poll-mission";
import { type MissionFailureKind, type MissionReadResult, readMission } from "./read-mission";
import { recordMissionRead } from "./recent-missions";

export interface FollowedMission {
  /** The last good read, which outlives a failure. */
  read: MissionRead | null;
  failure: MissionFailureKind | null;
  loading: boolean;
  refresh: () => void;
  /** Shows what an action was answered at once, and reads again in any case. */
  take: (read: MissionRead | null) => void;
}

const LOADING = { read: null, failure: null, loading: true };
const isMissing = (failure: MissionFailureKind) => failure === "not_found" || failure === "gone";

/** Reads a mission and keeps it fresh while it is shown. The component that asks belongs to one mission. */
export function useMissionRead(id: string, onResult?: (result: MissionReadResult) => void): FollowedMission {
  const [state, setState] = useState<Pick<FollowedMission, "read" | "failure" | "loading">>(LOADING);
  const poller = useRef<MissionPoller>(null);
  const listener = useLatest(onResult);

  useEffect(() => {
    setState(LOADING);
    const followed = pollMission(
      () => readMission(id),
      (result) => {
        recordMissionRead(id, result);
        listener.current?.(result);
        setState(({ read }) => {
          if (result.ok) return { read: result.data, failure: null, loading: false };
          return { read: isMissing(result.failure) ? null : read, failure: result.failure, loading: false };
        });
      },
    );
    poller.current = followed;
    return followed.stop;
  }, [id]);

  const refresh = useCallback(() => {
    setState((before) => ({ ...before, loading: true }));
    poller.current?.refresh();
  }, []);
  const take = useCallback(
    (read: MissionRead | null) => {
      if (read?.mission.id === id) setState({ read, failure: null, loading: false });
      poller.current?.refresh();
    },
    [id],
  );
  return { ...state, refresh, take };
}
