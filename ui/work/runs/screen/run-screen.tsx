/*
 * Shows a run's browser screen in a panel that starts closed and captures nothing until opened.
 * The outer component decides whether the panel exists at all, probing the server when control
 * rights are unknown. The inner one creates a capture driver per opening and feeds it from a live
 * ticker. State flows back through callbacks: a hidden answer or a finished run makes the outer
 * component render nothing, which unmounts the inner one and stops its driver.
 */
import { Button, LoadedImage, useLatest, useNow } from "@core";
import { useEffect, useRef, useState } from "react";
import type { RecheckRun } from "../control/control-poller";
import { ExpiredNote } from "../control/run-control";
import { startLiveTicker } from "../live-ticker";
import { fetchFrameContent, fetchLatestFrame, requestCapture } from "./capture-answer";
import { createCaptureDriver } from "./capture-driver";
import { type CaptureStep, capturedAgoText, runScreenVisibility } from "./capture-step";

export const RUN_SCREEN_PROBE_DELAY_MS = 4000;

export interface RunScreenProps {
  runId: string;
  /** Null where the engine does not say. */
  canControl: boolean | null;
  recheckRun: RecheckRun;
}

interface Picture {
  url: string;
  createdAt: string;
}

/** What the agent of a run that goes on has on its screen. It belongs to one run. */
export function RunScreen({ runId, canControl, recheckRun }: RunScreenProps) {
  const [probe, setProbe] = useState<"pending" | "hidden" | "shown">("pending");
  const [isHidden, setHidden] = useState(false);
  const [isLive, setLive] = useState(true);
  const [isOpen, setOpen] = useState(false);

  // Only an unknown canControl needs a probe, and the first answer ends it because the probe is
  // then no longer pending.
  const isProbing = isLive && !isHidden && canControl === null && probe === "pending";
  useEffect(() => {
    if (!isProbing) return;
    // Clearing the timer cannot recall a request already sent, so this flag keeps its late answer
    // from setting state.
    let isWanted = true;
    const timer = setTimeout(async () => {
      const answer = await fetchLatestFrame(runId);
      // Anything but "hidden" shows the panel, including a network error, so a failed probe does
      // not take the screen away.
      if (isWanted) setProbe(answer === "hidden" ? "hidden" : "shown");
    }, RUN_SCREEN_PROBE_DELAY_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [isProbing, runId]);

  // Comes after the hooks, which have to run in the same order on every render.
  if (!runScreenVisibility({ isLive, isHidden, canControl, probe })) return null;
  return (
    <section className="run-screen" aria-label="Screen">
      <LiveScreen
        runId={runId}
        isOpen={isOpen}
        onToggle={() => setOpen(!isOpen)}
        recheckRun={recheckRun}
        onHide={() => setHidden(true)}
        onRunFinished={() => setLive(false)}
      />
    </section>
  );
}

interface LiveScreenProps {
  runId: string;
  isOpen: boolean;
  onToggle: () => void;
  recheckRun: RecheckRun;
  onHide: () => void;
  onRunFinished: () => void;
}

function LiveScreen({ runId, isOpen, onToggle, ...told }: LiveScreenProps) {
  const [step, setStep] = useState<CaptureStep | null>(null);
  const [picture, setPicture] = useState<Picture | null>(null);
  const [ended, setEnded] = useState<"stopped" | "expired" | null>(null);
  /** Rises with each "Refresh", which begins the half hour anew. */
  const [round, setRound] = useState(0);
  // Lets the long-lived driver reach the current callbacks and ended state without listing them as
  // effect dependencies, which would rebuild the driver when they change.
  const latest = useLatest({ ...told, ended });
  const driver = useRef<ReturnType<typeof createCaptureDriver>>(undefined);

  // One driver lives for one opening of one run. This effect stands before the ticker's, so the
  // driver ref is set by the time ticking starts.
  useEffect(() => {
    if (!isOpen) return;
    // The effect owns one object URL at a time. It is revoked when a new image replaces it and
    // when the panel closes, or the image data would stay in memory.
    let url: string | null = null;
    const release = () => url && URL.revokeObjectURL(url);
    const loop = createCaptureDriver({
      capture: () => requestCapture(runId),
      loadImage: (frame) => fetchFrameContent(runId, frame.id),
      recheckRun: () => latest.current.recheckRun(),
      onRunFinished: () => latest.current.onRunFinished(),
      // Follow-up captures are skipped while the tab is in the background or after updates stopped
      // or expired.
      isWatched: () => document.visibilityState === "visible" && latest.current.ended === null,
      apply(next, image) {
        // The message changes with each applied answer but the picture only with a new image, so a
        // failed capture shows its warning beside the last screenshot.
        setStep(next);
        if (image && next.frame) {
          release();
          url = URL.createObjectURL(image);
          setPicture({ url, createdAt: next.frame.createdAt });
        }
        if (next.stop) setEnded("stopped");
        if (next.hide) latest.current.onHide();
      },
    });
    driver.current = loop;
    // The first capture starts on opening, without waiting for a tick.
    void loop.refresh();
    return () => {
      // Stopping comes first, so that an answer still in flight cannot create a new URL after the
      // release.
      loop.stop();
      release();
      setPicture(null);
      setStep(null);
      setEnded(null);
    };
  }, [isOpen, runId]);

  // Both "stopped" and "expired" end the ticker; clearing the state starts it again.
  const isTicking = isOpen && ended === null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round starts a new ticker
  useEffect(() => {
    if (!isTicking) return;
    return startLiveTicker({
      tick: () => void driver.current?.tick(),
      keepGoing: () => true,
      onExpire: () => setEnded("expired"),
    });
  }, [isTicking, round]);

  const refresh = () => {
    setEnded(null);
    // Raising the round restarts the ticker even when it was still running, where clearing the
    // ended state alone would change nothing.
    setRound(round + 1);
    // Goes straight to a capture, past any pause left by earlier failures.
    void driver.current?.refresh();
    void told.recheckRun().then((goesOn) => goesOn === false && told.onRunFinished());
  };

  // A step without a message leaves the line empty once there is a picture; before that it reads
  // "Capturing…".
  const message = step?.message ?? (picture ? null : "Capturing…");
  const tones = { muted: "meta", warning: "meta tone-attention", error: "meta tone-danger" };
  return (
    <>
      <h2 className="run-head run-screen-head">
        <span className="grow">Screen</span>
        {isOpen && (
          <Button kind="quiet" small onClick={refresh}>
            Refresh
          </Button>
        )}
        <Button kind="quiet" small flush="end" aria-expanded={isOpen} onClick={onToggle}>
          {isOpen ? "Hide screen" : "Show screen"}
        </Button>
      </h2>
      {isOpen && (
        <>
          {picture && (
            <figure>
              <LoadedImage src={picture.url} alt="Screenshot of the agent's browser window" draggable={false} />
              <figcaption className="meta">
                Screenshot of the web page — not from QOR · <Age of={picture.createdAt} />
              </figcaption>
            </figure>
          )}
          <p className={tones[step?.tone ?? "muted"]} role="status">
            {message}
          </p>
          {ended === "expired" && <ExpiredNote onRefresh={refresh} />}
        </>
      )}
    </>
  );
}

/**
 * A component of its own, so that the clock re-renders this text and not the whole panel.
 */
const Age = ({ of }: { of: string }) => capturedAgoText(of, useNow(1000));
