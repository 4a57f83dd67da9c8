// Who started a script: npm usually puts a shell between itself and the script, and that shell outlives it.
import { execFile } from "node:child_process";
import { readFileSync } from "node:fs";

/** The process above another one and, but for Windows, how that other one was called; null where nobody can tell. */
const look = (pid) =>
  new Promise((resolve) => {
    const [command, args] =
      process.platform === "win32"
        ? [
            "powershell",
            ["-NoProfile", "-Command", `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}").ParentProcessId`],
          ]
        : ["ps", ["-ww", "-o", "ppid=", "-o", "args=", "-p", String(pid)]];
    execFile(command, args, { windowsHide: true }, (_error, output) => {
      const [, parent, call] = /^\s*(\d+)\s*(.*)/.exec(output) ?? [];
      resolve(parent ? { parent: Number(parent), call } : null);
    });
  });

/** Where nobody waits for them, as in some containers, processes stay listed when they have ended. */
const isZombie = (pid) =>
  process.platform === "linux" && /^State:\tZ/m.test(readFileSync(`/proc/${pid}/status`, "utf8"));

export function isRunning(pid) {
  try {
    process.kill(pid, 0);
    return !isZombie(pid);
  } catch (error) {
    return error.code === "EPERM";
  }
}

/** Orphans go to the first process, which may be another npm: that of a container, for instance. */
const isManager = (pid, call, event) => /npm|node|yarn|bun|deno/i.test(call) && (pid !== 1 || call.includes(event));

/** The processes with which this one is to end; null when npm has ended already, and others have taken its children. */
async function findStarters() {
  const parent = process.ppid;
  // The first process of a container.
  if (parent === 0) return [];
  const { npm_lifecycle_event: event, npm_lifecycle_script: script } = process.env;
  const above = event ? await look(parent) : null;
  if (!above) return [parent];
  if (!above.call || !script) return [parent, above.parent];
  const isShell = above.call.includes(script);
  const pid = isShell ? above.parent : parent;
  const npm = isShell ? await look(pid) : above;
  if (npm && !isManager(pid, npm.call, event)) return null;
  return [...new Set([parent, pid])];
}

/**
 * Calls once the shell or the npm above this process has ended, also before this was asked; it keeps nothing running by
 * itself. Gives their ids.
 */
export async function whenStarterEnds(call) {
  const shell = process.ppid;
  const starters = await findStarters();
  if (!starters) {
    call();
    return [];
  }
  const timer = setInterval(() => {
    if (process.ppid === shell && starters.every(isRunning)) return;
    clearInterval(timer);
    call();
  }, 1000).unref();
  return starters;
}
