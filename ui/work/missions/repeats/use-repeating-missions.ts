/*
 * Keeps the state behind the list of repeating missions and carries out the actions on it. Loading
 * fills `phase`, and an action runs through `act`, then passes its outcome to `settle`, which
 * shows an error or loads the list again. Schedules are never patched locally, so what is shown
 * comes from the engine's latest list.
 */
import { useLatest, useNewest, useOneAtATime } from "@core";
import { useCallback, useEffect, useState } from "react";
import { type MissionNote, noteOf } from "../requests/mission-messages";
import type { MissionSchedule, ScheduleRunnerList } from "./mission-schedule";
import {
  changeMissionSchedule,
  listMissionSchedules,
  listScheduleRunners,
  type ScheduleChange,
  setScheduleRunner,
} from "./schedule-requests";

export type RepeatsPhase =
  | { kind: "loading" | "unavailable" }
  | { kind: "error"; note: MissionNote }
  | { kind: "ready"; schedules: MissionSchedule[] };

export interface RunnerEdit {
  scheduleId: string;
  list: ScheduleRunnerList;
  value: string;
}

/** The repeating missions and what can be done about them, one thing at a time. */
export function useRepeatingMissions(reloadKey: number, onAvailability?: (available: boolean) => void) {
  const [phase, setPhase] = useState<RepeatsPhase>({ kind: "loading" });
  const { running: busyId, run } = useOneAtATime();
  const [deletingId, setDeletingId] = useState<string | null>(null);
  const [note, setNote] = useState<MissionNote | null>(null);
  const [edit, setEdit] = useState<RunnerEdit | null>(null);
  const begin = useNewest();
  // Lets `load` reach the current callback without depending on it. As a dependency, a new
  // function from the parent on each render would load the list each time.
  const tell = useLatest(onAvailability);

  const load = useCallback(async () => {
    const isNewest = begin();
    const answer = await listMissionSchedules();
    // A later load has begun, so this older answer must not overwrite its result.
    if (!isNewest()) return;
    // A failed load says nothing about whether missions can repeat here, so the parent keeps what
    // it was last told.
    if (answer.kind !== "error") tell.current?.(answer.kind === "ok");
    setPhase(answer.kind === "ok" ? { kind: "ready", schedules: answer.schedules } : answer);
  }, [begin]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a raised key loads anew
  useEffect(() => void load(), [load, reloadKey]);

  const act = <T>(id: string, work: () => Promise<T>) =>
    run(id, () => {
      // Inside the work, so the old note is cleared when an action starts and not by a call that
      // is turned away.
      setNote(null);
      return work();
    });
  const settle = (outcome: ScheduleChange) => {
    // "gone" loads anew as well, which removes the vanished schedule from the list.
    if (outcome.kind === "error") setNote(outcome.note);
    else void load();
  };

  return {
    phase,
    busyId,
    deletingId,
    setDeletingId,
    note,
    edit,
    setEdit,
    async change(id: string, change: "pause" | "resume" | "delete") {
      const outcome = await act(id, () => changeMissionSchedule(id, change));
      // No outcome means that the work did not run, so the open question stays as it is.
      if (!outcome) return;
      setDeletingId(null);
      settle(outcome);
    },
    async chooseRunner({ id, taskCapability }: MissionSchedule) {
      const answer = await act(id, listScheduleRunners);
      if (!answer) return;
      setDeletingId(null);
      // The select's empty string stands for automatic, so both null and undefined are turned into
      // it.
      if (answer.kind === "ok") setEdit({ scheduleId: id, list: answer.list, value: taskCapability ?? "" });
      else if (answer.kind === "error") setNote(answer.note);
      else setNote(noteOf("info", "Changing who runs it is not available right now."));
    },
    async saveRunner() {
      if (!edit) return;
      const outcome = await act(edit.scheduleId, () => setScheduleRunner(edit.scheduleId, edit.value));
      if (!outcome) return;
      // On an error the choice stays open with its value, ready for another try. The success note
      // set next survives `settle`, which on success just loads the list.
      if (outcome.kind !== "error") setEdit(null);
      if (outcome.kind === "ok") setNote(noteOf("ok", "Saved. It applies from the next run."));
      settle(outcome);
    },
  };
}
