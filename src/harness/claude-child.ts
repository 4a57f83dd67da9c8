import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { buildClaudeEnv } from "../shared/claude-env";
import type { Environment } from "../shared/reserved-env-keys";

const NEVER_STARTED = 127;
const KILL_AFTER_MS = 5_000;
/** What the child has left behind may hold its output open. */
const OUTPUT_AFTER_EXIT_MS = 2_000;

export interface ClaudeChild {
  stdin: Writable;
  stdout: Readable;
  /** Asks it to end, and sees to it that it does. */
  kill(): void;
  /** The exit code: 1 after a signal, 127 when it never started. */
  wait(): Promise<number>;
}

export type ClaudeSpawn = (command: string, args: string[], options: { cwd: string }) => ClaudeChild;

/** Off Windows the child leads a group of its own, so that Ctrl-C lets its turn finish, and all it starts can be ended. */
export function makeClaudeSpawn(parentEnv: Environment, platform = process.platform) {
  const leadsGroup = platform !== "win32";
  let running: ChildProcess | null = null;

  function killAll(child: ChildProcess): void {
    try {
      if (leadsGroup && child.pid) process.kill(-child.pid, "SIGKILL");
      else child.kill("SIGKILL");
    } catch {
      // It has gone already.
    }
  }

  const spawnClaude: ClaudeSpawn = (command, args, { cwd }) => {
    const child = spawn(command, args, {
      cwd,
      // The parent holds the agent's credential.
      env: buildClaudeEnv(parentEnv),
      stdio: ["pipe", "pipe", "ignore"],
      shell: false,
      windowsHide: true,
      detached: leadsGroup,
    });
    running = child;
    let timer: NodeJS.Timeout | undefined;
    const ended = new Promise<number>((resolve) => {
      child.once("error", () => resolve(NEVER_STARTED));
      child.once("exit", (code) => {
        if (leadsGroup) killAll(child);
        setTimeout(() => child.stdout.destroy(), OUTPUT_AFTER_EXIT_MS).unref();
        resolve(code ?? 1);
      });
    }).finally(() => {
      clearTimeout(timer);
      running = null;
    });
    return {
      stdin: child.stdin,
      stdout: child.stdout,
      kill() {
        child.kill();
        timer = setTimeout(() => killAll(child), KILL_AFTER_MS);
      },
      wait: () => ended,
    };
  };

  return { spawnClaude, killRunning: () => running && killAll(running) };
}
