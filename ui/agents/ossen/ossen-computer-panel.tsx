/*
 * Draws the panel that shows one frame of work at a time, with buttons and a track to move between
 * frames. The step belongs to the caller and may lie out of range, so it is clamped on each render
 * and the rest works with the clamped index. Whether the player runs is the panel's own state:
 * while it does, an effect sets one timer per step, and the new index that comes back from the
 * caller starts the next. Moves by hand go through goTo, which stops the player first.
 */
import { Button, Icon, IconButton, mergeClassNames, type PaneLayout, stripControlChars } from "@core";
import { ArrowLeft, Compass, Maximize2, Minimize2, Pause, Play, StepBack, StepForward, X } from "lucide-react";
import { type CSSProperties, type KeyboardEvent, type MouseEvent, useEffect, useState } from "react";
import { WORKSPACE_FRAME_ICONS, WORKSPACE_FRAME_LABELS, type WorkspaceFrame } from "../workspace-frames";
import { OssenFrameView } from "./ossen-frame-view";
import { clampStep, placeOfStep, STEP_MS, stepAt } from "./step-player";

export type ComputerPanelState = "closed" | "open" | "wide";

export interface OssenComputerPanelProps {
  frames: readonly WorkspaceFrame[];
  /** The step on the screen; one behind the last means the last. */
  idx: number;
  /**
   * Takes a step or a function of the one before, as a React state setter does.
   */
  setIdx: (step: number | ((before: number) => number)) => void;
  panel: ComputerPanelState;
  setPanel: (panel: ComputerPanelState) => void;
  /** A reply is running. */
  live: boolean;
  /** Beside the conversation, or in its place where there is no room for both. */
  layout?: PaneLayout;
}

/** Replays what Ossen did, step by step. */
export function OssenComputerPanel(props: OssenComputerPanelProps) {
  const { frames, setIdx, panel, setPanel, live, layout = "split" } = props;
  const count = frames.length;
  const index = clampStep(props.idx, count);
  // Undefined while there are no frames; the head then shows its defaults and OssenFrameView its
  // empty state.
  const frame = frames[index];
  const [playing, setPlaying] = useState(false);

  // Setting the step changes index, so the cleanup clears the old timer and the effect sets the
  // next one. A new count starts the wait for the current step afresh, and so would a caller that
  // passes a new setIdx on every render.
  useEffect(() => {
    if (!playing) return;
    // With 3 frames the run ends at index 2. The panel stays mounted when it is closed, so without
    // the first test the player would go on unseen.
    if (panel === "closed" || index >= count - 1) return setPlaying(false);
    const timer = setTimeout(() => setIdx(clampStep(index + 1, count)), STEP_MS);
    return () => clearTimeout(timer);
  }, [playing, panel, index, count, setIdx]);

  // Null means that a press on the track picked no step, and leaves the player as it is. The clamp
  // sits here so that the callers can pass index - 1 or index + 1 without looking at the ends.
  const goTo = (step: number | null) => {
    if (step === null) return;
    setPlaying(false);
    setIdx(clampStep(step, count));
  };
  const play = () => {
    // From the last step the run starts over at 0; without this the effect would stop it at once.
    if (!playing && index >= count - 1) setIdx(0);
    setPlaying(!playing);
  };

  return (
    <aside
      className={mergeClassNames("thread-panel computer", layout === "replace" && panel !== "closed" && "replace")}
      aria-label="Ossen's Computer"
    >
      <header className="pane-head">
        {layout === "replace" && (
          <IconButton icon={ArrowLeft} label="Back to the conversation" onClick={() => setPanel("closed")} />
        )}
        <h2 className="cut">Ossen's Computer</h2>
        <span className={live ? "live-mark" : "live-mark replay"}>{live ? "LIVE" : "REPLAY"}</span>
        <span className="grow" />
        {layout === "split" && (
          <>
            {panel === "wide" ? (
              <IconButton icon={Minimize2} label="Collapse" onClick={() => setPanel("open")} />
            ) : (
              <IconButton icon={Maximize2} label="Expand" onClick={() => setPanel("wide")} />
            )}
            <IconButton icon={X} label="Close" onClick={() => setPanel("closed")} />
          </>
        )}
      </header>
      <section className="shown" aria-label="Screen">
        <div className="shown-head">
          <Icon icon={frame ? WORKSPACE_FRAME_ICONS[frame.kind] : Compass} className="mark" />
          <b className="strong">{frame ? WORKSPACE_FRAME_LABELS[frame.kind] : "Ossen"}</b>
          <span className="cut">{frame ? stripControlChars(frame.label) : "Ready"}</span>
        </div>
        <OssenFrameView key={frame?.id} frame={frame} />
      </section>
      <footer className="player">
        <StepTrack frames={frames} index={index} onGo={goTo} />
        <div className="player-bar">
          <IconButton icon={StepBack} label="Previous step" onClick={() => goTo(index - 1)} />
          <IconButton icon={playing ? Pause : Play} label={playing ? "Pause" : "Replay"} onClick={play} />
          <IconButton icon={StepForward} label="Next step" onClick={() => goTo(index + 1)} />
          <span className="meta">
            Step {count && index + 1} / {count}
          </span>
          <Button kind="quiet" small className="flush-end" onClick={() => goTo(count - 1)}>
            Latest
          </Button>
        </div>
      </footer>
    </aside>
  );
}

interface StepTrackProps {
  frames: readonly WorkspaceFrame[];
  index: number;
  /**
   * Gets null when a press picks no step, and from the arrow keys a number that may lie one beyond
   * either end.
   */
  onGo: (step: number | null) => void;
}

/**
 * The track and each dot set their own value, since a dot would otherwise inherit the track's.
 */
const at = (place: number): CSSProperties => ({ "--at": place });

function StepTrack({ frames, index, onGo }: StepTrackProps) {
  const count = frames.length;
  const press = ({ clientX, currentTarget }: MouseEvent) => {
    // currentTarget is the track even when the press lands on a dot, so the fraction is one of the
    // whole width: 50 px into a track of 200 px is 0.25. Without a width there is nothing to
    // divide by.
    const { left, width } = currentTarget.getBoundingClientRect();
    if (width > 0) onGo(stepAt((clientX - left) / width, count));
  };
  const pressKey = (event: KeyboardEvent) => {
    const steps: Record<string, number> = {
      ArrowLeft: index - 1,
      ArrowDown: index - 1,
      ArrowRight: index + 1,
      ArrowUp: index + 1,
      Home: 0,
      End: count - 1,
    };
    const step = steps[event.key];
    // Other keys, Tab among them, keep their usual effect; the handled ones would scroll the page
    // if they were not prevented.
    if (step === undefined) return;
    event.preventDefault();
    onGo(step);
  };
  return (
    <div
      className="track"
      role="slider"
      tabIndex={0}
      aria-label="Step"
      aria-valuemin={Math.min(1, count)}
      aria-valuemax={count}
      aria-valuenow={count && index + 1}
      aria-valuetext={frames[index]?.label}
      style={at(placeOfStep(index, count))}
      onClick={press}
      onKeyDown={pressKey}
    >
      {frames.map(({ id }, step) => (
        <i key={`${id} ${step}`} className="dot" style={at(placeOfStep(step, count))} />
      ))}
    </div>
  );
}
