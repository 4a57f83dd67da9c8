/*
 * Runs captures one after another and decides which answers reach the screen. Periodic ticks
 * respect a pause computed from failures and server waits, while a refresh starts at once and may
 * overlap a capture in flight. Sequence numbers settle such overlaps, and stopping turns every
 * late answer into a no-op.
 */
import { RUN_RECHECK_EVERY } from "../live-ticker";
import type { CaptureAnswer, RunFrame } from "./capture-answer";
import { type CaptureStep, captureBackoffMs, captureStep, LOST_IMAGE } from "./capture-step";

export interface CaptureDriverOptions {
  capture: () => Promise<CaptureAnswer>;
  loadImage: (frame: RunFrame) => Promise<Blob | "gone" | "failed">;
  /** An image takes the place of the last one; without one that stays. */
  apply: (step: CaptureStep, image: Blob | null) => void;
  recheckRun: () => Promise<boolean | null>;
  onRunFinished: () => void;
  /** Whether anybody could see what comes: the window is on screen and live updates have not expired. */
  isWatched: () => boolean;
}

/** Asks for one picture of the agent's screen after the other; a newer answer always wins. */
export function createCaptureDriver(options: CaptureDriverOptions) {
  const { capture, loadImage, apply, recheckRun, onRunFinished, isWatched } = options;
  let isStopped = false;
  let sequence = 0;
  let applied = 0;
  // A count rather than a flag, because a refresh can start while another capture is still open.
  let open = 0;
  let ticks = 0;
  let failures = 0;
  let nextAt = 0;
  let shownFrame: string | null = null;
  let followUp: ReturnType<typeof setTimeout> | undefined;

  const recheck = async () => {
    // Only an explicit false ends the run; null leaves things as they are. The stop check comes
    // after the wait because the driver may have been stopped meanwhile.
    if ((await recheckRun()) === false && !isStopped) onRunFinished();
  };

  async function run(): Promise<void> {
    const own = ++sequence;
    // If captures 1 and 2 overlap and 2 is applied first, then 1 < 2 and the late answer is
    // dropped.
    const isOld = () => isStopped || own < applied;
    open += 1;
    try {
      const answer = await capture();
      if (isOld()) return;
      let step = captureStep(answer, shownFrame !== null);
      let image: Blob | null = null;
      // A frame already on screen is not downloaded again. Its image stays null, which leaves the
      // shown picture in place.
      if (step.frame && step.frame.id !== shownFrame) {
        const loaded = await loadImage(step.frame);
        // Checked a second time, since a newer capture may have been applied during the download.
        if (isOld()) return;
        if (loaded instanceof Blob) {
          image = loaded;
          shownFrame = step.frame.id;
        } else step = { ...step, frame: null, ...(loaded === "failed" && LOST_IMAGE) };
      }
      // Set only once the image is settled, so a newer capture that is still loading does not
      // suppress an older one that is ready.
      applied = own;
      settle(step);
      apply(step, image);
      if (step.runFinished) {
        onRunFinished();
        void recheck();
      }
    } finally {
      open -= 1;
    }
  }

  function settle({ failure, retryAfterMs, followUp: isFollowed, stop }: CaptureStep): void {
    failures = failure ? failures + 1 : 0;
    // The longer pause wins. The first failure waits one refresh interval, the third four, up to a
    // minute; a success without a server wait allows the next tick at once.
    nextAt = performance.now() + Math.max(failure ? captureBackoffMs(failures) : 0, retryAfterMs ?? 0);
    clearTimeout(followUp);
    // This timer does not consult the pause, but it skips its capture when another is open or
    // nobody is watching.
    if (isFollowed && retryAfterMs && !stop)
      followUp = setTimeout(() => {
        if (open === 0 && isWatched()) void run();
      }, retryAfterMs);
  }

  return {
    async tick(): Promise<void> {
      if (isStopped) return;
      // Counted even when the pause skips the capture, so run rechecks go on during a backoff.
      ticks += 1;
      if (open === 0 && performance.now() >= nextAt) await run();
      if (!isStopped && ticks % RUN_RECHECK_EVERY === 0) await recheck();
    },
    async refresh(): Promise<void> {
      if (!isStopped) await run();
    },
    stop(): void {
      isStopped = true;
      clearTimeout(followUp);
    },
  };
}
