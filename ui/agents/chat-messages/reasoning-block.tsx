/*
 * Draws the agent's reasoning as a button that folds its text in and out, with the time it took
 * until the first text came. Empty text means that the agent is still thinking: the clock ticks
 * and there is nothing to open. As soon as text arrives, the clock stops and the block can unfold.
 */
import { Icon, TextParts } from "@core";
import { ChevronDown, ChevronRight } from "lucide-react";
import { useEffect, useId, useState } from "react";
import { useWorkspaceFrames } from "../workspace-frames";

const TICK_MS = 100;

/**
 * 999 gives "<1s", 1000 gives "1.0s" and 12340 gives "12.3s".
 */
const seconds = (ms: number): string => (ms < 1000 ? "<1s" : `${(ms / 1000).toFixed(1)}s`);

/** How long it took until the first thought came; a thought that was there at once took no time. */
function useThinkingTime(isThinking: boolean): number {
  // `Date.now` is passed, not called, so React runs it once on mount and the start stays fixed.
  const [startedAt] = useState(Date.now);
  const [elapsed, setElapsed] = useState(0);
  useEffect(() => {
    // The last tick is kept, so later renders do not lengthen the time; only when no tick has come
    // yet, with 0 known, is it measured here.
    if (!isThinking) return setElapsed((known) => known || Date.now() - startedAt);
    const timer = setInterval(() => setElapsed(Date.now() - startedAt), TICK_MS);
    return () => clearInterval(timer);
  }, [isThinking, startedAt]);
  return elapsed;
}

/** What the agent thought before it spoke. */
export function ReasoningBlock({ text }: { text: string }) {
  const [open, setOpen] = useState(false);
  const textId = useId();
  const isInOssenView = useWorkspaceFrames() !== null;
  const elapsed = useThinkingTime(text === "");
  // A click during thinking is remembered in `open`, and the block unfolds once there is text.
  const isOpen = open && text !== "";
  return (
    <div className="call">
      <button
        type="button"
        className="tool"
        aria-expanded={isOpen}
        aria-controls={isOpen ? textId : undefined}
        onClick={() => setOpen(!open)}
      >
        <span className="tool-mark thought" />
        {text ? "Thought for" : "Thinking..."} {seconds(elapsed)}
        {isInOssenView ? (
          text && !isOpen && " — click to view"
        ) : (
          <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
        )}
      </button>
      {isOpen && (
        <div id={textId} className="output scroll reasoning">
          <TextParts text={text} />
        </div>
      )}
    </div>
  );
}
