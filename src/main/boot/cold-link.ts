import { spawn } from "node:child_process";
import { resolve } from "node:path";
import type { ShellApp } from "../../shell";
import { deepLinkIn } from "../links/deep-links";

/**
 * The desktop opens a link with the client alone. Where that runs from its source and nothing else runs yet, its engine is
 * missing, so everything is started anew, as by `npm start`, and gets the link. True when this client has no more to do.
 */
export function startWithEngine(app: Pick<ShellApp, "isPackaged" | "folder">): boolean {
  const link = deepLinkIn(process.argv);
  const [, script] = process.argv;
  if (app.isPackaged || !link || !script || process.env.QOR_ENGINE_URL) return false;
  const start = resolve(script, "../../../scripts/start.mjs");
  const env = { ...process.env, QOR_USER_DATA: app.folder("userData") };
  spawn(process.execPath, [start, "--alone", link], { env, detached: true, stdio: "ignore" }).unref();
  return true;
}
