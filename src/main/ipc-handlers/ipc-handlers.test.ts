import { createHash } from "node:crypto";
import { createServer, type IncomingMessage } from "node:http";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { RequestRegistry } from "../../shell/requests";
import { TestDesktop, type TestWindow } from "../../shell/test-desktop";
import { EXPECTED_INVOKE_CHANNELS } from "../boot/ipc-selfcheck";
import { TestKeychain } from "../secrets/secret-store/test-keychain";
import { TestClock } from "../test-clock";

/** The host's handlers against a real server, a real database and the real socket pool; only the desktop stands in. */

// --- A small engine: what a test does not answer itself is 404 -------------------------------------------------------

type Answer = { status?: number; body?: unknown; text?: string } | Promise<{ status?: number; body?: unknown }>;
interface Received {
  route: string;
  bearer: string;
  body: Record<string, unknown>;
}

let routes: Record<string, (request: Received) => Answer> = {};
let received: Received[] = [];
/** The sockets that are open at the engine, by the token that asked for their ticket. */
const sockets = new Map<WebSocket, string>();
const owners = () => [...sockets.values()].sort();

async function readRequest(request: IncomingMessage): Promise<Received> {
  let text = "";
  for await (const chunk of request) text += chunk;
  const bearer = request.headers.authorization?.replace("Bearer ", "") ?? "";
  return { route: `${request.method} ${request.url}`, bearer, body: text ? JSON.parse(text) : {} };
}

const engine = createServer(async (request, response) => {
  const call = await readRequest(request);
  received.push(call);
  const answer = await (routes[call.route]?.(call) ?? { status: 404, body: {} });
  response.writeHead(answer.status ?? 200, { "Content-Type": "application/json" });
  response.end("text" in answer ? answer.text : JSON.stringify(answer.body ?? {}));
});
new WebSocketServer({ server: engine }).on("connection", (socket, request) => {
  const ticket = new URL(request.url ?? "", "http://engine").searchParams.get("ticket") ?? "";
  sockets.set(socket, ticket);
  socket.on("close", () => sockets.delete(socket));
});

const token = (name: string, secondsLeft = 3600) => {
  const payload = { sub: name, exp: Math.floor(Date.now() / 1000) + secondsLeft };
  return `x.${Buffer.from(JSON.stringify(payload)).toString("base64url")}.${name}`;
};
const ada = { id: "ada", name: "Ada", email: "ada@tamberlyn.example", role: "user" };
const ben = { id: "ben", name: "Ben", email: "ben@tamberlyn.example", role: "user" };
const sessions = { ada: { token: token("ada"), user: ada }, ben: { token: token("ben"), user: ben } };

const workingEngine: typeof routes = {
  "POST /api/auth/login": ({ body }) =>
    body.email === ada.email ? { body: sessions.ada } : { body: body.email === ben.email ? sessions.ben : {} },
  "GET /api/channels": () => ({ body: { channels: [{ slug: "general", name: "General", id: "c1", is_member: 1 }] } }),
  "GET /api/dms": () => ({ body: { dms: [] } }),
  "POST /api/channels/general/ws-ticket": ({ bearer }) => ({ body: { ticket: bearer.split(".")[2] } }),
};

// --- The desktop ----------------------------------------------------------------------------------------------------

const requests = new RequestRegistry();
const bearers: unknown[] = [];
let onOpen = (_url: string): void | Promise<void> => {};
let onWipe = (_partition: string): unknown => undefined;
const forgetPages = vi.fn(async () => {});

const desk = new TestDesktop({
  requests,
  keychain: new TestKeychain(),
  clearPartition: async (partition) => void (await onWipe(partition)),
  forgetPages,
  openExternal: async (url) => onOpen(url),
  setPageBearer: (bearer) => void bearers.push(bearer),
});
const mainWindow = desk.open();
const popover = desk.open({ kind: "popover" });
const getMainWindow = () => mainWindow;

const callFrom = (window: TestWindow, channel: string, ...args: unknown[]) =>
  requests.answer({ page: window.page, window }, channel, args);
const call = (channel: string, ...args: unknown[]) => callFrom(mainWindow, channel, ...args);

// --- The host, loaded once the engine has an address -----------------------------------------------------------------

let store: typeof import("../store/local-store");
let host: typeof import(".");

beforeAll(async () => {
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  await new Promise<void>((resolve) => engine.listen(0, "127.0.0.1", resolve));
  const address = engine.address();
  vi.stubEnv("QOR_ENGINE_URL", `http://127.0.0.1:${typeof address === "object" && address?.port}`);
  store = await import("../store/local-store");
  host = await import(".");
  store.initDb();
  await (await import("../session/admin-token")).migrateAtBoot();
  host.setupIpc(requests, getMainWindow);
});
afterAll(() => {
  engine.closeAllConnections();
  engine.close();
  store.getDb().close();
  desk.close();
});

beforeEach(() => {
  routes = { ...workingEngine };
});
afterEach(async () => {
  onWipe = () => {};
  onOpen = () => {};
  await call("qor:logout");
  await expect.poll(owners).toEqual([]);
  received = [];
  mainWindow.pushes.length = 0;
});

const signIn = (user: typeof ada) => call("qor:login", user.email, "secret");
const stored = () => ({ token: store.getAuth("jwt_token"), user: JSON.parse(store.getAuth("user_data") ?? "null") });
const connected = (...names: string[]) => expect.poll(owners).toEqual(names);
const pushed = (channel: string) => mainWindow.pushes.filter((push) => push[0] === channel);

/** An engine answer that the test holds back. */
function heldBack(answer: { status?: number; body?: unknown }) {
  let release = () => {};
  const held = new Promise<typeof answer>((resolve) => {
    release = () => resolve(answer);
  });
  return { answer: () => held, release };
}

describe("signing in", () => {
  it("stores the session, opens the sockets and lets a page load it", async () => {
    expect(await call("qor:get-auth")).toBeNull();
    expect(await signIn(ada)).toEqual({ success: true, ...sessions.ada });
    expect(stored()).toEqual(sessions.ada);
    expect(await call("qor:get-auth")).toEqual(sessions.ada);
    await connected("ada");
  });

  it.each([
    [{ body: {} }, "Login failed"],
    [{ status: 401, body: { error: "Wrong password" } }, "Wrong password"],
    [{ status: 502, text: "<html>" }, expect.stringContaining("could not be read")],
  ])("answers %j with a failure and stores nothing", async (answer, error) => {
    routes["POST /api/auth/login"] = () => answer;
    expect(await signIn(ada)).toEqual({ success: false, error });
    expect(stored()).toEqual({ token: null, user: null });
  });

  it("over somebody else's session ends that one first, and leaves one's own sockets open", async () => {
    await signIn(ada);
    await connected("ada");
    const [adasSocket] = sockets.keys();
    await signIn(ada);
    expect([...sockets.keys()]).toEqual([adasSocket]);

    const storedWhileWiping: unknown[] = [];
    onWipe = (partition) => storedWhileWiping.push([partition, stored().user]);
    await signIn(ben);
    expect(storedWhileWiping).toContainEqual(["persist:wiki:ada", null]);
    expect(stored()).toEqual(sessions.ben);
    await connected("ben");
  });

  it("over a session that can't be read ends what its user left", async () => {
    await signIn(ada);
    await connected("ada");
    store.getDb().exec("UPDATE auth SET value = 'ENC1:' WHERE key IN ('jwt_token', 'user_data')");
    forgetPages.mockClear();
    const wiped: string[] = [];
    onWipe = (partition) => wiped.push(partition);
    await signIn(ben);
    expect(forgetPages).toHaveBeenCalled();
    expect(wiped).toContain("persist:loomcart");
    expect(stored()).toEqual(sessions.ben);
    await connected("ben");
  });
});

describe("a sign-in whose answer comes late", () => {
  it.each<[string, () => unknown, typeof sessions.ben | { token: null; user: null }]>([
    ["a newer one took its place", () => signIn(ben), sessions.ben],
    [
      "its person got in another time and has signed out",
      async () => {
        await signIn(ben);
        await call("qor:logout");
      },
      { token: null, user: null },
    ],
    ["its page was loaded anew", () => mainWindow.emit("left"), { token: null, user: null }],
  ])("changes nothing once %s", async (_, meanwhile, left) => {
    const { answer, release } = heldBack({ body: sessions.ada });
    const login = workingEngine["POST /api/auth/login"];
    routes["POST /api/auth/login"] = (request) =>
      request.body.email === ada.email ? answer() : (login?.(request) ?? {});
    const late = signIn(ada);
    await expect.poll(() => received.at(-1)?.route).toBe("POST /api/auth/login");
    await meanwhile();
    release();
    expect(await late).toEqual({ success: false, error: "Replaced by a newer sign-in" });
    expect(stored()).toEqual(left);
  });
});

describe("signing in with Slack", () => {
  const address = "https://slack.example/authorize";
  let challenges: unknown[];
  beforeEach(() => {
    challenges = [];
    routes["POST /api/slack-login/begin"] = ({ body }) => {
      challenges.push(body.codeChallenge);
      return { body: { authorizeUrl: address } };
    };
    routes["POST /api/slack-login/exchange"] = ({ body }) => {
      const challenge = createHash("sha256").update(String(body.codeVerifier)).digest("base64url");
      return challenge === challenges.at(-1) ? { body: sessions.ada } : { status: 400, body: { error: "Not yours" } };
    };
  });
  const comeBack = (query: string) => host.handleSlackCallback(`qor://auth-callback?${query}`, getMainWindow);

  it("completes when the browser comes back, even before the hand-off has ended", async () => {
    onOpen = (url) => {
      expect(url).toBe(address);
      return comeBack("code=c1");
    };
    expect(await call("qor:slack-login")).toEqual({ success: true, ...sessions.ada });
    expect(stored()).toEqual(sessions.ada);
  });

  it("answers a sign-in that a newer one replaces, and the callback completes the newer", async () => {
    const opened = new Promise<void>((resolve) => {
      onOpen = () => resolve();
    });
    const first = call("qor:slack-login");
    await opened;
    onOpen = () => comeBack("code=c2");
    const second = call("qor:slack-login");
    expect(await first).toEqual({ success: false, error: "Replaced by a newer Slack sign-in" });
    expect(await second).toMatchObject({ success: true });
  });

  it("opens no browser for a sign-in that a newer one has replaced before the engine answers", async () => {
    const begin = routes["POST /api/slack-login/begin"];
    const { answer, release } = heldBack({ body: { authorizeUrl: address } });
    routes["POST /api/slack-login/begin"] = answer;
    const first = call("qor:slack-login");
    await expect.poll(() => received.at(-1)?.route).toBe("POST /api/slack-login/begin");
    if (begin) routes["POST /api/slack-login/begin"] = begin;
    const opens = vi.fn(() => comeBack("code=c5"));
    onOpen = opens;
    expect(await call("qor:slack-login")).toMatchObject({ success: true });
    release();
    expect(await first).toEqual({ success: false, error: "Replaced by a newer sign-in" });
    expect(opens).toHaveBeenCalledTimes(1);
  });

  it.each(["before the browser is back", "while the code is exchanged"])(
    "takes nobody's place who has signed in with a password %s",
    async (when) => {
      const isBack = when.startsWith("while");
      const { answer, release } = heldBack({ body: sessions.ada });
      routes["POST /api/slack-login/exchange"] = answer;
      const opened = new Promise<void>((resolve) => {
        onOpen = () => resolve();
      });
      const slack = call("qor:slack-login");
      await opened;
      const early = isBack && comeBack("code=c4");
      await signIn(ben);
      release();
      await (early || comeBack("code=c4"));
      expect(await slack).toEqual({ success: false, error: "Somebody else has signed in meanwhile" });
      expect(stored()).toEqual(sessions.ben);
    },
  );

  it.each([
    ["error=Not+in+this+workspace&code=c", "Not in this workspace"],
    ["state=x", "No code in Slack callback"],
  ])("fails on a callback with %s and exchanges nothing", async (query, error) => {
    onOpen = () => comeBack(query);
    expect(await call("qor:slack-login")).toEqual({ success: false, error });
    expect(received.map(({ route }) => route)).not.toContain("POST /api/slack-login/exchange");
  });

  it("gives up on an engine that accepts the exchange and never answers", async () => {
    const timeout = AbortSignal.timeout.bind(AbortSignal);
    const limits = vi.spyOn(AbortSignal, "timeout").mockImplementation((ms) => timeout(ms / 300));
    const { answer, release } = heldBack({ body: sessions.ada });
    routes["POST /api/slack-login/exchange"] = answer;
    onOpen = () => comeBack("code=c3");
    expect(await call("qor:slack-login")).toMatchObject({ success: false });
    expect(limits).toHaveBeenLastCalledWith(30_000);
    limits.mockRestore();
    release();
  });

  it.each([
    "file:///etc/passwd",
    "javascript:alert(1)",
    "vscode://open",
    "https://user:secret@slack.example/",
    "not an address",
  ])("hands %s to nobody", async (authorizeUrl) => {
    routes["POST /api/slack-login/begin"] = () => ({ body: { authorizeUrl } });
    const opens = vi.fn();
    onOpen = opens;
    expect(await call("qor:slack-login")).toEqual({ success: false, error: "Slack login is unavailable" });
    expect(opens).not.toHaveBeenCalled();
  });
});

describe("renewing the token", () => {
  async function openTrayPopover() {
    const { createPopover, destroyPopover } = await import("../windows/tray-popover");
    createPopover(desk.tray);
    onTestFinished(destroyPopover);
    return desk.windows.at(-1);
  }

  const renewed = token("ada", 7200);

  it("hands the new one to the store, the page and the pool, and closes no socket", async () => {
    await signIn(ada);
    await connected("ada");
    const [socket] = sockets.keys();
    routes["POST /api/auth/refresh"] = ({ body }) => ({
      body: body.token === sessions.ada.token ? { token: renewed } : {},
    });
    expect(await call("qor:refresh-token")).toEqual({ ok: true, invalid: false });
    expect(stored()).toEqual({ token: renewed, user: ada });
    expect(pushed("qor:token-refreshed")).toEqual([["qor:token-refreshed", { token: renewed }]]);
    expect([...sockets.keys()]).toEqual([socket]);
  });

  it.each([
    [{ status: 401 }, true],
    [{ status: 403 }, true],
    [{ status: 503 }, false],
    [{ body: {} }, false],
    [{ text: "<html>" }, false],
  ])("answered %j keeps the session, and is over for good: %s", async (answer, invalid) => {
    await signIn(ada);
    routes["POST /api/auth/refresh"] = () => answer;
    const trayPopover = await openTrayPopover();
    expect(await call("qor:refresh-token")).toEqual({ ok: false, invalid });
    expect(trayPopover?.reloads).toBe(invalid ? 1 : 0);
    expect(stored()).toEqual(sessions.ada);
    expect(pushed("qor:token-refreshed")).toEqual([]);
  });

  it.each([
    ["answered", { body: { token: renewed, user: ada } }],
    ["refused", { status: 401 }],
  ])("that is %s after a sign-out signs nobody in again", async (_how, late) => {
    await signIn(ada);
    const { answer, release } = heldBack(late);
    routes["POST /api/auth/refresh"] = answer;
    const renewal = call("qor:refresh-token");
    await expect.poll(() => received.at(-1)?.route).toBe("POST /api/auth/refresh");
    await call("qor:logout");
    release();
    expect(await renewal).toEqual({ ok: false, invalid: false });
    expect(stored()).toEqual({ token: null, user: null });
    expect(pushed("qor:token-refreshed")).toEqual([]);
    expect(await call("qor:get-connection-states")).toEqual({});
  });

  it("that is answered after somebody else has signed in leaves that session alone", async () => {
    await signIn(ada);
    const { answer, release } = heldBack({ body: { token: renewed, user: ada } });
    routes["POST /api/auth/refresh"] = answer;
    const renewal = call("qor:refresh-token");
    await expect.poll(() => received.at(-1)?.route).toBe("POST /api/auth/refresh");
    await signIn(ben);
    release();
    await renewal;
    expect(stored()).toEqual(sessions.ben);
    await connected("ben");
  });
});

describe("the renewal schedule", () => {
  const renewals = () => received.filter(({ route }) => route === "POST /api/auth/refresh").length;
  /** Lets time pass, with the renewals under way finished before each next step. */
  async function pass(seconds: number, steps: number): Promise<void> {
    for (let step = 0; step < steps; step++) {
      await new TestClock().pass(0);
      vi.advanceTimersByTime((seconds / steps) * 1000);
    }
  }
  beforeEach(() => {
    routes["GET /api/channels"] = () => ({ body: { channels: [] } });
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  it("pauses between renewals when every new token is due already, as on a clock that runs ahead", async () => {
    const late = () => ({ body: { token: token("ada", -3600), user: ada } });
    Object.assign(routes, { "POST /api/auth/login": late, "POST /api/auth/refresh": late });
    await signIn(ada);
    await pass(600, 60);
    expect(renewals()).toBeGreaterThan(4);
    expect(renewals()).toBeLessThanOrEqual(7);
  });

  it("waits for a token that lives longer than a timer can", async () => {
    const longLived = token("ada", 30 * 86_400);
    routes["POST /api/auth/login"] = () => ({ body: { token: longLived, user: ada } });
    await signIn(ada);
    await pass(86_400, 24);
    expect(received.map(({ body }) => body.token)).not.toContain(longLived);
  });

  it("ends with the session", async () => {
    routes["POST /api/auth/refresh"] = () => ({ status: 503 });
    await signIn(ada);
    await pass(51 * 60, 51);
    await expect.poll(renewals).toBe(1);
    await call("qor:logout");
    vi.advanceTimersByTime(3_600_000);
    expect(vi.getTimerCount()).toBe(0);
    expect(renewals()).toBe(1);
  });
});

describe("signing out", () => {
  it("ends what acts for the user, an administrator's session too, and wipes their tools", async () => {
    await signIn(ada);
    await connected("ada");
    store.setAuth("admin_token", "hers");
    const wiped: string[] = [];
    onWipe = (partition) => {
      wiped.push(partition);
      if (partition === "persist:loomcart") throw new Error("in use");
    };
    const answer = await call("qor:logout");
    expect(answer).toMatchObject({ ok: true });
    expect(answer).toHaveProperty("wiped.4", { partition: "persist:loomcart", ok: false });
    expect(wiped).toContain("persist:n8n:ada");
    expect([stored().token, store.getAuth("admin_token")]).toEqual([null, null]);
    await connected();
  });

  it.each([
    ["on a full disk, which keeps the session's rows", true],
    ["when the end of the program cut it off", false],
  ])("lasts over the next start %s", async (_, isFull) => {
    const { getToken, setToken } = await import("../session/admin-token");
    const { finishSignOuts } = await import("../session/session-lifecycle");
    await signIn(ada);
    await setToken("typed-by-ada");
    if (isFull) {
      store.getDb().pragma("max_page_count = 1");
      store.keepText("ada", "channel-draft:lab", "A long thought. ".repeat(5000));
      expect(await call("qor:logout")).not.toHaveProperty("willReturn");
      expect([stored(), await getToken()]).toEqual([{ token: null, user: null }, null]);
    } else {
      onWipe = () => new Promise(() => {});
      void call("qor:logout");
      await expect.poll(getToken).toBeNull();
    }
    store.getDb().close();
    store.initDb();
    expect(stored().user).toEqual(isFull ? ada : null);

    const wiped: string[] = [];
    onWipe = (partition) => wiped.push(partition);
    await finishSignOuts();
    expect(stored()).toEqual({ token: null, user: null });
    expect(wiped).toContain("persist:n8n:ada");
    await finishSignOuts();
    expect(wiped).toHaveLength(6);
  });

  it.each([
    ["leaves a page alone that begins anew by itself", () => mainWindow.emit("left"), 0],
    ["loads a page anew that stays", () => {}, 1],
  ])("%s", async (_what, act, times) => {
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    const before = mainWindow.reloads;
    await call("qor:logout");
    act();
    vi.advanceTimersByTime(60_000);
    vi.useRealTimers();
    expect(mainWindow.reloads - before).toBe(times);
  });

  it("leaves no approvals stream behind that was only being opened", async () => {
    const { setToken, clearToken } = await import("../session/admin-token");
    await setToken("token-of-the-machine");
    const opening = call("qor:open-approvals-stream");
    await call("qor:logout");
    expect(await opening).toEqual({ ok: false, error: "No admin token" });
    expect(received).toEqual([]);
    await clearToken();
  });
});

describe("channels", () => {
  it("keep a message without a socket for its writer, who can take it back", async () => {
    await signIn(ada);
    expect(await call("qor:send-message", "elsewhere", "hello", null, false, "key-1")).toEqual({
      ok: false,
      queued: true,
    });
    expect(await call("qor:send-message", "elsewhere", "hello", "m1", true, "k")).toEqual({ ok: false, queued: true });
    expect(await call("qor:get-unsent-messages", "elsewhere")).toMatchObject([
      {},
      { clientRequestId: "k", parentId: "m1", alsoSendToChannel: true, refused: false, pictures: [] },
    ]);
    await call("qor:discard-message", "elsewhere", "k");
    expect(await call("qor:get-unsent-messages", "elsewhere")).toHaveLength(1);
    await call("qor:logout");
    await signIn(ben);
    expect(store.getOfflineQueue()).toEqual([]);
    await call("qor:logout");
    await signIn(ada);
    expect(store.getOfflineQueue("elsewhere").map((row) => row.id)).toEqual(["key-1"]);
    store.clearOfflineQueue();
  });

  it("take a message's pictures from its draft, and from nobody else's", async () => {
    const name = "channel-draft-picture:elsewhere:0";
    const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, width: 1, height: 1 };
    const send = (key: string) =>
      call("qor:send-message", "elsewhere", "Look", null, false, key, [{ ...picture, content: name }]);
    await signIn(ada);
    await call("qor:keep-text", "ada", name, JSON.stringify({ name: "a.png", preview: "data:,eA==" }));
    await call("qor:logout");
    await signIn(ben);
    expect(await send("of-ben")).toEqual({ ok: false, queued: false });
    await call("qor:logout");
    await signIn(ada);
    expect(await send("of-ada")).toEqual({ ok: false, queued: true });
    expect(await call("qor:get-unsent-messages", "elsewhere")).toMatchObject([
      { clientRequestId: "of-ada", pictures: [{ ...picture, content: "data:,eA==" }] },
    ]);
    expect(store.getDraftPicture(name)).toBeNull();
    store.clearOfflineQueue();
  });

  it("end a picture of the draft that was handed over in the same moment as its message", async () => {
    const name = "channel-draft-picture:elsewhere:0";
    const picture = {
      fileName: "a.png",
      fileType: "image/png",
      fileSize: 1,
      width: 1,
      height: 1,
      content: "data:,eA==",
    };
    await signIn(ada);
    await Promise.all([
      call("qor:keep-text", "ada", name, JSON.stringify({ name: "a.png", preview: picture.content })),
      call("qor:send-message", "elsewhere", "Look", null, false, "at-once", [picture]),
    ]);
    expect(store.getDraftPicture(name)).toBeNull();
    store.clearOfflineQueue();
  });

  it.each([
    [null, { ok: false }],
    [{ text: "hi" }, { ok: false }],
    [
      { type: "message", content: "hi" },
      { ok: false, error: "Event type not allowed" },
    ],
    [{ type: "typing" }, { ok: true, sent: false }],
  ])("answer the command %j of a page with %j", async (event, answer) => {
    expect(await call("qor:send-ws-event", "elsewhere", event)).toEqual(answer);
  });

  it("tell the main window where to go, and remember what is shown", async () => {
    await callFrom(popover, "qor:navigate-to-channel", "general");
    expect(mainWindow.pushes).toEqual([["qor:navigate-channel", "general"]]);
    expect(mainWindow.isFocused()).toBe(true);
    expect(host.getActiveChannel()).toBe("general");
    await call("qor:set-active-channel", null);
    expect(host.getActiveChannel()).toBeNull();
  });
});

describe("requests that need a credential of the host", () => {
  it.each([
    "qor:admin-login",
    "qor:admin-fetch",
    "qor:clear-admin-token",
    "qor:admin-token-status",
    "qor:agent-launch-here",
    "qor:agent-host-sessions",
    "qor:agent-launch-status",
    "qor:agent-launch-stop",
    "qor:agent-host-readiness",
    "qor:app-secret-set",
    "qor:app-secret-clear",
    "qor:app-secret-has",
    "qor:app-secret-clear-app",
    "qor:app-materialize",
    "qor:open-approvals-stream",
  ])("%s answers nobody but the main window", async (channel) => {
    await expect(callFrom(popover, channel)).rejects.toThrow("Admin IPC is restricted to the main renderer");
    expect(received).toEqual([]);
  });

  it.each(["qor:clear-admin-token", "qor:logout"])("%s also ends an administrator's sign-in under way", async (end) => {
    await signIn(ada);
    const { answer, release } = heldBack({ body: { token: token("admin") } });
    routes["POST /api/admin/login"] = answer;
    const late = call("qor:admin-login", "secret");
    await expect.poll(() => received.at(-1)?.route).toBe("POST /api/admin/login");
    await call(end);
    release();
    expect(await late).toMatchObject({ success: false });
    expect(await call("qor:admin-token-status")).toMatchObject({ present: false });
  });

  it.each<[string, unknown[]]>([
    ["code:session-start", ["p", "r", "Read it"]],
    ["code:session-prompt", ["s", "Read it"]],
    ["code:session-answer", ["s", "r", "allow"]],
    ["qor:agent-launch-here", ["a", "--host"]],
  ])("%s is the user's to say, not the page's alone", async (channel, args) => {
    const said = () => call(channel, ...args);
    const withPress = await said();
    mainWindow.isPressed = false;
    const without = await said();
    mainWindow.isPressed = true;
    expect(without).toMatchObject({ ok: false });
    expect(without).not.toEqual(withPress);
  });

  it("hand the task board's token to the shell and never to the page", async () => {
    await call("qor:app-secret-set", "qor.crewline", "https://board.example/api", "t0ken-of-the-board");
    expect(bearers.at(-1)).toEqual({ baseUrl: "https://board.example/api", token: "t0ken-of-the-board" });
    expect(await call("qor:app-secret-has", "qor.crewline", "https://board.example/api")).toBe(true);
    await call("qor:app-secret-clear-app", "qor.crewline");
    expect(bearers.at(-1)).toBeNull();
  });

  describe("setting up an app's agents", () => {
    const list = "GET /api/admin/registry?source=app%3Atools%2Fone";
    const entry = (id: string) => `POST /api/admin/registry/${id}/materialize`;
    const materialize = () => call("qor:app-materialize", "tools/one");
    beforeEach(async () => {
      await signIn(ada);
      await call("qor:app-secret-set", "tools/one", "server", "app-token");
      routes[list] = () => ({ body: { entries: [{ id: "e1" }, {}, { id: "e2" }, { id: "e3" }] } });
    });

    it("falls back to an administrator's own session and sends the app's tokens along", async () => {
      const { setToken, clearToken } = await import("../session/admin-token");
      await setToken("stale-admin-token");
      routes[list] = ({ bearer }) =>
        bearer === "stale-admin-token" ? { status: 401 } : { body: { entries: [{ id: "e1" }] } };
      routes[entry("e1")] = ({ bearer, body }) => {
        expect([bearer, body]).toEqual([sessions.ada.token, { mcpSecrets: { server: "app-token" } }]);
        return {};
      };
      expect(await materialize()).toEqual({ ok: true });
      await clearToken();
    });

    it("stops at the first entry that fails", async () => {
      routes[entry("e1")] = () => ({});
      routes[entry("e2")] = () => ({ status: 500 });
      expect(await materialize()).toEqual({ ok: false, error: "Materialize failed (HTTP 500)" });
      expect(received.map(({ route }) => route)).not.toContain(entry("e3"));
    });

    it.each([
      [{ status: 403 }, "Admin access required to materialize this app (HTTP 403)"],
      [{ status: 500 }, "Could not list app agents (HTTP 500)"],
      [{ body: { entries: [{ id: "" }] } }, "No registered agents for this app to materialize"],
    ])("says what the list's answer %j means", async (answer, error) => {
      routes[list] = () => answer;
      expect(await materialize()).toEqual({ ok: false, error });
    });
  });
});

describe("a page that sends something else than it should", () => {
  const unreadable = { ok: false, error: "invalid arguments" };
  it.each([
    ["qor:login", [{ $ne: "" }, ["secret"]], { success: false, error: "Login failed" }],
    ["qor:set-channel-muted", [{ slug: "general" }, true], unreadable],
    ["qor:set-dnd-schedule", [null], unreadable],
    ["qor:set-agent-demoted", ["", true], { ok: false }],
    ["qor:send-message", ["general", { html: "<b>" }], { ok: false, queued: false }],
    ["qor:leave-channel", [""], { ok: true }],
    ["qor:app-secret-set", ["app", 7, "token"], { ok: false, error: "invalid app/server id" }],
    ["qor:app-materialize", [["a"]], { ok: false, error: "invalid materialize request" }],
    ["qor:open-trace-stream", [7], { ok: false, error: "invalid traceId" }],
    ["qor:notify-run", [], { ok: false, error: "invalid payload" }],
  ])("is refused by %s for %j, and nothing is stored or asked", async (channel, args, answer) => {
    const settings = () => [store.getNotifPrefs(), store.getDndSchedule(), store.getDemotedAgents()];
    const before = settings();
    expect(await call(channel, ...args)).toEqual(answer);
    expect([settings(), received]).toEqual([before, []]);
  });

  it("learns of a request to the admin API that cannot be read as of any other that is refused", async () => {
    await expect(call("qor:admin-fetch", { path: 7 })).rejects.toThrow("admin proxy: ");
  });
});

it("leave no channel of the bridge without an answer but those of the updater and the shell", async () => {
  const tools = [
    (await import("../views/tool-views")).setupToolViews,
    (await import("../views/computer-viewer")).registerComputerViewer,
    (await import("../views/mailbox-rest")).registerMailboxRest,
    (await import("../views/hestomar-autoconnect")).setupHestomarAutoConnect,
  ];
  for (const register of tools) register(requests, getMainWindow);
  const handled = requests.channels();
  expect(EXPECTED_INVOKE_CHANNELS.filter((channel) => !handled.includes(channel)).sort()).toEqual([
    "app-version",
    "qor:boot-mark",
    "qor:open-external",
    "qor:open-external-link",
    "qor:set-theme-mode",
    "qor:write-clipboard",
    "updater-check",
    "updater-download",
    "updater-install",
    "updater-state",
  ]);
});
