// Who started a script: npm puts a shell between itself and the script, and that shell outlives it.
import { execFile } from "node:child_process";

const parentOf = (pid) =>
  new Promise((resolve) => {
    const [command, args] =
      process.platform === "win32"
        ? [
            "powershell",
            ["-NoProfile", "-Command", `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}").ParentProcessId`],
          ]
        : ["ps", ["-o", "ppid=", "-p", String(pid)]];
    execFile(command, args, { windowsHide: true }, (_error, output) => resolve(Number(output) || null));
  });

export function isRunning(pid) {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === "EPERM";
  }
}

/** Calls once the shell or the npm above this process has ended; it keeps nothing running by itself. */
export async function whenStarterEnds(call) {
  const shell = process.ppid;
  const npm = process.env.npm_lifecycle_event ? await parentOf(shell) : null;
  const timer = setInterval(() => {
    if (process.ppid === shell && (!npm || isRunning(npm))) return;
    clearInterval(timer);
    call();
  }, 1000).unref();
}
