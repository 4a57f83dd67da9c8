import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { createShell, desktop, installDesktop } from "../shell";
import { failureSentence } from "./egress/failure-sentence";
import { log } from "./egress/log";

/** Two folders above this file, whether it runs from its source or built. */
const appRoot = resolve(fileURLToPath(import.meta.url), "../../..");

// What fails in the background must not take every window with it.
for (const event of ["unhandledRejection", "uncaughtException"])
  process.on(event, (reason) => log.error("[qor-desktop] Unhandled failure:", reason));
// The end of a desktop session, of whoever started it as a child, or Ctrl+C, ends the application as its menu does.
for (const event of ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"]) process.on(event, () => desktop().app.quit());

try {
  installDesktop(
    createShell({
      appRoot,
      // Only an installed build lies without its sources; it then takes no orders from its environment.
      isPackaged: !existsSync(join(appRoot, "src", "main")),
      version: String(JSON.parse(readFileSync(join(appRoot, "package.json"), "utf8")).version),
      onNotice: (sentence) => log.info("[qor-desktop]", sentence),
    }),
  );
  // The host's modules read the packaged flag and the engine's address when they load, so the desktop comes first.
  const { boot } = await import("./boot/boot");
  await boot();
} catch (error) {
  const isOfSystem = error instanceof Error && "syscall" in error;
  log.error("[qor-desktop] Tamberlyn could not start:", isOfSystem ? failureSentence(error) : error);
  process.exit(1);
}
