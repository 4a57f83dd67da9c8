/*
 * Computes the next state of one session from the state before and one action. The page's own
 * steps go through reduceCodeSessionAction, which hands what the host tells to
 * reduceCodeSessionEvent. Events have to pass checks of phase, session id and sequence number
 * before they touch the transcript. A tool call, its permission and its result share one item,
 * found by the id of the call. A refused event returns the very state it was given, by which the
 * controller knows that nothing has changed.
 */
import { numberOf, textOf } from "@core";
import type { CodeSessionEvent } from "@shared/bridge";
import { codeErrorText } from "./code-error-text";
import { readPermissionPayload } from "./permission-payload";
import { readRootMode } from "./root-modes";
import {
  type CodePermissionKind,
  type CodePermissionStatus,
  type CodePermissionView,
  type CodeSessionViewState,
  type CodeToolItem,
  type CodeTranscriptItem,
  INITIAL_CODE_SESSION_STATE,
} from "./session-state";

export type CodeSessionAction =
  | { type: "start-request" | "prompt-sent"; text: string }
  | { type: "start-failed" | "prompt-failed"; code: string }
  | { type: "answering"; requestId: string }
  | { type: "answer-failed"; requestId: string; code: string }
  | { type: "event"; event: CodeSessionEvent };

type State = CodeSessionViewState;
/** An item before it has its key. */
type NewItem = CodeTranscriptItem extends infer Item ? (Item extends unknown ? Omit<Item, "key"> : never) : never;

/**
 * The letter goes before the counter, so a first prompt is "u1" and the reply after it "a2".
 */
const KEY_LETTERS = { user: "u", assistant: "a", tool: "t", "turn-end": "e" } as const;

/**
 * New items get their key here. The counter runs on over all kinds and goes back to 0 only
 * together with an empty list, so no key occurs twice in a transcript.
 */
function append(state: State, item: NewItem): State {
  const keyCounter = state.keyCounter + 1;
  const keyed: CodeTranscriptItem = { ...item, key: `${KEY_LETTERS[item.kind]}${keyCounter}` };
  return { ...state, keyCounter, items: [...state.items, keyed] };
}

/**
 * A place without an item leaves the state as it is. This covers the -1 of a search that found
 * nothing, which with() by itself would take for the last item.
 */
function changeItem(state: State, at: number, change: (item: CodeTranscriptItem) => CodeTranscriptItem): State {
  const item = state.items[at];
  return item ? { ...state, items: state.items.with(at, change(item)) } : state;
}

const changeTool = (state: State, at: number, changes: Partial<CodeToolItem>): State =>
  changeItem(state, at, (item) => (item.kind === "tool" ? { ...item, ...changes } : item));

/** The permission of a request, wherever in the transcript it stands. */
function changePermission(state: State, requestId: unknown, changes: Partial<CodePermissionView>): State {
  // Without this check null would match the first permission that was denied automatically, as its
  // request id is null too.
  if (typeof requestId !== "string") return state;
  const at = state.items.findIndex((item) => item.kind === "tool" && item.permission?.requestId === requestId);
  return changeItem(state, at, (item) =>
    item.kind === "tool" && item.permission ? { ...item, permission: { ...item.permission, ...changes } } : item,
  );
}

/** Changes the newest call with the event's id, or adds one. */
function putTool(state: State, event: CodeSessionEvent, changes: Partial<CodeToolItem>): State {
  const toolUseId = textOf(event["toolUseId"]) ?? null;
  // Without an id there is no search, since null would match another call that has none either.
  const at = toolUseId ? state.items.findLastIndex((item) => item.kind === "tool" && item.toolUseId === toolUseId) : -1;
  if (at >= 0) return changeTool(state, at, changes);
  // A permission can be the first that is heard of a call, and then the item is made here. The
  // changes come last, so that autoAllowed: true wins over the default.
  return append(state, { kind: "tool", toolUseId, tool: textOf(event["tool"]) ?? "", autoAllowed: false, ...changes });
}

const KINDS: ReadonlySet<unknown> = new Set<CodePermissionKind>(["bash", "write", "edit", "other"]);
const isKind = (value: unknown): value is CodePermissionKind => KINDS.has(value);
const OUTCOMES: ReadonlySet<unknown> = new Set<CodePermissionStatus>([
  "allowed",
  "denied",
  "timeout",
  "auto-denied",
  "cancelled",
]);
const isOutcome = (value: unknown): value is CodePermissionStatus => OUTCOMES.has(value);

/**
 * Pieces of text are joined while the last item is the assistant's. After a tool call, a prompt or
 * the end of a turn the next piece opens a new item.
 */
function addText(state: State, text: string): State {
  if (state.items.at(-1)?.kind !== "assistant") return append(state, { kind: "assistant", text });
  return changeItem(state, state.items.length - 1, (item) =>
    item.kind === "assistant" ? { ...item, text: item.text + text } : item,
  );
}

/**
 * An ended session takes no answers, so open questions become cancelled. Otherwise
 * lastPendingRequestId would go on naming one.
 */
const endPermissions = (items: State["items"]): State["items"] =>
  items.map((item) =>
    item.kind === "tool" && item.permission?.status === "pending"
      ? { ...item, permission: { ...item.permission, status: "cancelled", answering: false } }
      : item,
  );

export function reduceCodeSessionEvent(before: State, event: CodeSessionEvent): State {
  const { sessionId, seq, type } = event;
  if (type === "session-start") {
    // A second session-start changes nothing. The id is not compared here, as the state has none
    // yet: the controller has to pass the start of its own session.
    if (before.phase !== "starting") return before;
    const mode = readRootMode(event["mode"]);
    const label = textOf(event["label"]) ?? "";
    return { ...before, phase: "live", sessionId, mode, label, lastSeq: seq, turnActive: true, notice: null };
  }
  // After a lastSeq of 4, a seq of 4 or less is refused and 5 is taken, and so is 7, as gaps are
  // allowed. The negated comparison also refuses a seq that is undefined or NaN.
  if (before.sessionId === null || sessionId !== before.sessionId || !(seq > before.lastSeq)) return before;
  const state = { ...before, lastSeq: seq };
  switch (type) {
    case "text-delta":
      return { ...addText(state, textOf(event["text"]) ?? ""), turnActive: true };
    case "tool-start":
      return { ...putTool(state, event, {}), turnActive: true };
    case "tool-auto-allowed":
      return putTool(state, event, { autoAllowed: true });
    case "permission-request":
      // An unknown kind becomes "other" instead of being dropped, so the question still waits in
      // the transcript.
      return putTool(state, event, {
        permission: {
          requestId: textOf(event["requestId"]) ?? null,
          kind: isKind(event["kind"]) ? event["kind"] : "other",
          payload: readPermissionPayload(event["payload"]),
          expiresAt: numberOf(event["expiresAt"]) ?? null,
          status: "pending",
          answering: false,
        },
      });
    case "permission-auto-denied":
      return putTool(state, event, {
        permission: {
          requestId: null,
          kind: null,
          payload: null,
          expiresAt: null,
          status: "auto-denied",
          answering: false,
          reason: textOf(event["reason"]),
        },
      });
    case "permission-resolved": {
      const outcome = event["outcome"];
      // An outcome that is not listed, "pending" among them, closes the question as cancelled, so
      // that it can't stay open.
      const status = isOutcome(outcome) ? outcome : "cancelled";
      return changePermission(state, event["requestId"], { status, answering: false, error: undefined });
    }
    case "tool-result": {
      const id = textOf(event["toolUseId"]);
      // Unlike putTool this adds no item: a result without a known call moves only lastSeq on.
      const at = state.items.findLastIndex((item) => item.kind === "tool" && id && item.toolUseId === id);
      return changeTool(state, at, {
        result: { ok: event["ok"] === true, summary: textOf(event["summary"]) ?? "" },
      });
    }
    case "turn-end": {
      const denials = numberOf(event["denials"]) ?? 0;
      return append({ ...state, turnActive: false }, { kind: "turn-end", ok: event["ok"] === true, denials });
    }
    case "session-end": {
      const end = { reason: textOf(event["reason"]) ?? "", code: textOf(event["code"]) ?? null };
      return { ...state, items: endPermissions(state.items), phase: "ended", turnActive: false, end };
    }
    default:
      return state;
  }
}

export function reduceCodeSessionAction(state: State, action: CodeSessionAction): State {
  switch (action.type) {
    case "start-request":
      // Built on the initial state, so the items, the end and the lastSeq of a session before are
      // gone. A kept lastSeq would refuse the first events of the new one.
      return append(
        { ...INITIAL_CODE_SESSION_STATE, phase: "starting", turnActive: true },
        { kind: "user", text: action.text },
      );
    case "start-failed":
      // Back to idle: the prompt that start-request had added goes too, and only the reason stays.
      return { ...INITIAL_CODE_SESSION_STATE, notice: codeErrorText(action.code) };
    case "prompt-sent":
      return append({ ...state, turnActive: true, notice: null }, { kind: "user", text: action.text });
    case "prompt-failed":
      return { ...state, notice: codeErrorText(action.code) };
    case "answering":
      // The status stays pending while the answer is on its way. It is settled by
      // permission-resolved or by the end of the session.
      return changePermission(state, action.requestId, { answering: true, error: undefined });
    case "answer-failed":
      return changePermission(state, action.requestId, { answering: false, error: codeErrorText(action.code) });
    case "event":
      return reduceCodeSessionEvent(state, action.event);
  }
}
