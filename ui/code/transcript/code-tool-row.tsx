/*
 * Draws one tool call of the transcript, as a plain row or, if it had to ask, as a permission
 * card. Both carry the same progress mark and end with the tool's result once there is one. The
 * row is memoised, so a parent that renders often, as during streaming, does not redraw calls
 * whose props have stayed the same.
 */
import { Icon, mergeClassNames } from "@core";
import { Check, X } from "lucide-react";
import { memo } from "react";
import type { CodeToolItem } from "../session/session-state";
import { type AnswerPermission, CodePermissionCard } from "./code-permission-card";
import { escapeInvisibleChars } from "./shown-text";

type Progress = "done" | "failed" | "running" | "open";

/**
 * Running and open calls have no icon and differ by their class alone; the words below name the
 * state for screen readers.
 */
const MARKS = { done: Check, failed: X, running: undefined, open: undefined };
const MARK_CLASSES = { done: undefined, failed: "failed", running: "now", open: "thought" };
const MARK_WORDS = { done: "Done", failed: "Failed", running: "Running", open: "Not finished" };

function progressOf({ result, permission }: CodeToolItem, isTurnActive: boolean): Progress {
  // A refused, timed-out or cancelled request counts as failed, whatever the result says. Pending
  // and allowed ones fall through: without a result they are running while the turn is active and
  // open after it.
  if (permission && permission.status !== "pending" && permission.status !== "allowed") return "failed";
  if (result) return result.ok ? "done" : "failed";
  return isTurnActive ? "running" : "open";
}

export interface CodeToolRowProps {
  item: CodeToolItem;
  focusRequestId: string | null;
  /** Something may still come of it. */
  isTurnActive: boolean;
  onAnswer: AnswerPermission;
}

/** One thing that Claude Code has done or wants to do, as a mark on the line of its answer. */
export const CodeToolRow = memo(function CodeToolRow(props: CodeToolRowProps) {
  const { item, focusRequestId, isTurnActive, onAnswer } = props;
  const { tool, permission, autoAllowed } = item;
  const progress = progressOf(item, isTurnActive);
  const mark = (
    <span className={mergeClassNames("tool-mark", MARK_CLASSES[progress])} role="img" aria-label={MARK_WORDS[progress]}>
      {MARKS[progress] && <Icon icon={MARKS[progress]} />}
    </span>
  );
  // The card's null check on the request id matters: focusRequestId is null when nothing waits,
  // and two nulls would be equal, so a card without an id would ask for the focus.
  if (permission) {
    return (
      <CodePermissionCard
        tool={tool}
        perm={permission}
        focusMe={permission.requestId !== null && permission.requestId === focusRequestId}
        onAnswer={onAnswer}
        mark={mark}
      >
        <ToolResult item={item} />
      </CodePermissionCard>
    );
  }
  return (
    <div className="code-call" data-testid="code-tool">
      <div className="tool">
        {mark}
        <b>{escapeInvisibleChars(tool)}</b>
        <span className="code-how cut">{autoAllowed ? "ran inside the project folder" : "requested"}</span>
      </div>
      <ToolResult item={item} />
    </div>
  );
});

function ToolResult({ item: { result } }: { item: CodeToolItem }) {
  if (!result) return null;
  // The fallback comes after the escaping, so it also covers a missing summary, which is escaped
  // to an empty string.
  const summary = escapeInvisibleChars(result.summary) || "(no output)";
  return (
    <p className={mergeClassNames("code-result cut", !result.ok && "tone-danger")} title={summary}>
      {result.ok ? "Result: " : "Failed: "}
      {summary}
    </p>
  );
}
