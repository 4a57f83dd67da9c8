import { spawnSync } from "node:child_process";
import { mkdtempSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { resolveClaudeLaunch } from "../shared/claude-launch";
import { claudeConfigDirOf, hostStateDir, sweepAgentSessions, workspaceDirFor } from "../shared/host-session-paths";
import { messageOf } from "../shared/message-of";
import { sanitizeSpawnEnv } from "../shared/reserved-env-keys";
import { ACL_TOOL_OPTIONS, aclToolOutput, createWindowsAcl } from "../shared/windows-acl";
import { makeClaudeSpawn } from "./claude-child";
import { hostMain } from "./host-loop";
import { EXIT, type HarnessDesk } from "./launch-contract";
import { type LocalTurnDesk, runLocalTurn } from "./local-turn";
import { harnessMain } from "./one-shot";
import { SessionStore } from "./session-store";
import { removeAllStaged, sweepStaleSpDirs } from "./staged-prompt";

/** The program that makes one agent live on this computer; docs/launcher-contract-v1.md tells how it is started. */

const SESSION_SWEEP_MS = 5 * 60_000;

const { env } = process;
const log = (line: string) => console.log(`[harness] ${line}`);
// Its launcher may have closed the other end.
process.stdout.on("error", () => {});

const desk: HarnessDesk = { env, log, fetch, sleep, onSigint: (handler) => void process.on("SIGINT", handler) };

/** Where the turns run, and what is remembered of them. */
function openWorkspace(keepSessions: boolean): { workspaceDir: string; sessions?: SessionStore } {
  const stateDir = hostStateDir(homedir(), env.QOR_AGENT_ID);
  const claudeConfigDir = claudeConfigDirOf(env, homedir());
  if (!keepSessions) {
    const swept = sweepAgentSessions(stateDir, claudeConfigDir);
    if (swept > 0) log(`removed ${swept} leftover session transcript(s)`);
    return { workspaceDir: mkdtempSync(join(tmpdir(), "qor-host-")) };
  }
  const workspaceDir = workspaceDirFor(stateDir);
  const sessions = new SessionStore({ stateDir, workspaceDir, claudeConfigDir, log });
  setInterval(() => {
    try {
      sessions.evictIdle();
    } catch {}
  }, SESSION_SWEEP_MS).unref();
  log(`persistent sessions ON (${sessions.size()} remembered)`);
  return { workspaceDir, sessions };
}

function host(keepSessions: boolean): Promise<number> {
  const swept = sweepStaleSpDirs(tmpdir());
  if (swept > 0) log(`swept ${swept} stale qor-sp-* temp dir(s)`);
  const acl = createWindowsAcl({
    run: (tool, args) =>
      aclToolOutput(tool, spawnSync(tool, args, { ...ACL_TOOL_OPTIONS, env: sanitizeSpawnEnv(env) })),
  });
  const { spawnClaude, killRunning } = makeClaudeSpawn(env);
  const workspace = openWorkspace(keepSessions);
  // Off Windows a child outlives its parent, and would go on calling the agent's tools.
  for (const signal of ["SIGTERM", "SIGHUP"] as const)
    process.once(signal, () => {
      killRunning();
      removeAllStaged();
      workspace.sessions?.abandon();
      process.kill(process.pid, signal);
    });
  const local: LocalTurnDesk = {
    ...workspace,
    tempRoot: tmpdir(),
    restrictDir: (dir) => acl.restrictPath(dir, { directory: true }),
    log,
    resolveClaude: () => resolveClaudeLaunch({ env, override: env.QOR_CLAUDE_BIN }),
    spawnClaude,
  };
  return hostMain({ ...desk, now: Date.now, runTurn: (turn, relay) => runLocalTurn(turn, local, relay) });
}

const args = process.argv.slice(2);
// Everybody on this machine can read with what a program was started, and what an agent is to do concerns its user only.
process.title = "launch-agent";
const [mode, ...rest] = args;
try {
  const running = mode === "--host" ? host(rest.includes("--sessions")) : harnessMain(args, desk);
  process.exit(await running);
} catch (error) {
  console.error(`[harness] fatal: ${messageOf(error)}`);
  process.exit(EXIT.failed);
}
