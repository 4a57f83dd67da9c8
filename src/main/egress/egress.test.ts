import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { WebSocketServer } from "ws";
import { type HandlerRegistry, installDesktop, type RequestEvent, type RequestHandler } from "../../shell";
import {
  downloadUrl,
  guardIpcMain,
  loadUrl,
  netFetch,
  openExternalUrl,
  openWebSocket,
  sendToRenderer,
  spawnSanitized,
  spawnSyncSanitized,
  WS_OPEN,
  wsSend,
} from "./egress";
import { registerSecret } from "./egress-guard";

const SECRET = "admin/t0ken+value&1";
registerSecret("admin-token.v1", SECRET);
const FORMS: [string, string][] = [
  ["raw", SECRET],
  ["URI", encodeURIComponent(SECRET)],
  ["base64", Buffer.from(SECRET).toString("base64")],
];

/** Everything that reached the outside: requests, frames, pushes, loads, downloads, hand-overs to the browser. */
const out: unknown[] = [];
const server = createServer((request: IncomingMessage, response) => {
  let body = "";
  request.on("data", (chunk) => (body += chunk));
  request.on("end", () => {
    out.push({ url: request.url, authorization: request.headers.authorization, body });
    response.end("ok");
  });
});
const sockets = new WebSocketServer({ server });
sockets.on("connection", (socket, request) => {
  out.push(`socket ${request.url}`);
  socket.on("message", (data) => out.push(String(data)));
});

const page = {
  id: "page",
  address: () => "",
  isDestroyed: () => false,
  send: (...args: unknown[]) => void out.push(args),
  loadUrl: async (url: string) => void out.push(url),
  downloadUrl: (url: string) => void out.push(url),
  reload: () => {},
  onLeft: () => () => {},
};
const window = { page };

let origin = "";
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port }: Pick<AddressInfo, "port"> = Object(server.address());
  origin = `127.0.0.1:${port}`;
  installDesktop(Object.assign(Object.create(null), { openExternal: async (url: string) => void out.push(url) }));
});
beforeEach(() => void out.splice(0));
afterAll(() => {
  for (const socket of sockets.clients) socket.terminate();
  server.close();
});

describe.each(FORMS)("a registered value in its %s form", (_, form) => {
  const http = (rest: string) => `http://${origin}${rest}`;
  const run = [process.execPath, ["-e", "0", form]] as const;

  it.each<[string, () => unknown, string]>([
    ["a request's address", () => netFetch(http(`/?t=${form}`)), "netFetch url"],
    ["the same with a bearer", () => netFetch(http(`/?t=${form}`), {}, { authorizedBearer: "x" }), "netFetch url"],
    ["a header", () => netFetch(http("/a?b"), { headers: { "X-Debug": form } }), "netFetch headers http://O/a"],
    ["a header pair", () => netFetch(http("/"), { headers: [["X-Debug", form]] }), "netFetch headers http://O/"],
    [
      "an unnamed bearer",
      () => netFetch(http("/"), { headers: new Headers({ Authorization: `Bearer ${form}` }) }),
      "netFetch headers http://O/",
    ],
    ["a body", () => netFetch(http("/"), { method: "POST", body: `{"a":"${form}"}` }), "netFetch body http://O/"],
    ["bytes", () => netFetch(http("/"), { method: "POST", body: Buffer.from(form) }), "netFetch body http://O/"],
    [
      "parameters",
      () => netFetch(http("/"), { method: "POST", body: new URLSearchParams({ a: form }) }),
      "netFetch body http://O/",
    ],
    ["another option", () => netFetch(http("/"), { referrer: http(`/${form}`) }), "netFetch referrer http://O/"],
    ["a socket's address", () => openWebSocket(`ws://${origin}/?t=${form}`), "openWebSocket url"],
    ["a text frame", () => wsSend(page, `x${form}`), "wsSend frame"],
    ["a byte frame", () => wsSend(page, Buffer.from(`x${form}`)), "wsSend frame"],
    ["a child's arguments", () => spawnSanitized(...run), `spawn ${process.execPath}`],
    ["a child's arguments, waited for", () => spawnSyncSanitized(...run), `spawnSync ${process.execPath}`],
    ["an address for the browser", () => openExternalUrl(`https://x.example/?t=${form}`), "openExternal url"],
    ["an address for a page", () => loadUrl(window, `https://x.example/#${form}`), "loadUrl url"],
    ["a download", () => downloadUrl(page, `https://x.example/${form}`), "downloadUrl url"],
  ])("does not leave in %s", async (_where, attempt, context) => {
    const message = `[egress-guard] blocked ${context.replace("O", origin)}: payload contains secret value "admin-token.v1"`;
    expect(attempt).toThrow(expect.objectContaining({ code: "EGRESS_GUARD_VIOLATION", message }));
    expect(out).toEqual([]);
  });

  it("does not reach a page by push", () => {
    const logged = vi.spyOn(console, "error").mockImplementation(() => {});
    expect(sendToRenderer(window, "qor:event", { ok: true }, { deep: [form] })).toBe(false);
    expect(out).toEqual([]);
    expect(logged).toHaveBeenCalledWith(
      "[egress] frame blocked on qor:event:",
      '[egress-guard] blocked ipc:qor:event: payload contains secret value "admin-token.v1"',
    );
    logged.mockRestore();
  });
});

describe("what is clean leaves unchanged", () => {
  it("a request with the one bearer that its call site may send", async () => {
    const init = { method: "POST", headers: { Authorization: `Bearer ${SECRET}` }, body: "x" };
    const response = await netFetch(new URL(`http://${origin}/a?b=c`), init, { authorizedBearer: "admin-token" });
    expect(await response.text()).toBe("ok");
    expect(out).toEqual([{ url: "/a?b=c", authorization: `Bearer ${SECRET}`, body: "x" }]);
  });

  it("a socket and its frames", async () => {
    const socket = openWebSocket(`ws://${origin}/ws`);
    await new Promise((resolve) => socket.once("open", resolve));
    expect(socket.readyState).toBe(WS_OPEN);
    wsSend(socket, '{"type":"ping"}');
    await expect.poll(() => out).toEqual(["socket /ws", '{"type":"ping"}']);
    socket.close();
  });

  it("pushes, loads, downloads and hand-overs", async () => {
    const frame = { ok: true };
    expect(sendToRenderer(window, "qor:a", frame, 1)).toBe(true);
    await loadUrl(window, "https://x.example/a?b#c");
    downloadUrl(page, "https://x.example/d");
    await openExternalUrl("https://x.example/e");
    expect(out).toEqual([["qor:a", frame, 1], "https://x.example/a?b#c", "https://x.example/d", "https://x.example/e"]);
  });
});

it("a header or a pushed field named for the admin credential is refused though nothing of it is registered", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect(() => netFetch(`http://${origin}/`, { headers: { admin_token: "x" } })).toThrow(
    'field "admin_token" carries the admin credential',
  );
  expect(sendToRenderer(page, "qor:a", { adminToken: "x" })).toBe(false);
  expect(out).toEqual([]);
});

it("a push to no page or to a page that is gone is no push", () => {
  expect(sendToRenderer(null, "qor:a")).toBe(false);
  expect(sendToRenderer({ ...page, isDestroyed: () => true }, "qor:a")).toBe(false);
  expect(out).toEqual([]);
});

describe("answers to a page's requests", () => {
  const handlers = new Map<string, RequestHandler>();
  const registry: HandlerRegistry = {
    handle: (channel, handler) => void handlers.set(channel, handler),
    channels: () => [...handlers.keys()],
  };
  guardIpcMain(registry);
  const event: RequestEvent = { page, window: null };

  const circular: Record<string, unknown> = { token: SECRET };
  circular.self = circular;
  const raise = (error: unknown) => () => {
    throw error;
  };

  it.each<[string, () => unknown]>([
    ["the value itself", () => SECRET],
    ["a record that holds it, later", async () => ({ ok: true, token: SECRET })],
    ["a record that contains itself", () => circular],
    ["an error that quotes it", raise(new Error(`"Bearer ${SECRET}" is an invalid header value.`))],
    ["a rejection with a record", () => Promise.reject({ token: SECRET })],
  ])("fail instead of carrying a secret: %s", async (_, handler) => {
    registry.handle("qor:x", handler);
    await expect(handlers.get("qor:x")?.(event)).rejects.toThrow(
      '[egress-guard] blocked ipc-invoke:qor:x: payload contains secret value "admin-token.v1"',
    );
  });

  it("arrive as they are when they are clean, errors too", async () => {
    const result = { ok: true };
    const error = new Error("No such channel");
    registry.handle("qor:x", (from) => (from === event ? result : null));
    registry.handle("qor:y", raise(error));
    expect(await handlers.get("qor:x")?.(event)).toBe(result);
    await expect(handlers.get("qor:y")?.(event)).rejects.toBe(error);
  });
});
