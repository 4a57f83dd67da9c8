/*
 * Answers one hosted turn by running Claude Code as a child process and turning its output and
 * exit code into a result. runLocalTurn resolves the command and the session plan, and runs a
 * second attempt when a resumed session ends in silence. An attempt checks the relay grant, stages
 * the system prompt in a folder, runs the child and removes the folder again. The prompt goes in
 * through stdin, and the output is redacted before it is cut. Expected failures come back as
 * failed results and are not thrown.
 */
import type { ClaudeLaunch } from "../shared/claude-launch";
import { messageOf } from "../shared/message-of";
import type { ClaudeChild, ClaudeSpawn } from "./claude-child";
import type { HostedTurn, HostedTurnResult } from "./host-loop";
import { redactWorkspacePath } from "./redact-paths";
import {
  degradedNote,
  EXPIRED,
  expiredMidTurnNote,
  RELAY_MIN_REMAINING_MS,
  type RelayGrant,
  type RelayOutcome,
} from "./relay-grant";
import type { SessionPlan, SessionStore, TurnOutcome } from "./session-store";
import { removeStaged, type StagedPrompt, stageSystemPrompt, systemPromptFor } from "./staged-prompt";

/** One message, answered by the Claude Code of this computer with none of its user's settings and no tool of the machine. */

const LOCAL_TURN_TIMEOUT_MS = 300_000;
const MAX_RESULT_CHARS = 15_500;
const MAX_FAILURE_CHARS = 300;

/**
 * Denied whether or not there is a grant; what a grant allows is passed separately as relay tools.
 */
const DISALLOWED_TOOLS = "Bash,Edit,Write,NotebookEdit,Read,Glob,Grep,WebFetch,WebSearch,Agent,Task,TodoWrite";

export interface LocalTurnDesk {
  workspaceDir: string;
  tempRoot: string;
  /** Leaves a folder to this user alone, where its creation does not. */
  restrictDir?(dir: string): unknown;
  /** Absent when no conversation is remembered. */
  sessions?: Pick<SessionStore, "begin" | "restart" | "finish">;
  log(line: string): void;
  resolveClaude(): ClaudeLaunch;
  spawnClaude: ClaudeSpawn;
  timeoutMs?: number;
}

/**
 * The result goes to the engine, the outcome to the session store.
 */
interface TurnAttempt {
  result: HostedTurnResult;
  outcome: TurnOutcome;
  /** It ended with an error and without a word. */
  silentExit: boolean;
}

/**
 * Without a grant the run is held to two turns and gets no relay arguments. These also need the
 * staged config file, so a grant alone does not switch tools on. Without a plan the session is not
 * persisted.
 */
export function buildClaudeArgs(
  staged: StagedPrompt,
  grant: Pick<RelayGrant, "allowedTools" | "maxTurns"> | null,
  plan: Pick<SessionPlan, "mode" | "sessionId"> | null,
): string[] {
  const session = plan
    ? [plan.mode === "resume" ? "--resume" : "--session-id", plan.sessionId]
    : ["--no-session-persistence"];
  const relay =
    grant && staged.mcpConfigFile
      ? ["--mcp-config", staged.mcpConfigFile, "--allowedTools", grant.allowedTools.join(",")]
      : [];
  return [
    "-p",
    ...["--max-turns", String(grant?.maxTurns ?? 2)],
    ...["--disallowedTools", DISALLOWED_TOOLS],
    ...["--system-prompt-file", staged.file],
    "--exclude-dynamic-system-prompt-sections",
    ...["--setting-sources", ""],
    ...["--safe-mode", "--disable-slash-commands", "--strict-mcp-config"],
    ...session,
    ...relay,
  ];
}

const failed = (text: string, outcome: TurnOutcome = "failed", silentExit = false): TurnAttempt => ({
  result: { failed: text },
  outcome,
  silentExit,
});

/** Cut to what the engine takes; the note stays whole. */
function withNote(text: string, note: string | null): string {
  if (!note) return text.length > MAX_RESULT_CHARS ? `${text.slice(0, MAX_RESULT_CHARS)}\n…(truncated)` : text;
  // Two characters are set aside for the blank line: a note of 98 leaves 15,400 for the text. The
  // lower bound matters because slice with a negative end would count from the back of the text.
  const room = Math.max(0, MAX_RESULT_CHARS - note.length - 2);
  return `${text.length > room ? `${text.slice(0, room)}…` : text}\n\n${note}`;
}

/** The first part of what it says. The rest is read too, or it could not finish. */
function readOutput({ stdout }: ClaudeChild): Promise<string> {
  return new Promise((resolve) => {
    let output = "";
    // Decoding on the stream keeps a character whole when its bytes arrive in two pieces.
    stdout.setEncoding("utf8").on("data", (piece: string) => {
      // The length is tested before a piece is added, so the last one may overshoot 31,000; the
      // slice at the end trims it.
      if (output.length < 2 * MAX_RESULT_CHARS) output += piece;
    });
    stdout.on("error", () => {});
    // Waits for close, so that an errored stream still yields what was read before.
    stdout.on("close", () => resolve(output.slice(0, 2 * MAX_RESULT_CHARS)));
  });
}

export async function runLocalTurn(
  turn: HostedTurn,
  desk: LocalTurnDesk,
  relay: RelayOutcome = { kind: "none" },
): Promise<HostedTurnResult> {
  const launch = desk.resolveClaude();
  if (!launch.ok) {
    desk.log(`local driver: claude not resolved — ${launch.detail}`);
    return { failed: `could not start the local Claude runtime: ${launch.error}` };
  }
  let plan = desk.sessions?.begin(turn, systemPromptFor(turn)) ?? null;
  let attempt: TurnAttempt | null = null;
  try {
    attempt = await runAttempt(turn, desk, relay, launch, plan);
    // Only a resumed run that exited with an error and said nothing is repeated, and only once.
    // One that printed anything keeps its result.
    if (plan?.mode === "resume" && attempt.silentExit) {
      desk.log("local driver: resume found no session - starting a fresh one");
      plan = desk.sessions?.restart(plan) ?? null;
      attempt = null;
      attempt = await runAttempt(turn, desk, relay, launch, plan);
    }
    return attempt.result;
  } finally {
    // Closes the plan in use last, which after a restart is the new one. An attempt that threw
    // counts as failed.
    if (plan) desk.sessions?.finish(plan, attempt?.outcome ?? "failed");
  }
}

type Launch = Extract<ClaudeLaunch, { ok: true }>;

async function runAttempt(
  turn: HostedTurn,
  desk: LocalTurnDesk,
  relay: RelayOutcome,
  launch: Launch,
  plan: SessionPlan | null,
): Promise<TurnAttempt> {
  let grant = relay.kind === "granted" ? relay.grant : null;
  let note = relay.kind === "degraded" ? relay.note : null;
  // Tested at the start of an attempt, so a second one looks at the remaining time afresh. A grant
  // too close to its end is dropped, and the answer carries a note instead.
  if (grant && grant.expiresAtMs - Date.now() < RELAY_MIN_REMAINING_MS) {
    grant = null;
    note = degradedNote(EXPIRED);
  }
  let staged: StagedPrompt;
  try {
    staged = stageSystemPrompt(turn, desk.tempRoot, grant, desk.restrictDir);
  } catch {
    return failed("could not stage the system prompt for the local Claude runtime");
  }
  try {
    const args = [...launch.prefixArgs, ...buildClaudeArgs(staged, grant, plan)];
    // The await is needed: returning the bare promise would remove the folder while the child
    // still uses it.
    return await runStaged({ turn, desk, command: launch.command, args, staged, grant, note });
  } finally {
    removeStaged(staged.dir);
  }
}

interface StagedRun {
  turn: HostedTurn;
  desk: LocalTurnDesk;
  command: string;
  args: string[];
  staged: StagedPrompt;
  grant: RelayGrant | null;
  note: string | null;
}

async function runStaged({ turn, desk, command, args, staged, grant, note }: StagedRun): Promise<TurnAttempt> {
  const { timeoutMs = LOCAL_TURN_TIMEOUT_MS, workspaceDir } = desk;
  let child: ClaudeChild;
  try {
    child = desk.spawnClaude(command, args, { cwd: workspaceDir });
  } catch (error) {
    const why = messageOf(error) || "spawn error";
    return failed(`could not start the local Claude runtime (${why}) — is Claude Code installed and logged in?`);
  }
  // A child that exits before reading its prompt breaks the pipe; without a listener that error
  // would end the whole harness.
  child.stdin.on("error", () => {});
  child.stdin.end(turn.prompt, "utf8");
  // Reading starts before the wait, since a child facing a full pipe could not exit.
  const reading = readOutput(child);
  let timedOut = false;
  const timer = setTimeout(() => {
    timedOut = true;
    child.kill();
  }, timeoutMs);
  // After a timeout, too, the child's end is awaited before anything is returned.
  const code = await child.wait();
  clearTimeout(timer);
  const output = await reading;

  // A ticket that ran out during the run replaces any earlier note, as tool calls may have failed
  // midway.
  const lastNote = grant && grant.expiresAtMs <= Date.now() ? expiredMidTurnNote() : note;
  const suffix = lastNote ? ` (${lastNote})` : "";
  // Comes before the exit code, because a killed child would otherwise be reported as a crash.
  if (timedOut) return failed(`local turn timed out after ${Math.round(timeoutMs / 1000)}s${suffix}`, "timeout");
  const redacted = redactWorkspacePath(redactWorkspacePath(output, workspaceDir), staged.dir);
  // Replaced before the texts below are cut, since a ticket sliced in two would no longer match.
  const text = (grant ? redacted.replaceAll(grant.ticket, "<redacted>") : redacted).trim();
  if (code !== 0) {
    const said = text ? `: ${text.slice(0, MAX_FAILURE_CHARS)}` : "";
    // The last argument marks a silent exit, which lets runLocalTurn retry a resumed session.
    return failed(`local Claude runtime exited ${code}${said}${suffix}`, "failed", text === "");
  }
  if (text === "") return failed(`local Claude runtime produced no output${suffix}`);
  return { result: { content: withNote(text, lastNote) }, outcome: "ok", silentExit: false };
}
