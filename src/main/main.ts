import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { diskTrouble } from "../shared/disk-trouble";
import { PRODUCTION_UPDATE_FEED } from "../shared/origins";
import { installDesktop, type Shell, startShell } from "../shell";
import { log } from "./egress/log";

/** Two folders above this file, whether it runs from its source or built. */
const appRoot = resolve(fileURLToPath(import.meta.url), "../../..");

// What fails in the background must not take every window with it.
for (const event of ["unhandledRejection", "uncaughtException"])
  process.on(event, (reason) => log.error("[qor-desktop] Unhandled failure:", reason));

// Node.js would open its debugger for this signal, and that to everybody on the computer.
process.on("SIGUSR1", () => {});

let shell: Shell | null = null;
// The end of a desktop session, of whoever started it as a child, or Ctrl+C, ends the application as its menu does.
for (const event of ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"])
  process.on(event, () => (shell ? shell.app.quit() : process.exit()));
// Its starter may have ended before anybody listened.
if (process.connected === false) process.exit();

/** A sentence where the person can do something about it, else all that is known. */
function startFailure(error: unknown): unknown {
  const trouble = diskTrouble(error);
  if (!trouble) return error;
  const folder = error instanceof Error && "path" in error ? `its data folder (${error.path})` : "its data folder";
  return trouble === "full" ? `The disk is full. Make room for ${folder}.` : `It may not write in ${folder}.`;
}

try {
  // Only an installed build lies without its sources; it then takes no orders from its environment.
  const isPackaged = !existsSync(join(appRoot, "src", "main"));
  shell = await startShell({
    appRoot,
    isPackaged,
    updateFeed: isPackaged ? PRODUCTION_UPDATE_FEED : undefined,
    version: String(JSON.parse(readFileSync(join(appRoot, "package.json"), "utf8")).version),
    onNotice: (sentence) => log.info("[qor-desktop]", sentence),
  });
  installDesktop(shell);
  // The host's modules read the packaged flag and the engine's address when they load, so the desktop comes first.
  const { boot } = await import("./boot/boot");
  await boot();
} catch (error) {
  log.error("[qor-desktop] Tamberlyn could not start:", startFailure(error));
  process.exit(1);
}
