import { setTimeout as delay } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { installDesktop, startShell } from "../src/shell";

export interface GuardSettings {
  secret: string;
  /** The forms of the secret, and after them a word that may leave. */
  texts: string[];
  /** Where all that leaves arrives; below it lies a page that tells what it hears. */
  outside: string;
  /** The script of a child process that tells its argument. */
  childScript: string;
}

/** Tries the host's ways out, one after the other, with each text; built as the host is, with a real window. */
const { secret, texts, outside, childScript }: GuardSettings = JSON.parse(process.argv[2] ?? "");
const appRoot = fileURLToPath(new URL("../..", import.meta.url));
const shell = await startShell({ appRoot, isPackaged: false, version: "0.0.0" });
installDesktop(shell);
process.on("SIGTERM", () => shell.app.quit());

// The host's modules ask for the desktop as soon as they load.
const { registerSecret } = await import("../src/main/egress/egress-guard");
const egress = await import("../src/main/egress/egress");
const { log } = await import("../src/main/egress/log");

registerSecret("guarded", secret);
egress.guardIpcMain(shell.requests);
// The page asks each of them once for each text.
shell.requests.handle("qor:mark-read", (_event, index) => ({ rows: [{ note: `answer=${texts[Number(index)]}` }] }));
shell.requests.handle("qor:leave-channel", (_event, index) => {
  throw new Error(`failure=${texts[Number(index)]}`);
});
shell.requests.handle("qor:send-typing", (_event, index) => Promise.reject(`bare-failure=${texts[Number(index)]}`));

const open = (path: string) => {
  const policy = { allowNavigation: () => true, onPopup: () => {}, allowPermission: () => false };
  const look = { title: "", width: 600, height: 400, backgroundColor: "#000000" };
  const window = shell.createWindow({ kind: "main", bridge: true, policy, ...look });
  window.show();
  return egress.loadUrl(window, outside + path).then(() => window);
};
const window = await open("/page");
const other = await open("/");
const socket = egress.openWebSocket(outside.replace("http", "ws"));
await new Promise((resolve) => socket.on("open", resolve));

const post = (body: BodyInit, headers: HeadersInit = {}) => egress.netFetch(outside, { method: "POST", body, headers });
const ways: Record<string, (text: string) => unknown> = {
  "request-address": (text) => egress.netFetch(`${outside}/?${text}`),
  "request-header": (text) => post("", { "X-Note": text }),
  "request-header-pair": (text) => post("", [["X-Note", text]]),
  "request-body": (text) => post(JSON.stringify({ text })),
  "request-bytes": (text) => post(Buffer.from(text)),
  "socket-address": (text) => egress.openWebSocket(`${outside.replace("http", "ws")}/?${text}`).on("error", () => {}),
  "socket-text": (text) => egress.wsSend(socket, text),
  "socket-bytes": (text) => egress.wsSend(socket, Buffer.from(text)),
  "child-process": (text) => egress.spawnSanitized(process.execPath, ["-e", childScript, text]),
  "finished-child": (text) => egress.spawnSyncSanitized(process.execPath, ["-e", childScript, text]),
  "page-push": (text) => egress.sendToRenderer(window, "qor:channel-event", { list: [{ text }] }),
  "browser-hand-off": (text) => egress.openExternalUrl(`${outside}/?${text}`),
  "page-load": (text) => egress.loadUrl(other, `${outside}/?${text}`),
  download: (text) => egress.downloadUrl(window, `${outside}/file?${text}`),
  log: (text) => log.info("A line of the log:", text),
  "log-of-error": (text) => log.error("A line of the log:", { error: new Error(text) }),
};

for (const text of texts)
  for (const [way, go] of Object.entries(ways))
    try {
      await Promise.race([go(`${way}=${text}`), delay(5_000)]);
    } catch {
      // What the guard refuses is what the test looks for on the other side.
    }
process.send?.("tried");
