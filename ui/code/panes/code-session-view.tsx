import {
  Button,
  isComposingKeyEvent,
  StateLabel,
  TextBox,
  takeLostFocus,
  useFollowEnd,
  useImeComposition,
  useKeptText,
} from "@core";
import { CircleAlert } from "lucide-react";
import { type FormEvent, type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import type { CodeSessionController } from "../session/session-controller";
import { lastPendingRequestId } from "../session/session-state";
import { useCodeSessionState } from "../session/use-code-sessions";
import { READINESS_NOTICE_TEXTS, useHostReadiness } from "../session/use-host-readiness";
import { CodeTranscript } from "../transcript/code-transcript";
import "./panes.css";

const LONGEST_PROMPT = 20_000;
/** Closer to the end than this, one reads what comes. */
const NEAR_END_PX = 48;
const ignore = () => undefined;

export interface CodeSessionViewProps {
  /** Where it runs: what is half typed there stays. */
  place: string;
  ctl: CodeSessionController;
  /** Starts a session with its first prompt. */
  onStart: (text: string) => Promise<void>;
  /** What stands there before the first prompt. */
  intro: ReactNode;
  /** Names of the text box and of its button before the session runs. */
  first: { label: string; placeholder: string; button: string };
  livePlaceholder: string;
  /** In place of the text box, once the session has ended. Without it, the next prompt starts another one. */
  ended?: string;
  /** Stands above the transcript. */
  head?: ReactNode;
  /** Stands below the text box. */
  mode?: ReactNode;
}

/** A session as both looks show it: what was said and done, and the box to say more. */
export function CodeSessionView(props: CodeSessionViewProps) {
  const { place, ctl, onStart, intro, first, livePlaceholder, ended, head, mode } = props;
  const state = useCodeSessionState(ctl);
  const { phase, items, notice } = state;
  const [text, setText] = useKeptText(`code:${place}`);
  const [readiness, checkAgain] = useHostReadiness();
  const follow = useFollowEnd(items.length, 0, ignore, NEAR_END_PX);
  const isLive = phase === "live";
  const isStarting = phase === "starting";
  // What runs already has found its Claude Code.
  const isBlocked = !isLive && readiness === "not-installed";
  const canSend = text.trim() !== "" && !isStarting && !isBlocked;
  const readinessText = isLive ? undefined : READINESS_NOTICE_TEXTS[readiness];

  const submit = async () => {
    if (!canSend) return;
    setText("");
    follow.scrollToEnd();
    if (isLive) return ctl.send(text);
    await onStart(text);
    // No transcript keeps the words of a session that did not start.
    if (ctl.getState().phase === "idle") setText(text);
  };

  return (
    <section className="col code-session" aria-label="Claude Code session" data-phase={phase}>
      {head}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by the keyboard */}
      <div className="scroll" ref={follow.scroller} onScroll={follow.onScroll} tabIndex={0}>
        <div ref={follow.content}>
          {items.length === 0 && !isStarting ? intro : <CodeTranscript state={state} onAnswer={ctl.answer} />}
        </div>
      </div>
      {readinessText && !(ended && phase === "ended") && (
        <div className="code-foot" role="status">
          <span className="grow">{readinessText}</span>
          <Button small onClick={checkAgain}>
            Check again
          </Button>
        </div>
      )}
      {notice && (
        <p className="code-foot" role="alert">
          <StateLabel tone="danger" icon={CircleAlert}>
            {notice}
          </StateLabel>
        </p>
      )}
      {ended && phase === "ended" ? (
        <p className="code-foot code-ended" tabIndex={-1} ref={takeLostFocus}>
          {ended}
        </p>
      ) : (
        <PromptBox
          value={text}
          onChange={setText}
          onSubmit={() => void submit()}
          disabled={isStarting || isBlocked}
          // A question that waits is looked at first.
          isFirst={phase === "idle"}
          takesFocus={lastPendingRequestId(state) === null}
          label={isLive ? "Message to Claude Code" : first.label}
          placeholder={isLive ? livePlaceholder : first.placeholder}
        >
          {mode}
          <span className="grow" />
          {(isLive || isStarting) && (
            <Button
              kind="quiet"
              small
              title="Ends the session and stops anything it started"
              disabled={!isLive}
              onClick={() => void ctl.cancel()}
            >
              End session
            </Button>
          )}
          <Button small type="submit" disabled={!canSend}>
            {isLive ? "Send" : first.button}
          </Button>
        </PromptBox>
      )}
    </section>
  );
}

interface PromptBoxProps {
  value: string;
  onChange: (text: string) => void;
  onSubmit: () => void;
  disabled: boolean;
  takesFocus: boolean;
  /** Nothing has been said yet. */
  isFirst: boolean;
  label: string;
  placeholder: string;
  children: ReactNode;
}

function PromptBox(props: PromptBoxProps) {
  const { value, onChange, onSubmit, disabled, takesFocus, isFirst, label, placeholder, children } = props;
  const box = useRef<HTMLTextAreaElement>(null);
  const { composingRef, handlers } = useImeComposition();
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the first moment counts
  useEffect(() => {
    if (isFirst) box.current?.focus({ preventScroll: true });
  }, []);
  // A box that was shut while the session started has lost the keyboard.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a question that comes later has the focus from its card
  useEffect(() => {
    if (!disabled && takesFocus) takeLostFocus(box.current);
  }, [disabled]);
  const press = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.shiftKey || isComposingKeyEvent(event.nativeEvent, composingRef)) return;
    event.preventDefault();
    onSubmit();
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit();
    // The button is off until something is typed again.
    box.current?.focus({ preventScroll: true });
  };
  return (
    <form className="composer code-composer" onSubmit={submit}>
      <TextBox
        ref={box}
        rows={2}
        maxLength={LONGEST_PROMPT}
        value={value}
        disabled={disabled}
        aria-label={label}
        placeholder={placeholder}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
        onKeyDown={press}
        {...handlers}
      />
      <div className="composer-bar">{children}</div>
    </form>
  );
}
