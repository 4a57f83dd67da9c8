/*
 * Builds the guard program, runs it as a child process and checks what gets out of it to a local
 * server. Requests, socket messages, the program's output and the addresses handed to the browser
 * are all searched as text. The program tries its ways with the forms of the secret first and a
 * harmless word last. So the test waits for the harmless word by every way before it looks for the
 * secret.
 */
import { fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "vite";
import { expect, onTestFinished, test } from "vitest";
import { WebSocketServer } from "ws";
import type { GuardSettings } from "./guard-program";
import { eventually } from "./stage";
import { systemBrowser } from "./system-browser";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/**
 * The indexes 0 to 3 pick the three forms of the secret and then the harmless word. An answer and
 * the message of a failure are both posted back, so what reached the page by either road can be
 * searched too.
 */
const page = `<!doctype html><script type="module">
  const tell = (what) => fetch("/heard", { method: "POST", body: JSON.stringify(what) });
  qor.onChannelEvent(tell);
  for (const index of [0, 1, 2, 3])
    for (const member of ["markRead", "leaveChannel", "sendTyping"])
      await qor[member](index).then(tell, (error) => tell(error.message));
</script>`;

/** Everything that arrives anywhere outside of the program, in one text. */
async function startOutside() {
  let heard = "";
  const server = createServer(async (request, reply) => {
    heard += `${request.url}\n${request.rawHeaders.join("\n")}\n`;
    for await (const part of request) heard += part;
    reply.setHeader("Content-Type", "text/html").end(request.url === "/page" ? page : "");
  });
  // Both servers share one port. An upgrade to a socket does not pass through the request handler
  // above, so the connection handler notes the address itself.
  const sockets = new WebSocketServer({ server });
  sockets.on("connection", (socket, request) => {
    heard += `${request.url}\n`;
    socket.on("message", (data) => {
      heard += `${data}\n`;
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    // Closing the server does not end requests that are still open, so their connections are cut
    // first.
    sockets.close();
    server.closeAllConnections();
    server.close();
  });
  const address = server.address();
  return {
    url: `http://127.0.0.1:${address && typeof address === "object" ? address.port : 0}`,
    hear: (text: string) => {
      heard += text;
    },
    heard: () => heard,
  };
}

test("no way out of the host lets a registered secret through, in any of its forms", async () => {
  // The built program takes the folder two levels above itself as its root, so this folder has to
  // stay at that depth.
  const outDir = at("../dist/guard");
  const input = { program: at("guard-program.ts") };
  await build({
    configFile: false,
    root: at(".."),
    logLevel: "error",
    build: { ssr: true, target: "node20", outDir, emptyOutDir: true, rolldownOptions: { input } },
  });
  const outside = await startOutside();
  const browser = systemBrowser();
  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-guard-"));
  // The slash, plus and equals sign become %2F, %2B and %3D in an address, so the encoded form
  // differs from the plain one and is looked for separately.
  const secret = "wrench/7421+spanner=";
  const forms = [secret, encodeURIComponent(secret), Buffer.from(secret).toString("base64")];
  const settings: GuardSettings = {
    secret,
    texts: [...forms, "harmless"],
    outside: outside.url,
    childScript: `fetch("${outside.url}", { method: "POST", body: process.argv[1] })`,
  };
  const program = fork(join(outDir, "program.js"), [JSON.stringify(settings)], {
    silent: true,
    env: { ...process.env, ...browser.env, QOR_USER_DATA: folder, QOR_HEADLESS: "1" },
  });
  program.stdout?.on("data", (bytes) => outside.hear(String(bytes)));
  program.stderr?.on("data", (bytes) => outside.hear(String(bytes)));
  // Listens from the start, because both the race below and the cleanup wait for this exit; the
  // folder is removed after it.
  const ended = new Promise((resolve) => program.once("exit", resolve));
  onTestFinished(async () => {
    program.kill();
    await ended;
    browser.forget();
    rmSync(folder, { recursive: true, force: true });
  });
  // If the program ends before it has tried everything, the race gives its exit code instead of
  // "tried", and the failure shows what was heard until then.
  const tried = new Promise((resolve) => program.once("message", resolve));
  expect(await Promise.race([tried, ended]), outside.heard()).toBe("tried");

  const everything = () => outside.heard() + browser.opened().join("\n");
  const ways = [
    ...["request-address", "request-header", "request-header-pair", "request-body", "request-bytes"],
    ...["socket-address", "socket-text", "socket-bytes", "child-process", "finished-child"],
    ...["page-push", "answer", "failure", "bare-failure"],
    ...["browser-hand-off", "page-load", "download", "log", "log-of-error"],
  ];
  // Arrival can lag behind the program's message, so this asks repeatedly and names the ways still
  // missing.
  await eventually(() => {
    const missing = ways.filter((way) => !everything().includes(`${way}=harmless`));
    expect(missing, "what may leave arrives").toEqual([]);
  });
  // Finding nothing means something here because the same ways have just been seen to work.
  expect(forms.filter((form) => everything().includes(form))).toEqual([]);
  // The line of the log arrives with the registered name in place of the secret, so it was
  // rewritten and not merely dropped.
  expect(everything()).toContain("log=[redacted:guarded]");
});
