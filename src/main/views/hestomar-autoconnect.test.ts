import { type ChildProcess, spawn } from "node:child_process";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { HestomarTunnelDown } from "../../shared/bridge";
import { RequestRegistry } from "../../shell/requests";
import { TestDesktop } from "../../shell/test-desktop";
import { TestKeychain } from "../secrets/secret-store/test-keychain";
import { normalizeHost, quickAddressIn, saysDurableReady } from "./hestomar-tunnel";

it.each([
  ["INF Registered tunnel connection connIndex=0", true],
  ["Connection 3fa8-11 registered", true],
  ["Retrying connection in up to 2s connIndex=0", false],
  ["Unregistered tunnel connection connIndex=0", false],
])("%s: the durable tunnel is ready: %s", (line, isReady) => {
  expect(saysDurableReady(line)).toBe(isReady);
});

it("tells a tunnel's address from the service's own, and a pasted address from its host", () => {
  expect(quickAddressIn("| https://red-Fox.trycloudflare.com/ |")).toBe("https://red-Fox.trycloudflare.com");
  expect(quickAddressIn('Post "https://api.trycloudflare.com/tunnel": no such host')).toBeNull();
  expect(normalizeHost(" HTTPS://tool.example.com:443/mcp?x ")).toBe("tool.example.com");
});

/** Stands in for the tunnel client: prints its address in two parts and stays until it is killed. */
const CLIENT = `process.stderr.write("https://fox-" + process.pid + ".trycloud");
setTimeout(() => process.stderr.write("flare.com\\n"), 20); setInterval(() => {}, 1000)`;
const SILENT = "setInterval(() => {}, 1000)";

let module: typeof import("./hestomar-autoconnect");
let store: typeof import("../store/local-store");
const desk = new TestDesktop();
const children: { child: ChildProcess; args: readonly string[]; env: unknown }[] = [];
const downs: HestomarTunnelDown[] = [];
const fetch = vi.spyOn(globalThis, "fetch");
let minted = 0;
let connector: ReturnType<typeof module.createHestomarConnector>;

beforeAll(async () => {
  module = await import("./hestomar-autoconnect");
  store = await import("../store/local-store");
  store.initDb({ folder: desk.folder, keychain: new TestKeychain() });
  fetch.mockImplementation(async (url) =>
    String(url).endsWith("/health") ? new Response("") : Response.json({ data: { token: `scoped-${++minted}` } }),
  );
});
afterAll(() => {
  store.getDb().close();
  desk.close();
  fetch.mockRestore();
});
beforeEach(() => {
  children.length = 0;
  downs.length = 0;
  connector = module.createHestomarConnector(
    (event) => downs.push(event),
    (_program, args = [], options = {}) => {
      const child = spawn(process.execPath, ["-e", args.includes("run") ? SILENT : CLIENT], { stdio: "pipe" });
      children.push({ child, args, env: options.extraEnv });
      return child;
    },
  );
});
afterEach(() => {
  connector.stop();
  store.clearAuth("hestomar:tunnelToken");
  store.clearAuth("hestomar:tunnelHostname");
});

it("makes one connection for all who ask, and a new one once its tunnel has died", async () => {
  const [one, other] = await Promise.all([connector.connect("key", ["read"]), connector.connect("other", [])]);
  expect(other).toBe(one);
  expect(one.url).toMatch(/^https:\/\/fox-\d+\.trycloudflare\.com\/mcp$/);
  expect(await connector.connect("key", [])).toBe(one);
  expect(children).toHaveLength(1);
  expect(children[0]?.args.join(" ")).not.toContain("key");

  children[0]?.child.kill("SIGKILL");
  await vi.waitFor(() => expect(downs).toEqual([{ code: null, reconnect: false }]));
  expect((await connector.connect("key", [])).url).not.toBe(one.url);
  connector.stop();
  await new Promise((resolve) => children[1]?.child.once("exit", resolve));
  expect(downs).toHaveLength(1);
});

it("mints a new token before the old one ends", async () => {
  const { token } = await connector.connect("key", []);
  const now = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 29.5 * 86_400_000);
  expect((await connector.connect("key", [])).token).not.toBe(token);
  now.mockRestore();
});

it("starts nothing more when it is stopped while the durable tunnel starts", async () => {
  store.setAuth("hestomar:tunnelToken", "connector");
  store.setAuth("hestomar:tunnelHostname", "tool.example.com");
  const connecting = connector.connect("key", []);
  const failed = expect(connecting).rejects.toThrow("cloudflared exited while the connection was being set up");
  await vi.waitFor(() => expect(children).toHaveLength(1));
  expect(children[0]).toMatchObject({ args: ["tunnel", "run", "--no-autoupdate"], env: { TUNNEL_TOKEN: "connector" } });
  connector.stop();
  await failed;
  expect(children).toHaveLength(1);
});

it("mints nothing for the app whose token goes along with the page's own requests", async () => {
  const main = desk.open();
  const requests = new RequestRegistry();
  module.setupHestomarAutoConnect(requests, () => main);
  const before = minted;
  const request = { adminApiKey: "key", appId: "qor.crewline", serverId: "https://elsewhere.example" };
  const answer = await requests.answer({ page: main.page, window: null }, "qor:hestomar-auto-connect", [request]);
  expect([answer, minted]).toMatchObject([{ ok: false }, before]);
});

it("doesn't call a key forgotten that is still stored", async () => {
  const main = desk.open();
  const requests = new RequestRegistry();
  module.setupHestomarAutoConnect(requests, () => main);
  const forget = () => requests.answer({ page: main.page, window: null }, "qor:hestomar-autoconnect-disable", []);
  store.setAuth("hestomar:adminKey", "key");
  store.getDb().exec("CREATE TRIGGER held BEFORE DELETE ON auth BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  expect(await forget()).toEqual({ ok: false, error: "disk full" });
  store.getDb().exec("DROP TRIGGER held");
  expect(await forget()).toEqual({ ok: true });
});
