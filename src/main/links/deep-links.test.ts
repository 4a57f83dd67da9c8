import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ShellApp, ShellPage, ShellWindow } from "../../shell";
import { drainPendingDeepLink, setupDeepLinks } from "./deep-links";

/** Links as the operating system delivers them, up to what the main window's page is told. */
let pushes: unknown[][];
/**
 * Window calls in the order they happen, since the tests expect restore before show before focus.
 */
let steps: string[];
/**
 * Read anew on each isDestroyed call, so a test can take the window away after the start and give
 * it back later.
 */
let isWindowGone: boolean;
/**
 * Null makes the setup look for a link in process.argv instead.
 */
let earlyUrl: string | null;
/**
 * Keyed by event name, so another `start` replaces the listeners of the one before. The `never`
 * parameter lets listeners for a string and for a string array share one map.
 */
const listeners = new Map<string, (value: never) => void>();
const registerScheme = vi.fn(() => true);

/**
 * Without a prototype a member that is not listed is undefined, so calling it throws. The compiler
 * does not check that the parts fit `Whole`.
 */
function standIn<Whole>(parts: object): Whole {
  return Object.assign(Object.create(null), parts);
}
const page = standIn<ShellPage>({ isDestroyed: () => false, send: (...push: unknown[]) => pushes.push(push) });
const step = (name: string) => () => void steps.push(name);
const mainWindow = standIn<ShellWindow>({
  page,
  isDestroyed: () => isWindowGone,
  // A constant true makes every bringForward call include `restore`.
  isMinimized: () => true,
  restore: step("restore"),
  show: step("show"),
  focus: step("focus"),
});
const app = standIn<ShellApp>({
  isPackaged: false,
  setAsProtocolClient: registerScheme,
  takeEarlyOpenUrl: () => earlyUrl,
  on: (event: string, listener: (value: never) => void) => listeners.set(event, listener),
});

/**
 * Leaving the options out passes undefined, so the default applies and the scheme is registered.
 */
const start = (options?: { registerProtocol: boolean }) => setupDeepLinks(app, () => mainWindow, options);
/**
 * Reflect.apply gets round the `never` parameter, which no ordinary argument would fit. A missing
 * listener fails the test at once.
 */
const deliver = (event: "open-url" | "second-instance", value: unknown) =>
  Reflect.apply(listeners.get(event) ?? expect.fail(), null, [value]);
const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
const argv = process.argv;

beforeEach(() => {
  pushes = [];
  steps = [];
  isWindowGone = false;
  earlyUrl = null;
  warnings.mockClear();
  registerScheme.mockClear();
});
// A link left waiting would otherwise survive into the next test, where `??=` keeps it ahead of
// that test's own. Draining empties it only while the window is there, because navigate stores the
// link again without one. What it pushes lands in an array that beforeEach replaces.
afterEach(() => {
  process.argv = argv;
  drainPendingDeepLink();
});

const UUID = "0f8fad5b-d9cb-469f-a165-70867728950e";

// A bad message id only narrows the result: `m%201` is not decoded, the percent sign fails the id
// pattern, and the conversation opens without a message. Channel segments are read in pairs, so
// `other/thread/r1` gives the unknown name `other` with the id `thread`, and `r1` is left without
// an id.
test.each<[string, unknown[]]>([
  ["qor://run/t_1/?x#y", ["qor:navigate-runs", "t_1"]],
  ["qor://approval/a", ["qor:navigate-work-object", { type: "approval", id: "a" }]],
  ["qor://deliverable/abcd", ["qor:navigate-work-object", { type: "deliverable", id: "abcd" }]],
  [`qor://mission/${UUID.toUpperCase()}`, ["qor:navigate-mission", UUID]],
  ["qor://agent-drafts/p1", ["qor:navigate-agent-draft", "p1"]],
  [
    "qor://agent/Max/conversation/c1/message/m1/more",
    ["qor:navigate-agent-conversation", { slug: "Max", conversationId: "c1", messageId: "m1" }],
  ],
  [
    "qor://agent/max/conversation/c1/message/m%201",
    ["qor:navigate-agent-conversation", { slug: "max", conversationId: "c1", messageId: null }],
  ],
  ["qor://channel/general/", ["qor:navigate-channel", "general", null]],
  [
    "qor://channel/x/thread/r1/message/m2?a=1#b",
    ["qor:navigate-channel", "x", { threadRootId: "r1", messageId: "m2" }],
  ],
  ["qor://channel/x/thread/r1/message/..", ["qor:navigate-channel", "x", { threadRootId: "r1" }]],
  ["qor://channel/x/other/thread/r1", ["qor:navigate-channel", "x", null]],
  [
    "qor://connect-app?app=hestomar&url=https%3A%2F%2Fhestomar.example%2Fmcp&token=t0ps3cret",
    ["qor:connect-app", { appId: "hestomar", url: "https://hestomar.example/mcp" }],
  ],
])("%s brings the window forward and tells the page", (url, push) => {
  start();
  deliver("open-url", url);
  expect(pushes).toEqual([push]);
  expect(steps).toEqual(["restore", "show", "focus"]);
});

test.each<[string, string]>([
  [`qor://run/${"a".repeat(81)}`, "Blocked run deep link with invalid id"],
  ["qor://run/a/b", "Blocked run deep link with invalid id"],
  ["qor://run/a%2Fb", "Blocked run deep link with invalid id"],
  ["qor://deliverable/abc", "Blocked work-object deep link with invalid id"],
  [`qor://mission/${UUID.replaceAll("-", "")}`, "Blocked mission deep link with invalid id"],
  ["qor://agent-drafts/", "Blocked agent-drafts deep link with invalid id"],
  ["qor://agent/a.b/conversation/c1", "Blocked agent deep link with invalid slug: a.b"],
  [`qor://agent/a/conversation/${"c".repeat(65)}`, "Blocked agent deep link with invalid conversation id"],
  ["qor://channel/UPPER", "Blocked deep link with invalid channel slug"],
  ["QOR://channel/general", "Blocked deep link with invalid channel slug"],
  ["qor://channel//message/x", "Blocked deep link with invalid channel slug"],
  ["qor://channel/1/2/3/4/5/6", "Blocked deep link with invalid channel slug"],
  ["qor://connect-app?app=A%1B%5B2J%0Ab&url=https://x", "Blocked connect-app deep link with invalid app id: A[2Jb"],
  ["qor://connect-app?app=a&url=http://x&token=t0ps3cret", "Blocked connect-app deep link: url must be https"],
  ["qor://connections?ticket=t0ps3cret", "Blocked malformed connections deep link"],
  ["qor://elsewhere/x", ""],
  ["qor://connections#x", ""],
])("%s is refused with no more than a fixed warning", (url, warning) => {
  start();
  deliver("open-url", url);
  expect([pushes, steps]).toEqual([[], []]);
  // A refused value is logged as a second argument, so the words are joined before they are
  // compared.
  expect(warnings.mock.calls.map((words) => words.join(" "))).toEqual(warning ? [`[qor-desktop] ${warning}`] : []);
});

test("a link that starts the program waits until the page listens, and is told once", () => {
  process.argv = ["node", "main.js", "--flag", "qor://channel/general"];
  start();
  expect(pushes).toEqual([]);
  // The first drain clears the waiting link before handling it, so the second finds nothing.
  expect([drainPendingDeepLink(), drainPendingDeepLink()]).toEqual([true, false]);
  expect(pushes).toEqual([["qor:navigate-channel", "general", null]]);

  // The drains above left nothing waiting; otherwise `??=` would keep the old link and never ask
  // for this one.
  earlyUrl = "qor://run/before-anybody-listened";
  process.argv = ["node", "main.js"];
  start();
  drainPendingDeepLink();
  expect(pushes.at(-1)).toEqual(["qor:navigate-runs", "before-anybody-listened"]);
});

test("a link that comes while the page still loads is where the user ends, whatever started the program", () => {
  process.argv = ["node", "main.js", "qor://channel/general"];
  start();
  deliver("second-instance", ["app", "qor://run/newer"]);
  // Pushing the newer link also cleared the waiting `general` one. Were it still there, this drain
  // would lead the user away again.
  expect(drainPendingDeepLink()).toBe(false);
  expect(pushes).toEqual([["qor:navigate-runs", "newer"]]);
});

test("without a window the latest link waits; an app's connect link does not", () => {
  start();
  isWindowGone = true;
  // `second` overwrites `first`, since one link at most is kept. The connect link is dropped and
  // leaves `second` in place.
  for (const url of ["qor://run/first", "qor://run/second", "qor://connect-app?app=a&url=https://x"]) {
    deliver("open-url", url);
  }
  // With the window still gone, this drain takes the link out and navigate puts it back, so
  // nothing is lost by asking too early.
  drainPendingDeepLink();
  isWindowGone = false;
  expect(drainPendingDeepLink()).toBe(true);
  expect(pushes).toEqual([["qor:navigate-runs", "second"]]);
});

test("a second start hands its link over and brings the window forward, with or without one", () => {
  start({ registerProtocol: false });
  // No link in the command line: the window comes forward all the same, and nothing is pushed.
  deliver("second-instance", ["app", "--flag"]);
  expect([pushes, steps]).toEqual([[], ["restore", "show", "focus"]]);
  // The first link in the command line is the one taken; `b` is ignored.
  deliver("second-instance", ["app", "qor://run/a", "qor://run/b"]);
  expect(pushes).toEqual([["qor:navigate-runs", "a"]]);
  expect(registerScheme).not.toHaveBeenCalled();
});

test("an unpackaged program registers the runtime with its script", () => {
  process.argv = ["node", "/somewhere/main.js"];
  start();
  // The script has to go along, because execPath alone names the runtime and not the program. The
  // path is already absolute, so `resolve` leaves it as it is on POSIX systems.
  expect(registerScheme).toHaveBeenCalledWith("qor", process.execPath, ["/somewhere/main.js"]);
});
