/*
 * Renders the transcript of a session: the items are grouped into blocks, each kind of block has
 * its own look, and notes on the start, the work or the end of the session follow. The pending
 * request and whether a turn is running are worked out once at the top and handed down, where they
 * steer the ring, the focus and the marks of the calls. Assistant text takes a deferred path of
 * its own, because it grows while the page is in use.
 */
import { type AgentState, Avatar, Busy, getGateUser, Icon, mergeClassNames } from "@core";
import { Terminal } from "lucide-react";
import { memo, useDeferredValue, useMemo } from "react";
import { ChatMarkdownText } from "../../agents";
import { type CodeSessionViewState, lastPendingRequestId } from "../session/session-state";
import type { AnswerPermission } from "./code-permission-card";
import { CodeToolRow } from "./code-tool-row";
import { codeEndReasonText } from "./outcome-texts";
import { escapeInvisibleChars } from "./shown-text";
import { type TranscriptBlock, transcriptBlocks } from "./transcript-blocks";
import "./transcript.css";

export interface CodeTranscriptProps {
  state: CodeSessionViewState;
  onAnswer: AnswerPermission;
}

/** All that was said and done in a session, and what waits for the user. */
export function CodeTranscript({ state, onAnswer }: CodeTranscriptProps) {
  const { items, phase, turnActive, end } = state;
  // Depends on the identity of the array, so the session state has to supply a new one when an
  // item changes; otherwise the old blocks would stay on the page.
  const blocks = useMemo(() => transcriptBlocks(items), [items]);
  const waiting = lastPendingRequestId(state);
  // The phase is part of the test, so even if turnActive is still true after the session has
  // ended, a call without a result reads "Not finished" and not "Running".
  const isAtWork = phase === "live" && turnActive;
  // Waiting goes before working: a turn can be active while a request is open, and the ring then
  // shows that it is the user's move.
  const ring: AgentState = waiting ? "waits" : isAtWork ? "working" : "idle";
  return (
    <div className="code-log" role="log" aria-label="Transcript">
      {blocks.map((block) => (
        <Block
          key={block.key}
          block={block}
          ring={ring}
          focusRequestId={waiting}
          isTurnActive={isAtWork}
          onAnswer={onAnswer}
        />
      ))}
      {phase === "starting" && <AtWork>Starting the session...</AtWork>}
      {isAtWork && !waiting && <AtWork>Working...</AtWork>}
      {end && phase === "ended" && <p className="code-note">{codeEndReasonText(end.reason, end.code)}</p>}
    </div>
  );
}

const AtWork = ({ children }: { children: string }) => (
  <p className="code-note" role="status">
    <span className="code-lead">
      <Busy className="tone-working" />
    </span>
    {children}
  </p>
);

interface BlockProps {
  block: TranscriptBlock;
  ring: AgentState;
  focusRequestId: string | null;
  isTurnActive: boolean;
  onAnswer: AnswerPermission;
}

/**
 * Only the first assistant block after a prompt carries the ring; later ones get an empty lead in
 * its place. Blocks from before the last prompt stay idle, whatever the session does now.
 */
function Block({ block, ring, focusRequestId, isTurnActive, onAnswer }: BlockProps) {
  switch (block.kind) {
    case "user":
      return <Prompt text={block.item.text} />;
    case "assistant":
      return (
        <article className="msg code-said" aria-label="Claude Code">
          {block.begins ? <ClaudeRing state={block.isLatest ? ring : "idle"} /> : <span className="code-lead" />}
          <div className="msg-body">
            <CodeAssistantText text={block.item.text} />
          </div>
        </article>
      );
    case "calls":
      // The turn counts as active only for calls after the last prompt. A call that an earlier
      // turn left without a result does not start to look busy again when a new turn runs.
      return (
        <div className="code-calls">
          {block.items.map((item) => (
            <CodeToolRow
              key={item.key}
              item={item}
              focusRequestId={focusRequestId}
              isTurnActive={isTurnActive && block.isLatest}
              onAnswer={onAnswer}
            />
          ))}
        </div>
      );
    case "turn-end": {
      const { ok, denials } = block.item;
      // False for no denials, which React renders as nothing; 2 gives " - 2 requests denied".
      const denied = denials > 0 && ` - ${denials} request${denials > 1 ? "s" : ""} denied`;
      return (
        <p className={mergeClassNames("code-note", !ok && "tone-danger")}>
          {ok ? "Turn finished" : "Turn ended with an error"}
          {denied}
        </p>
      );
    }
  }
}

/**
 * Memoised on its text, so earlier prompts are not escaped and drawn again with each piece of a
 * streamed answer.
 */
const Prompt = memo(function Prompt({ text }: { text: string }) {
  const user = getGateUser();
  return (
    <article className="msg code-said" aria-label="You">
      <Avatar id={user?.id} name={user?.name || "You"} />
      <div className="msg-body">
        <div className="text">
          <p className="as-written">{escapeInvisibleChars(text)}</p>
        </div>
      </div>
    </article>
  );
});

const ClaudeRing = ({ state }: { state: AgentState }) => (
  <span
    className={mergeClassNames("avatar agent", state !== "idle" && state, state === "working" && "open")}
    style={{ "--of": "var(--text)" }}
    aria-hidden
  >
    <Icon icon={Terminal} />
  </span>
);

/** Streamed word by word; a flood of them must not hold up the page. */
const CodeAssistantText = memo(function CodeAssistantText({ text }: { text: string }) {
  // While new text streams in, React first renders with the previous value and catches up at a
  // lower priority, dropping a pass that newer text has overtaken.
  return <Words text={useDeferredValue(text)} />;
});

/**
 * Has to stay memoised: in the urgent pass the deferred text is unchanged, and memo is what lets
 * React skip the markdown then. Without it, the deferral would save nothing.
 */
const Words = memo(function Words({ text }: { text: string }) {
  return <ChatMarkdownText text={escapeInvisibleChars(text)} withoutPictures />;
});
