import { buildClaudeEnv } from "../../shared/claude-env";
import type { Environment } from "../../shared/reserved-env-keys";
import { bestEffort } from "../best-effort";
import { spawnSanitized, spawnSyncSanitized } from "../egress/egress";

const STDERR_TAIL_CHARS = 4_096;
const TASKKILL_TIMEOUT_MS = 8_000;

/** How processes are started and ended here. */
export interface ProcessDesk {
  platform: string;
  spawn: typeof spawnSanitized;
  spawnSync: typeof spawnSyncSanitized;
  /** Ends all that belong to the group which this process leads. */
  killGroup(pid: number, signal: NodeJS.Signals): void;
}

export const hostProcesses: ProcessDesk = {
  platform: process.platform,
  spawn: spawnSanitized,
  spawnSync: spawnSyncSanitized,
  killGroup: (pid, signal) => void process.kill(-pid, signal),
};

type ChildProcess = ReturnType<typeof spawnSanitized>;
type Killable = Pick<ChildProcess, "pid" | "kill">;

const isPid = (pid: unknown): pid is number => Number.isInteger(pid) && Number(pid) > 0;
const taskkillArgs = (pid: number) => ["/PID", String(pid), "/T", "/F"];
const killDirectly = (child: Killable) => bestEffort(() => child.kill("SIGKILL"));

/** Ends a child with everything that it has started: a long command would outlive the child alone. */
export async function killTree(child: Killable | null, desk: ProcessDesk): Promise<boolean> {
  const pid = child?.pid;
  if (!child || !isPid(pid)) return false;
  const issued = desk.platform === "win32" ? await taskkill(pid, desk) : killGroupOf(pid, desk);
  if (!issued) killDirectly(child);
  return issued;
}

function killGroupOf(pid: number, { killGroup }: ProcessDesk): boolean {
  try {
    killGroup(pid, "SIGKILL");
    return true;
  } catch {
    return false;
  }
}

function taskkill(pid: number, { spawn }: ProcessDesk): Promise<boolean> {
  return new Promise((resolve) => {
    try {
      const killer = spawn("taskkill.exe", taskkillArgs(pid), { shell: false, windowsHide: true, stdio: "ignore" });
      const timer = setTimeout(() => {
        bestEffort(() => killer.kill());
        resolve(false);
      }, TASKKILL_TIMEOUT_MS).unref();
      const settle = (issued: boolean) => {
        clearTimeout(timer);
        resolve(issued);
      };
      killer.on("error", () => settle(false));
      killer.on("exit", (code) => settle(code === 0));
    } catch {
      resolve(false);
    }
  });
}

/** For a quit, which cannot wait. */
export function killTreeSync(child: Killable | null, desk: ProcessDesk): boolean {
  const pid = child?.pid;
  if (!child || !isPid(pid)) return false;
  const issued = desk.platform === "win32" ? taskkillSync(pid, desk) : killGroupOf(pid, desk);
  if (!issued) killDirectly(child);
  return issued;
}

function taskkillSync(pid: number, { spawnSync }: ProcessDesk): boolean {
  try {
    const options = { stdio: "ignore", windowsHide: true, timeout: TASKKILL_TIMEOUT_MS } as const;
    const { status, signal, error } = spawnSync("taskkill.exe", taskkillArgs(pid), options);
    return status === 0 && !signal && !error;
  } catch {
    return false;
  }
}

interface SpawnRequest {
  command: string;
  args: string[];
  cwd?: string;
  env?: Environment;
}

/** Starts and ends the one Claude Code process of a session. */
export function createSpawner(desk: ProcessDesk, hasEnded: () => boolean = () => false) {
  let child: ChildProcess | null = null;
  let hasExited = false;
  let tail = "";

  /** After its exit, the system may give the number to somebody else's process. */
  const live = () => (child && !hasExited && child.exitCode === null && child.signalCode === null ? child : null);

  function spawnHook({ command, args, cwd, env }: SpawnRequest) {
    // Ended before it had begun: nobody would end this process any more.
    if (hasEnded()) throw new Error("The code session has ended");
    const started = desk.spawn(command, args, {
      cwd,
      // The agent interface adds to what it was given; only the list may reach the child, and what it runs.
      env: buildClaudeEnv(env ?? {}),
      stdio: ["pipe", "pipe", "pipe"],
      shell: false,
      windowsHide: true,
      detached: desk.platform !== "win32",
    });
    const { stdin, stdout, stderr } = started;
    if (!stdin || !stdout || !stderr) throw new Error("Claude Code was started without its streams");
    child = started;
    started.on("exit", () => {
      hasExited = true;
      // What it left running must not outlive it. Now the number of its group cannot have gone to anybody else yet.
      if (desk.platform !== "win32" && isPid(started.pid)) killGroupOf(started.pid, desk);
    });
    // Unheard, either would end the host. A write after a kill fails on the input.
    started.on("error", () => {});
    stdin.on("error", () => {});
    stderr.setEncoding("utf8").on("data", (piece) => {
      tail = (tail + piece).slice(-STDERR_TAIL_CHARS);
    });
    return {
      stdin,
      stdout,
      get killed() {
        return started.killed;
      },
      get exitCode() {
        return started.exitCode;
      },
      get signalCode() {
        return started.signalCode;
      },
      /** Whichever signal is asked for, all of it ends. */
      kill(_signal?: NodeJS.Signals) {
        void tree();
        return true;
      },
      on: started.on.bind(started),
      once: started.once.bind(started),
      off: started.off.bind(started),
    };
  }

  const tree = () => killTree(live(), desk);
  return {
    spawnHook,
    tree,
    treeSync: () => killTreeSync(live(), desk),
    stderrTail: () => tail,
    pid: () => child?.pid ?? null,
  };
}

export type Spawner = ReturnType<typeof createSpawner>;
