import { readFileSync, readlinkSync, writeFileSync } from "node:fs";
import { isRecord } from "../../shared/is-record";
import { bestEffort } from "../best-effort";
import type { spawnSanitized } from "../egress/egress";

/**
 * The programs that host agents must not outlive the desktop: they hold a live credential. A crash leaves them behind, so
 * each is written down while it runs, and the next start ends what it can prove to be one of them.
 */

export interface LauncherChildRecord {
  agentId: string;
  pid: number;
  execPath: string;
  startedAt: number;
  /** The desktop that started it. */
  ownerPid?: number;
  ownerStartedAt?: number;
}

export interface ProbedProcess {
  path: string;
  startTime: number;
}
export type Probe = (pid: number) => Promise<ProbedProcess | null>;

export const START_SKEW_MS = 10_000;
const PROBE_TIMEOUT_MS = 8_000;

const isChild = (value: unknown): value is LauncherChildRecord =>
  isRecord(value) && Number.isInteger(value.pid) && Number(value.pid) > 0 && typeof value.execPath === "string";

/** A file that can't be read or written costs a later reaping and nothing else. */
export function createRegistry(file: string) {
  const list = (): LauncherChildRecord[] => {
    try {
      const rows: unknown = JSON.parse(readFileSync(file, "utf8"));
      return Array.isArray(rows) ? rows.filter(isChild) : [];
    } catch {
      return [];
    }
  };
  const write = (records: LauncherChildRecord[]) =>
    bestEffort(() => writeFileSync(file, JSON.stringify(records), { mode: 0o600 }));
  const others = (pid: number) => list().filter((record) => record.pid !== pid);
  return {
    list,
    add: (record: LauncherChildRecord) => write([...others(record.pid), record]),
    remove: (pid: number) => write(others(pid)),
  };
}

export type LauncherChildRegistry = ReturnType<typeof createRegistry>;

/** A number that the system has given to another process since is not the recorded one. */
export function isSameProcess(
  record: { execPath: string; startedAt: unknown },
  probed: ProbedProcess | null | undefined,
): boolean {
  if (!probed || typeof record.startedAt !== "number") return false;
  const distance = Math.abs(probed.startTime - record.startedAt);
  return probed.path.toLowerCase() === record.execPath.toLowerCase() && distance <= START_SKEW_MS;
}

export interface ReapResult {
  checked: number;
  killed: number[];
  /** Their desktop still runs. */
  kept: number[];
}

export async function reapOrphans({
  registry,
  probe,
  kill,
  log,
  bootTime,
}: {
  registry: LauncherChildRegistry;
  probe: Probe;
  kill(pid: number): void;
  log(line: string): void;
  /** What started later is a child of this desktop, whatever its number says. */
  bootTime: number;
}): Promise<ReapResult> {
  const records = registry.list();
  const result: ReapResult = { checked: records.length, killed: [], kept: [] };
  const look = (pid: number) => probe(pid).catch(() => null);
  for (const record of records) {
    const { pid, execPath, ownerPid, ownerStartedAt } = record;
    const hasOwner = Number.isInteger(ownerPid) && Number.isFinite(ownerStartedAt);
    if (hasOwner && isSameProcess({ execPath, startedAt: ownerStartedAt }, await look(Number(ownerPid)))) {
      result.kept.push(pid);
      continue;
    }
    const probed = await look(pid);
    if (probed && isSameProcess(record, probed) && probed.startTime < bootTime)
      bestEffort(() => {
        kill(pid);
        result.killed.push(pid);
        log(`[launcher-orphans] reaped orphaned harness pid ${pid} (agent ${record.agentId})`);
      });
    registry.remove(pid);
  }
  return result;
}

export function parseProbeOutput(text: string): ProbedProcess | null {
  const [path, start] = text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  // PowerShell writes seven digits of a second.
  const startTime = Date.parse((start ?? "").replace(/(\.\d{3})\d+/, "$1"));
  return path && !Number.isNaN(startTime) ? { path, startTime } : null;
}

function makeWindowsProbe(spawn: typeof spawnSanitized): Probe {
  return (pid) =>
    new Promise((resolve) => {
      const command = `$p = Get-Process -Id ${pid} -ErrorAction SilentlyContinue; if ($p) { $p.Path; $p.StartTime.ToUniversalTime().ToString('o') }`;
      const child = spawn("powershell.exe", ["-NoProfile", "-NonInteractive", "-Command", command], {
        shell: false,
        windowsHide: true,
        stdio: ["ignore", "pipe", "ignore"],
      });
      let output = "";
      child.stdout?.setEncoding("utf8").on("data", (piece) => {
        output += piece;
      });
      const timer = setTimeout(() => {
        resolve(null);
        child.kill();
      }, PROBE_TIMEOUT_MS).unref();
      const settle = (answer: ProbedProcess | null) => {
        clearTimeout(timer);
        resolve(answer);
      };
      child.on("error", () => settle(null));
      child.on("close", () => settle(parseProbeOutput(output)));
    });
}

const TICKS_A_SECOND = 100;

/** Linux tells when a process started in ticks since the system did. */
const linuxProbe: Probe = async (pid) => {
  const startedTicks = Number(readFileSync(`/proc/${pid}/stat`, "utf8").split(") ").pop()?.split(" ")[19]);
  const bootSeconds = Number(/^btime (\d+)$/m.exec(readFileSync("/proc/stat", "utf8"))?.[1]);
  const startTime = (bootSeconds + startedTicks / TICKS_A_SECOND) * 1000;
  return Number.isFinite(startTime) ? { path: readlinkSync(`/proc/${pid}/exe`), startTime } : null;
};

/** Where the system tells nothing for sure, nothing is ever proven. */
export function makeProbe(spawn: typeof spawnSanitized, platform: string = process.platform): Probe {
  const probe = platform === "win32" ? makeWindowsProbe(spawn) : platform === "linux" ? linuxProbe : null;
  return async (pid) => (probe && Number.isInteger(pid) && pid > 0 ? probe(pid) : null);
}
