/*
 * Checks from both ends that calls through qor reach the host's handlers, and that answers and
 * pushes return whole and in order. One shell and one window serve all tests: the host's side
 * registers handlers and sends pushes, while inPage evaluates expressions in the page. Listeners
 * that a test adds stay for later ones, except across the reload in the test of long messages.
 * Effects that arrive in their own time are polled with eventually.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { BRIDGE_SUBSCRIPTIONS } from "../shared/bridge-channels";
import { BRIDGE_REQUESTS } from "../shared/bridge-requests";
import { eventually, inPage, startTestShell, type TestShell } from "./test-shell";
import type { ShellWindow } from "./types";

let desk: TestShell;
let window: ShellWindow;

beforeAll(async () => {
  desk = startTestShell({ QOR_ENGINE_URL: "http://127.0.0.1:7000" });
  const { requests } = desk.shell;
  requests.handle("qor:admin-fetch", (_event, request: unknown) => ({ request, body: Buffer.from([0, 1, 255]) }));
  requests.handle("qor:send-message", (_event, ...args: unknown[]) => args.map((arg) => `${typeof arg} ${arg}`));
  requests.handle("qor:app-secret-has", () => {
    throw new Error("Admin IPC is restricted to the main renderer");
  });
  requests.handle("qor:open-external", () => {});
  requests.handle("qor:get-channels", ({ page, window }) => [page === window?.page, window?.kind]);
  // The frame reports typeof qor joined with its globals that match the pattern. With none, the
  // empty list adds nothing and the text is exactly "undefined".
  window = await desk.open(
    desk.page(
      "bridge.html",
      `<iframe sandbox="allow-scripts" srcdoc="<script>parent.postMessage(typeof qor + Object.keys(globalThis).filter((n) => /^[qr][0-9a-f]{16}$/.test(n)), '*')</script>"></iframe>
      <script>atStart = [typeof qor, qorEngineUrl]; addEventListener("message", ({ data }) => { inFrame = data; })</script>`,
    ),
  );
});
afterAll(() => desk.end());

test("is there before the page's own scripts, frozen, and in no frame", async () => {
  expect(await inPage(window, "atStart")).toEqual(["object", "http://127.0.0.1:7000"]);
  const members = Object.keys({ ...BRIDGE_REQUESTS, ...BRIDGE_SUBSCRIPTIONS });
  // The delete gives false because defineProperty, without configurable, makes a property that
  // cannot be removed.
  expect(await inPage(window, "[Object.keys(qor).sort(), Object.isFrozen(qor), delete globalThis.qor]")).toEqual([
    members.sort(),
    true,
    false,
  ]);
  await eventually(async () => expect(await inPage(window, "globalThis.inFrame")).toBe("undefined"));
});

// String.raw leaves the escapes for the page to read. The first text then begins with the codec's
// sign and travels with a further sign and "t" in front, which unpack cuts off; unmarked, it would
// decode to undefined. The second begins with a backslash, so it passes unchanged.
test.each([
  [
    "bytes both ways",
    "adminFetch({ body: new Uint8Array([7, 8]) }).then((a) => [...a.request.body, ...a.body])",
    [7, 8, 0, 1, 255],
  ],
  [
    "a missing argument apart from null",
    "sendMessage('a', undefined, null)",
    ["string a", "undefined undefined", "object null"],
  ],
  [
    "texts that look like its own signs",
    String.raw`sendMessage('\u0001u', '\\u0001b')`,
    ["string \u0001u", "string \\u0001b"],
  ],
  ["no value as no value", "openExternal('x').then((a) => String(a))", "undefined"],
  ["the page and its window to the handler", "getChannels()", [true, "main"]],
  ["a handler's error", "appSecretHas().catch((e) => e.message)", "Admin IPC is restricted to the main renderer"],
  [
    "an error for a channel that nobody handles",
    "getNotifPrefs().catch((e) => e.message)",
    "No handler is registered for qor:get-notif-prefs",
  ],
])("carries %s", async (_name, call, answer) => {
  expect(await inPage(window, `qor.${call}`)).toEqual(answer);
});

test("takes long messages whole and in their turn, also from a page that is just left", async () => {
  const heard: unknown[] = [];
  desk.shell.requests.handle("qor:keep-text", (_event, text) => void heard.push(`${text}`.length));
  // At 256 * 1024 characters a piece, the first message takes 12 pieces with timers between them,
  // and the short one must queue behind it.
  const two = `qor.keepText("+".repeat(3_000_000)); qor.keepText("+")`;
  await inPage(window, `${two}; 1`);
  await eventually(() => expect(heard).toEqual([3_000_000, 1]));
  // A page that is left cannot count on its timers, so on pagehide the bridge sends all waiting
  // pieces at once. Its listener precedes the page's, so the second pair is out before the third
  // is queued.
  await inPage(window, `addEventListener("pagehide", () => { ${two} }); ${two}; location.reload(); 1`);
  await eventually(() => expect(heard).toEqual([3_000_000, 1, 3_000_000, 1, 3_000_000, 1]));
});

test("delivers pushes in order, to each listener until that one is removed", async () => {
  // The third listener throws on each push. Uncaught, that would end the loop over the parcel and
  // lose its later pushes.
  await inPage(
    window,
    `got = [[], []]; ends = got.map((list) => qor.onChannelEvent(({ n }) => list.push(n))); qor.onChannelEvent(() => { throw new Error("a fault of one listener") })`,
  );
  for (let n = 0; n < 5000; n++) {
    window.page.send("qor:channel-event", { n });
    if (n % 1000 === 0) await new Promise(setImmediate);
  }
  const inOrder = Array.from({ length: 5000 }, (_, n) => n);
  await eventually(async () => expect(await inPage(window, "got")).toEqual([inOrder, inOrder]));
  await inPage(window, "ends[0]()");
  window.page.send("qor:channel-event", { n: -1 });
  // The 5001 proves that the last push has arrived, so the 5000 is no mere delay.
  await eventually(async () => expect(await inPage(window, "got.map((list) => list.length)")).toEqual([5000, 5001]));
});

test("gives an answer before the push that follows it, however fast", async () => {
  // The push follows right behind the answer. In one parcel it would overtake it, since listeners
  // run inside the loop but then() only in a later microtask.
  desk.shell.requests.handle("updater-state", () => {
    setImmediate(() => window.page.send("updater-state", "newer"));
    return "older";
  });
  await inPage(
    window,
    "states = []; add = (s) => states.push(s); qor.onUpdaterState(add); qor.updaterState().then(add)",
  );
  await eventually(async () => expect(await inPage(window, "states.length")).toBe(2));
  expect(await inPage(window, "states")).toEqual(["older", "newer"]);
});

test("delivers one push to every window, texts of all kinds unharmed", async () => {
  const second = await desk.open(desk.page("second.html", ""), { kind: "widget" });
  const text = `it's "so" \\ \\' \u2028 \ud800 \0 \n</script> 🌲`;
  // The long text has 34 * 30,000 = 1,020,000 characters before escaping, more than one PIECE of
  // the outbox. The Date arrives as its ISO text, while undefined in a list survives through the
  // codec's sign.
  const payload = { text, bytes: Buffer.from([0, 255]), list: [undefined, new Date(0)], long: text.repeat(30_000) };
  const windows = [window, second];
  for (const each of windows) await inPage(each, "qor.onChannelEvent((event) => { last = event; })");
  desk.shell.everyPage.send("qor:channel-event", payload);
  for (const each of windows) {
    await eventually(async () => expect(await inPage(each, "last.text")).toBe(text));
    expect(
      await inPage(
        each,
        "[...last.bytes, last.list[0] === undefined, last.list[1], last.long === last.text.repeat(30_000)]",
      ),
    ).toEqual([0, 255, true, "1970-01-01T00:00:00.000Z", true]);
  }
  second.destroy();
});

test("shapes what some members pass on", async () => {
  await inPage(
    window,
    `heard = []; for (const member of ["onNavigateChannel", "onNavigateApprovals", "onNavigateRuns"]) qor[member]((...args) => heard.push(args))`,
  );
  // The channel's missing second value becomes null, the approvals' missing record becomes {}, and
  // the runs' second value is dropped.
  window.page.send("qor:navigate-channel", "general");
  window.page.send("qor:navigate-approvals");
  window.page.send("qor:navigate-runs", "r1", "unheard");
  await eventually(async () => expect(await inPage(window, "heard")).toEqual([["general", null], [{}], ["r1"]]));
});

test("hears what the page warns of with its place", async () => {
  const heard = vi.fn();
  const stop = window.on("console", heard);
  const script = "\nconst warn = () => console.warn('low');\nwarn();\n//# sourceURL=deep.js";
  await inPage(
    window,
    `document.head.append(Object.assign(document.createElement("script"), { text: ${JSON.stringify(script)} }))`,
  );
  await eventually(() => expect(heard).toHaveBeenCalledWith({ level: 2, message: "low", line: 2, source: "deep.js" }));
  stop();
});
