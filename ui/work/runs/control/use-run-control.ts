/*
 * Keeps what is known about the control of one run and gives the view a model with two ways to act
 * on it, act and refresh. Readings come through the poller, asked once at the start and then by
 * the live ticker. Writes go out from act and are reported to the poller, so that a reading begun
 * before them can't put an older state back. Everything ends in one Known record, from which the
 * model is worked out at each render.
 */
import { isUserAdmin, useLatest } from "@core";
import { useEffect, useRef, useState } from "react";
import { startLiveTicker } from "../live-ticker";
import { createControlPoller, type RecheckRun } from "./control-poller";
import { controlFailureText, runControlModel } from "./run-control-model";
import {
  type ControlFailure,
  fetchRunControl,
  type RunControlState,
  releaseRunControl,
  takeRunControl,
} from "./run-control-state";

interface Known {
  control: RunControlState | null;
  hidden: boolean;
  /** The run has ended meanwhile. */
  finished: boolean;
  denied: boolean;
  unsupported: boolean;
  busy: boolean;
  note: string | null;
  /** Live updates have come to their end. */
  expired: boolean;
}

const NOTHING: Known = {
  ...{ control: null, hidden: false, finished: false, denied: false, unsupported: false },
  ...{ busy: false, note: null, expired: false },
};

/** Control over a run that goes on. It belongs to one run: another one gets a new component. */
export function useRunControl(runId: string, recheckRun: RecheckRun) {
  const [known, setKnown] = useState(NOTHING);
  // Merges into the state of that moment, so an answer that comes late doesn't undo fields learnt
  // meanwhile.
  const learn = (news: Partial<Known>) => setKnown((before) => ({ ...before, ...news }));
  // The poller is made once, but the caller may pass a new recheckRun at each render; through the
  // ref it calls the latest.
  const latestRecheck = useLatest(recheckRun);
  const [poller] = useState(() =>
    createControlPoller({
      read: () => fetchRunControl(runId),
      apply: (reading) =>
        reading === "hidden" ? learn({ control: null, hidden: true }) : learn({ control: reading, hidden: false }),
      recheckRun: () => latestRecheck.current(),
      onRunFinished: () => learn({ finished: true }),
    }),
  );

  useEffect(() => void poller.refresh(), [poller]);

  // When this turns false, the cleanup of the effect stops the ticker. refresh takes expired back,
  // which starts a new ticker with its full time.
  const isFollowed = !known.finished && !known.hidden && !known.expired;
  useEffect(() => {
    if (!isFollowed) return;
    return startLiveTicker({
      tick: () => void poller.tick(),
      keepGoing: () => true,
      onExpire: () => setKnown((before) => ({ ...before, expired: true })),
    });
  }, [isFollowed, poller]);

  const fail = (failure: ControlFailure) => {
    const { kind } = failure;
    // A conflict can bring the state that won, which is then shown at once.
    const carried = kind === "conflict" ? failure.state : null;
    learn({
      note: controlFailureText(failure),
      ...(kind === "not_active" && { finished: true }),
      ...(kind === "denied" && { denied: true }),
      ...(kind === "unsupported" && { unsupported: true }),
      ...(carried && { control: carried }),
    });
    // After a network failure it is open whether the write arrived, so the poller isn't told that
    // one is done.
    if (kind !== "network") poller.writeDone(carried);
    if (kind === "conflict" || kind === "invalid_epoch" || kind === "denied") void poller.refresh();
  };

  // A ref, because known.busy changes only with the next render, and a second click before that
  // would send a second write.
  const isBusy = useRef(false);
  const act = async (kind: "take" | "release") => {
    if (!known.control || isBusy.current) return;
    isBusy.current = true;
    learn({ busy: true, note: null });
    // Handing back names the epoch of the state on screen: with epoch 4 shown, 4 is sent.
    const write = await (kind === "take" ? takeRunControl(runId) : releaseRunControl(runId, known.control.epoch));
    isBusy.current = false;
    if (write.failure) fail(write.failure);
    else {
      if (write.state) learn({ control: write.state });
      poller.writeDone(write.state);
      // The write went through but brought no state, so the old one stays until this reading
      // comes.
      if (!write.state) void poller.refresh();
    }
    learn({ busy: false });
  };

  const model = runControlModel({ ...known, state: known.control, isLive: !known.finished, isAdmin: isUserAdmin() });
  return {
    ...{ model, control: known.control, busy: known.busy, note: known.note, expired: known.expired, act },
    refresh() {
      learn({ expired: false });
      void poller.refresh();
      // Only a plain false ends the run here; null, from a reading that brought no run, changes
      // nothing.
      void recheckRun().then((goesOn) => goesOn === false && learn({ finished: true }));
    },
  };
}
