/*
 * Runs one session against the host and holds its state for the screens. A start, a prompt or an
 * answer is shown in the state first and then sent; a failure comes back as a further action, and
 * the work itself arrives as events. Events that come while a start is unanswered are held back
 * and replayed once the session id is known. After dispose the state no longer changes.
 */
import { listenerSet } from "@core";
import type { CodeSessionEvent, QorBridge } from "@shared/bridge";
import { type CodeSessionAction, reduceCodeSessionAction } from "./reduce-session";
import { type CodeSessionViewState, INITIAL_CODE_SESSION_STATE } from "./session-state";

const MOST_BUFFERED = 1000;

export interface CodeSessionController {
  getState: () => CodeSessionViewState;
  subscribe: (listener: () => void) => () => void;
  /** Begins a session in a bound folder, also after one that has ended. */
  start: (projectId: string, rootId: string, text: string) => Promise<void>;
  send: (text: string) => Promise<void>;
  answer: (requestId: string, decision: "allow" | "deny") => Promise<void>;
  cancel: () => Promise<void>;
  /** Ends the session and listens no more. */
  dispose: () => void;
}

/** A call that raises says no more than that it failed. */
const FAILED = { ok: false, code: "session-error" } as const;
/**
 * A rejected call becomes a failed result, so the callers need to look only at ok.
 */
const orFailed = <T>(call: Promise<T>) => call.catch(() => FAILED);

/** One local session, as the screens show it. They never ask the host for one themselves. */
export function createCodeSessionController(host: Partial<QorBridge>): CodeSessionController {
  let state = INITIAL_CODE_SESSION_STATE;
  let disposed = false;
  /** The host tells of a session before it has answered that there is one. */
  let early: CodeSessionEvent[] = [];
  const answered = new Set<string>();
  const changes = listenerSet();

  const apply = (...actions: CodeSessionAction[]) => {
    // Several actions make one notification, so a replay of many events tells the listeners once.
    const next = actions.reduce(reduceCodeSessionAction, state);
    if (next === state || disposed) return;
    state = next;
    changes.tell();
  };

  const unsubscribe = host.onCodeSessionEvent?.((event) => {
    // Until the start is answered, nothing says which events belong to this session. Those of
    // others may wait here too, and start sorts them out.
    if (state.phase !== "starting" || state.sessionId !== null) apply({ type: "event", event });
    else if (early.length < MOST_BUFFERED) early.push(event);
  });

  const liveId = () => (state.phase === "live" ? state.sessionId : null);
  const endSession = async (sessionId: string) => {
    // A failed cancel is swallowed, since dispose does not wait for it and it would become an
    // unhandled rejection.
    await host.codeSessionCancel?.(sessionId).catch(() => undefined);
  };

  return {
    getState: () => state,
    subscribe: changes.add,

    async start(projectId, rootId, given) {
      const text = given.trim();
      if (!text || disposed || state.phase === "starting" || state.phase === "live" || !host.codeSessionStart) return;
      answered.clear();
      apply({ type: "start-request", text });
      const started = await orFailed(host.codeSessionStart(projectId, rootId, text));
      // Emptied after a failure as well, so that the next start does not replay events of this
      // one.
      const heard = early;
      early = [];
      if (!started.ok) return apply({ type: "start-failed", code: started.code });
      const { sessionId, mode } = started;
      // While the start was under way dispose had no id to cancel, so the session is ended here.
      if (disposed) return void endSession(sessionId);
      // Sorted, because the reducer refuses a lower seq once it has seen a higher one.
      const own = heard.filter((event) => event.sessionId === sessionId).sort((one, other) => one.seq - other.seq);
      // If no session-start was heard, this one brings the state to live. Its seq of 0 lets events
      // from 1 on pass. It has to be applied before the rest, which the reducer refuses without a
      // session id.
      const begin = own.find(({ type }) => type === "session-start") ?? {
        type: "session-start",
        sessionId,
        seq: 0,
        mode,
      };
      const rest = own.filter((event) => event !== begin);
      apply(...[begin, ...rest].map((event) => ({ type: "event", event }) as const));
    },

    async send(given) {
      const text = given.trim();
      const sessionId = liveId();
      if (!text || !sessionId || !host.codeSessionPrompt) return;
      apply({ type: "prompt-sent", text });
      const sent = await orFailed(host.codeSessionPrompt(sessionId, text));
      // Another session may have begun meanwhile.
      if (!sent.ok && state.sessionId === sessionId) apply({ type: "prompt-failed", code: sent.code });
    },

    async answer(requestId, decision) {
      const sessionId = liveId();
      const isPending = state.items.some(
        (item) =>
          item.kind === "tool" && item.permission?.requestId === requestId && item.permission.status === "pending",
      );
      if (!sessionId || !host.codeSessionAnswer || answered.has(requestId) || !isPending) return;
      // Marked before the wait, so of two quick answers only the first is sent.
      answered.add(requestId);
      apply({ type: "answering", requestId });
      const taken = await orFailed(host.codeSessionAnswer(sessionId, requestId, decision));
      if (taken.ok) return;
      // What the host no longer knows can't be answered again.
      if (taken.code !== "unknown-request") answered.delete(requestId);
      apply({ type: "answer-failed", requestId, code: taken.code });
    },

    // Changes no state by itself: the session shows as ended when the host tells of it.
    async cancel() {
      const sessionId = liveId();
      if (sessionId) await endSession(sessionId);
    },

    dispose() {
      const sessionId = liveId();
      disposed = true;
      unsubscribe?.();
      if (sessionId) void endSession(sessionId);
    },
  };
}
