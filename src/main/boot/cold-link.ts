import { resolve } from "node:path";
import type { ShellApp } from "../../shell";
import { spawnSanitized } from "../egress/egress";
import { deepLinkIn } from "../links/deep-links";

/**
 * The desktop opens a link with the client alone. Where that runs from its source and nothing else runs yet, its engine is
 * missing, so everything is started anew, as by `npm start`, and gets the link. True when this client has no more to do.
 */
export function startWithEngine(app: Pick<ShellApp, "isPackaged" | "folder">): boolean {
  const link = deepLinkIn(process.argv);
  const [, script] = process.argv;
  if (app.isPackaged || !link || !script || process.env.QOR_ENGINE_URL) return false;
  const env = { ...process.env, QOR_USER_DATA: app.folder("userData") };
  const start = (...links: string[]) => {
    const args = [resolve(script, "../../../scripts/start.mjs"), "--alone", ...links];
    spawnSanitized(process.execPath, args, { env, detached: true, stdio: "ignore" }).unref();
  };
  try {
    start(link);
  } catch {
    // It holds a credential, of a sign-in that ended with the program.
    start();
  }
  return true;
}
