/*
 * Runs coding sessions, each joining a tool's process, its stream of messages and the window that
 * shows them. After its checks, start enters the session in a shared map and leaves the stream to
 * pump, which turns messages into numbered events. Prompts go in through a queue and answers
 * through the session's broker, both only while the session is live. A running session ends
 * through finish, which takes it off the map and tells the end once. A wanted stop sets ended and
 * endReason first, so that the stream breaking off is not taken for a failure.
 */
import { randomBytes } from "node:crypto";
import type { CodeAnswer, CodeSessionStartResult, HostReadiness } from "../../shared/bridge";
import { buildClaudeEnv } from "../../shared/claude-env";
import type { ClaudeLaunch } from "../../shared/claude-launch";
import { isRecord } from "../../shared/is-record";
import { messageOf } from "../../shared/message-of";
import type { Environment } from "../../shared/reserved-env-keys";
import type { ShellWindow } from "../../shell";
import { endsAtQuit, endsAtSignOut } from "../boot/lifetimes";
import { sendToRenderer } from "../egress/egress";
import { log } from "../egress/log";
import { probeHostReadiness, resolveHostClaude } from "../hosting/host-readiness";
import {
  classifyError,
  type EndCode,
  type EndReason,
  failureIn,
  newsIn,
  type SessionNews,
} from "./code-session-events";
import { buildSdkOptions, modeOf } from "./code-session-options";
import { type Broker, createBroker } from "./code-session-permissions";
import { createSpawner, hostProcesses, type ProcessDesk, type Spawner } from "./code-session-proc";
import { type CodeWorkspace, codeWorkspace } from "./code-workspace";
import { hostDesk, isId, refuse, type WorkspaceDesk } from "./code-workspace-desk";
import { createInput, type PromptQueue } from "./prompt-queue";

/**
 * Claude Code at work in a bound folder, each step under its user's eyes. Only the main window's requests lead here:
 * nothing that comes from the engine may start, steer or approve anything.
 */

const MAX_PROMPT_CHARS = 20_000;
/**
 * Counted over all projects together.
 */
const MAX_SESSIONS = 2;
const PERMISSION_TIMEOUT_MS = 5 * 60_000;
const IDLE_TIMEOUT_MS = 30 * 60_000;

type Sdk = Pick<typeof import("@anthropic-ai/claude-agent-sdk"), "query">;
type SessionWindow = Pick<ShellWindow, "page" | "on">;

/**
 * What sessions need from outside, handed in so that a test can supply its own environment, tool
 * and timeouts.
 */
export interface SessionDesk extends ProcessDesk, Pick<WorkspaceDesk, "files" | "rules"> {
  workspace: Pick<CodeWorkspace, "isEnabled" | "openRoot">;
  env: Environment;
  loadSdk(): Promise<Sdk>;
  resolveClaude(): ClaudeLaunch;
  probeReadiness(): Promise<HostReadiness>;
  randomId(): string;
  permissionTimeoutMs: number;
  idleTimeoutMs: number;
}

const hostSessionDesk: SessionDesk = {
  ...hostProcesses,
  files: hostDesk.files,
  rules: hostDesk.rules,
  workspace: codeWorkspace,
  env: process.env,
  // Imported on demand, so the interface is loaded only by a start that has passed the checks
  // before it.
  loadSdk: () => import("@anthropic-ai/claude-agent-sdk"),
  resolveClaude: resolveHostClaude,
  probeReadiness: probeHostReadiness,
  randomId: () => randomBytes(16).toString("hex"),
  permissionTimeoutMs: PERMISSION_TIMEOUT_MS,
  idleTimeoutMs: IDLE_TIMEOUT_MS,
};

interface Session {
  id: string;
  rootId: string;
  /**
   * The resolved path at the start. The folder must still resolve to the same one when the broker
   * asks later.
   */
  rootReal: string;
  /** No further prompt, answer or tool call is taken. */
  ended: boolean;
  /**
   * Set when the end is told. A cancelled session is ended earlier, while its processes are still
   * being stopped.
   */
  finished: boolean;
  /**
   * Null unless a stop was asked for, by which pump tells a wanted end from a failure.
   */
  endReason: EndReason | null;
  idleTimer: NodeJS.Timeout | undefined;
  spawner: Spawner;
  input: PromptQueue;
  broker: Broker;
  abortController: AbortController;
  query: ReturnType<Sdk["query"]> | null;
  tell(news: SessionNews): boolean;
  stopWatching(): void;
}

/**
 * The limit counts the text untrimmed, and 20,000 characters exactly still pass.
 */
const isPrompt = (text: unknown): text is string =>
  typeof text === "string" && text.trim() !== "" && text.length <= MAX_PROMPT_CHARS;

/** Calls back once when no page of the window can show any more what it showed: it begins anew, ended, or is gone. */
function whenPageLeaves(window: SessionWindow, onLeave: () => void): () => void {
  const stops = (["document-started", "ended", "closed"] as const).map((event) => window.on(event, onLeave));
  return () => {
    for (const stop of stops) stop();
  };
}

export function createCodeSessions(desk: SessionDesk = hostSessionDesk) {
  const sessions = new Map<string, Session>();

  // The folder is looked at before the number, so a second start in a busy folder hears
  // session-active even when both places are taken.
  const refusalFor = (rootId: string) => {
    if ([...sessions.values()].some((session) => session.rootId === rootId)) return refuse("session-active");
    return sessions.size >= MAX_SESSIONS ? refuse("too-many-sessions") : null;
  };

  async function start(
    projectId: string,
    rootId: string,
    text: string,
    window: SessionWindow,
  ): Promise<CodeAnswer<CodeSessionStartResult>> {
    if (!desk.workspace.isEnabled()) return refuse("disabled");
    if (!isId(projectId) || !isId(rootId) || !isPrompt(text)) return refuse("bad-request");
    // Asked early to spare the slow checks below, and again after them, since another start may
    // have come first in the meantime.
    const early = refusalFor(rootId);
    if (early) return early;

    // Null during the checks. A page that leaves then is only noted in hasPage; one that leaves
    // later cancels the session.
    let session: Session | null = null;
    let hasPage = true;
    const stopWatching = whenPageLeaves(window, () => {
      hasPage = false;
      if (session) void cancel(session.id);
    });
    // From here on a refusal has to go this way, or the listeners would stay on the window.
    const refused = (code: string) => {
      stopWatching();
      return refuse(code);
    };

    const before = await desk.workspace.openRoot(projectId, rootId);
    if (!before.ok) return refused(before.code);
    const { state } = await desk.probeReadiness();
    if (state !== "ready") return refused(state === "needs-login" ? "claude-needs-login" : "claude-not-installed");
    const launch = desk.resolveClaude();
    // Only launch.command is passed on below, so a launch that needs arguments in front cannot be
    // used.
    if (!launch.ok || launch.prefixArgs.length > 0) return refused("claude-not-installed");
    const sdk = await desk.loadSdk().catch(() => null);
    if (typeof sdk?.query !== "function") return refused("sdk-unavailable");
    // The folder may have been replaced, or made stricter, while the tool was looked for.
    const root = await desk.workspace.openRoot(projectId, rootId);
    if (!root.ok) return refused(root.code);
    // Nothing waits from here on, so two starts cannot both take the folder or the last place.
    const late = refusalFor(rootId);
    if (late) return refused(late.code);
    // There was no session to cancel if the page left during the waits, so the start gives up
    // here.
    if (!hasPage) return refused("session-error");

    // Taken from the second look at the folder, so a change made during the checks counts.
    const mode = modeOf(root);
    session = createSession({ projectId, rootId, rootReal: root.rootReal, window, stopWatching });
    sessions.set(session.id, session);
    try {
      const options = buildSdkOptions({
        rootReal: root.rootReal,
        mode,
        launchCommand: launch.command,
        env: buildClaudeEnv(desk.env),
        canUseTool: session.broker.canUseTool,
        spawnHook: session.spawner.spawnHook,
        abortController: session.abortController,
      });
      // The prompt is a stream that stays open, which is how later prompts reach the same
      // conversation. The first one is pushed below, once the query exists.
      session.query = sdk.query({ prompt: session.input.iterate(), options });
    } catch (error) {
      log.warn("[code-session] could not start:", messageOf(error));
      // The page has heard nothing of this session yet, so it leaves the map without a
      // session-end.
      sessions.delete(session.id);
      return refused("session-error");
    }
    session.input.push(text);
    session.tell({ type: "session-start", mode, label: root.label });
    // Not awaited, as it lasts as long as the session. It begins after session-start was told, so
    // that event comes before what the stream brings.
    void pump(session, session.query);
    return { ok: true, sessionId: session.id, mode };
  }

  function createSession({
    projectId,
    rootId,
    rootReal,
    window,
    stopWatching,
  }: Pick<Session, "rootId" | "rootReal" | "stopWatching"> & { projectId: string; window: SessionWindow }): Session {
    const id = desk.randomId();
    let seq = 0;
    // A push that fails leaves a gap, by which pages can tell.
    const tell = (news: SessionNews) => {
      seq += 1;
      return sendToRenderer(window, "code:session-event", { sessionId: id, seq, ...news });
    };
    // The functions given to the spawner and the broker refer back to this object, so they read
    // ended as it is when they are called, not as it is now.
    const session: Session = {
      id,
      rootId,
      rootReal,
      ended: false,
      finished: false,
      endReason: null,
      idleTimer: undefined,
      spawner: createSpawner(desk, () => session.ended),
      input: createInput(),
      broker: createBroker({
        rootReal,
        files: desk.files,
        rules: desk.rules,
        hasEnded: () => session.ended,
        async hasFolder() {
          // Opened afresh at each call: a folder that is gone, or that now resolves to another
          // path, no longer counts as this session's.
          const root = await desk.workspace.openRoot(projectId, rootId);
          // Turned off, the workspace tells nothing of its folders, and its sessions may still be ended.
          return root.ok ? root.rootReal === rootReal : root.code === "disabled";
        },
        tell,
        randomId: desk.randomId,
        timeoutMs: desk.permissionTimeoutMs,
      }),
      abortController: new AbortController(),
      query: null,
      tell,
      stopWatching,
    };
    return session;
  }

  // A stream that runs out ends the session with the reason that was set, or as completed. One
  // that breaks after a wanted stop ends it with that reason, and any other break is an error,
  // with its code drawn from the message and the last of the tool's stderr.
  async function pump(session: Session, messages: AsyncIterable<unknown>): Promise<void> {
    try {
      for await (const message of messages) {
        if (!isRecord(message)) continue;
        for (const news of newsIn(message, session.rootReal)) session.tell(news);
        // A result starts the idle clock and the next stream event stops it. That matters when a
        // second prompt was queued during the first turn: the first result starts the clock
        // although work goes on, and without this line a long second turn could be ended as idle.
        if (message.type === "stream_event") clearTimeout(session.idleTimer);
        if (message.type === "result") armIdle(session);
        // Some versions stay, and answer every prompt with this.
        const failure = failureIn(message);
        // Thrown to reach the catch below, which ends the session and with it a process that would
        // otherwise stay.
        if (classifyError(failure) === "claude-needs-login") throw new Error(failure);
      }
      finish(session, session.endReason ?? "completed");
    } catch (error) {
      // The break was wanted, so it is neither logged nor given an error code.
      if (session.endReason) return finish(session, session.endReason);
      const code = classifyError(`${messageOf(error)} ${session.spawner.stderrTail()}`);
      log.warn(`[code-session] session ${session.id} failed: ${code}`);
      finish(session, "error", code);
    }
  }

  function armIdle(session: Session): void {
    clearTimeout(session.idleTimer);
    if (session.ended) return;
    // The timer before it was cleared above, so one runs at a time; unref keeps it from holding
    // the app open.
    session.idleTimer = setTimeout(() => void cancel(session.id, "idle"), desk.idleTimeoutMs).unref();
  }

  // A session that is being cancelled stays on the map until finish, but here it already counts as
  // unknown.
  const findLive = (sessionId: string) => {
    const session = sessions.get(sessionId);
    return session && !session.ended ? session : null;
  };

  function prompt(sessionId: string, text: string): CodeAnswer {
    if (!desk.workspace.isEnabled()) return refuse("disabled");
    if (!isId(sessionId) || !isPrompt(text)) return refuse("bad-request");
    const session = findLive(sessionId);
    if (!session) return refuse("unknown-session");
    // The clock stays off until the next result arms it again.
    clearTimeout(session.idleTimer);
    return session.input.push(text) ? { ok: true } : refuse("unknown-session");
  }

  async function answer(
    sessionId: string,
    requestId: string,
    decision: "allow" | "deny",
  ): Promise<CodeAnswer<{ outcome?: "auto-denied" }>> {
    if (!desk.workspace.isEnabled()) return refuse("disabled");
    // Checked at run time too, since the declared type does not bind a value that comes in from a
    // page.
    const isDecision = decision === "allow" || decision === "deny";
    if (!isId(sessionId) || !isId(requestId) || !isDecision) return refuse("bad-request");
    return findLive(sessionId)?.broker.answer(requestId, decision) ?? refuse("unknown-session");
  }

  /** Also while the workspace is off: whoever turns it off must not be left with a session that runs. */
  async function cancel(sessionId: string, reason: EndReason = "cancelled"): Promise<CodeAnswer> {
    if (!isId(sessionId)) return refuse("bad-request");
    const session = findLive(sessionId);
    if (!session) return refuse("unknown-session");
    // Set before the first wait, so that prompts, answers and a second cancel are refused while
    // the processes are being stopped.
    session.ended = true;
    session.endReason = reason;
    clearTimeout(session.idleTimer);
    // Open questions are settled before the end is told, so the page hears permission-resolved
    // ahead of session-end.
    session.broker.cancelAll("The code session was cancelled.");
    session.input.close();
    session.abortController.abort();
    // Before the stream is closed: Windows finds what the tool has started only while the tool lives.
    await session.spawner.tree().catch(() => false);
    try {
      session.query?.close();
    } catch (error) {
      log.warn("[code-session] the stream did not close:", messageOf(error));
    }
    // Pump may have got there first, as the abort can break its stream during the wait. This call
    // then does nothing.
    finish(session, reason);
    return { ok: true };
  }

  // Both pump and cancel can come here for the same session; the finished flag lets the first one
  // through, so the page gets a single session-end.
  function finish(session: Session, reason: EndReason, code?: EndCode): void {
    if (session.finished) return;
    session.finished = true;
    session.ended = true;
    clearTimeout(session.idleTimer);
    session.stopWatching();
    session.broker.cancelAll("The code session ended.");
    // Off the map before the end is told, so that a start made on hearing it finds the folder and
    // the place free.
    sessions.delete(session.id);
    session.tell({ type: "session-end", reason, ...(code && { code }) });
    // A command that was allowed may still run.
    void session.spawner.tree();
  }

  /** For a quit, which cannot wait; the streams end by themselves when their processes are gone. */
  function cancelAll(): void {
    // The reason is set before the processes go, so pump reports app-quit and not an error. The
    // sessions stay on the map until then.
    for (const session of sessions.values()) {
      session.ended = true;
      session.endReason = "app-quit";
      session.spawner.treeSync();
    }
  }

  /** For a folder that is no longer bound. */
  function endIn(rootId: string): void {
    // Not awaited: each cancel marks its session as ended at once and finishes on its own.
    for (const session of sessions.values()) if (session.rootId === rootId) void cancel(session.id);
  }

  return {
    start,
    endIn,
    prompt,
    answer,
    cancel,
    cancelAll,
    // Works on a copy of the ids, as sessions leave the map while they are being cancelled.
    cancelEach: () => void Promise.all([...sessions.keys()].map((id) => cancel(id))),
    status: () => ({ enabled: desk.workspace.isEnabled(), active: sessions.size }),
  };
}

export type CodeSessions = ReturnType<typeof createCodeSessions>;

/** The sessions of this run, which end with it and with the user who started them. */
export function startCodeSessions(): CodeSessions {
  const sessions = createCodeSessions();
  codeWorkspace.onForgotten(sessions.endIn);
  // A quit takes the synchronous stop, while a sign-out, after which the app goes on, cancels each
  // session in the ordinary way.
  endsAtQuit("agents", "code sessions", sessions.cancelAll);
  endsAtSignOut("agents", "code sessions", sessions.cancelEach);
  return sessions;
}
