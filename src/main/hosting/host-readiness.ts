import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { HostReadiness } from "../../shared/bridge";
import { buildClaudeEnv } from "../../shared/claude-env";
import { type ClaudeLaunch, resolveClaudeLaunch } from "../../shared/claude-launch";
import type { Environment } from "../../shared/reserved-env-keys";
import { spawnSanitized } from "../egress/egress";

const PROBE_TIMEOUT_MS = 10_000;

interface ReadinessDesk {
  env: Environment;
  home: string;
  platform: string;
  spawn: typeof spawnSanitized;
  fileExists(path: string): boolean;
  resolveClaude(): ClaudeLaunch;
}

/** The host's own program does not run scripts for others, so a script needs a Node.js of its user's. */
export const resolveHostClaude = (env: Environment = process.env) =>
  resolveClaudeLaunch({ env, override: env.QOR_CLAUDE_BIN, execPath: null });

/** Null when the tool cannot be run. */
function probeCliVersion({ env, spawn, resolveClaude }: ReadinessDesk): Promise<string | null> {
  return new Promise((resolve) => {
    try {
      const launch = resolveClaude();
      if (!launch.ok) return resolve(null);
      const child = spawn(launch.command, [...launch.prefixArgs, "--version"], {
        env: buildClaudeEnv(env),
        shell: false,
        stdio: ["ignore", "pipe", "ignore"],
        windowsHide: true,
      });
      let output = "";
      child.stdout?.setEncoding("utf8").on("data", (piece) => {
        output += piece;
      });
      const timer = setTimeout(() => {
        resolve(null);
        child.kill("SIGKILL");
      }, PROBE_TIMEOUT_MS).unref();
      const settle = (version: string | null) => {
        clearTimeout(timer);
        resolve(version);
      };
      child.on("error", () => settle(null));
      child.on("close", (code) => settle(code === 0 ? output.trim() || "unknown" : null));
    } catch {
      resolve(null);
    }
  });
}

/** A sign-in is only looked for, never read. On macOS it lies in the keychain, so there a tool that runs will do. */
function showsSignIn({ env, home, platform, fileExists }: ReadinessDesk): boolean {
  if (platform === "darwin" || env.ANTHROPIC_API_KEY) return true;
  try {
    return fileExists(join(env.CLAUDE_CONFIG_DIR || join(home, ".claude"), ".credentials.json"));
  } catch {
    return false;
  }
}

/** Whether Claude Code can work here: for the screens, and before a code session starts. It asks anew each time. */
export async function probeHostReadiness(given: Partial<ReadinessDesk> = {}): Promise<HostReadiness> {
  const env = given.env ?? process.env;
  const desk: ReadinessDesk = {
    env,
    home: homedir(),
    platform: process.platform,
    spawn: spawnSanitized,
    fileExists: existsSync,
    resolveClaude: () => resolveHostClaude(env),
    ...given,
  };
  const version = await probeCliVersion(desk);
  if (version === null) return { state: "not-installed" };
  return { state: showsSignIn(desk) ? "ready" : "needs-login", version };
}
