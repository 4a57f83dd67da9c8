/*
 * Runs windows against a real browser and checks what becomes of window and page when either is
 * closed, hidden, reloaded, killed or quit. Each test gets its own shell and entry page, acts
 * through the host's window methods, the DevTools session or a script in the page, and then reads
 * the outcome back from these. Browser and page answer in their own time, so changing states are
 * polled with `eventually`, and listeners are attached before the act that they are to hear.
 */
import { mkdirSync, readlinkSync, symlinkSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ANY_POLICY, eventually, inPage, sessionOf, startTestShell, type TestShell } from "../test-shell";
import type { ShellWindow } from "../types";
import { DesktopWindow } from "./desktop-window";
import { WindowFrame } from "./window-frame";

const MAIN = {
  kind: "main",
  title: "Tamberlyn",
  width: 800,
  height: 600,
  backgroundColor: "#ffffff",
  bridge: true,
} as const;

let desk: TestShell;
let entry: string;

/** The browser marks its profile with a link that names its process. */
const browserPid = () =>
  Number(
    readlinkSync(join(desk.folder, "data", "browser", "SingletonLock"))
      .split("-")
      .pop(),
  );

beforeEach(() => {
  desk = startTestShell();
  desk.shell.requests.handle("app-version", () => "1.4.0");
  entry = desk.page("entry.html", "<h1>entry</h1>");
});
// Two tests end the shell themselves, so this may be the second call for the same one.
afterEach(() => desk.end());

/** As the cross in the title bar does; the browser answers only when the window did close. */
const closeAsUser = (window: ShellWindow) =>
  void sessionOf(window)
    .send("Page.close")
    .catch(() => {});

test("a window that its user closes is hidden, and its page goes on", async () => {
  const window = await desk.open(entry);
  const events: string[] = [];
  for (const name of ["ended", "hidden", "closed"] as const) window.on(name, () => events.push(name));
  const allClosed = vi.fn();
  desk.shell.app.on("window-all-closed", allClosed);
  // `heard` is a global of this document; a reload would lose it, so finding both ids at the end
  // shows that the page was never replaced.
  await inPage(window, "heard = []; qor.onNavigateRuns((id) => heard.push(id))");

  for (const id of ["first", "second"]) {
    closeAsUser(window);
    await eventually(() => expect(window.isVisible()).toBe(false));
    // Sent while the window is hidden: the id arrives only if the page's scripts still run.
    window.page.send("qor:navigate-runs", id);
    await eventually(async () => expect(await inPage(window, "heard.at(-1)")).toBe(id));
    window.show();
  }
  expect(await inPage(window, "heard")).toEqual(["first", "second"]);
  expect(events).toEqual(["hidden", "hidden"]);
  expect(allClosed).toHaveBeenCalledTimes(2);
});

test("a window has no focus while the screen is locked, for its page and for its host", async () => {
  const window = await desk.open(entry, MAIN);
  await eventually(() => expect(window.isFocused()).toBe(true));
  await inPage(
    window,
    `told = []; for (const type of ["blur", "focus"]) addEventListener(type, () => told.push(type))`,
  );
  const lock = (isLocked: boolean) => window instanceof DesktopWindow && window.setLocked(isLocked);
  for (const isLocked of [true, false]) {
    lock(isLocked);
    await eventually(() => expect(window.isFocused()).toBe(!isLocked));
    expect(await inPage(window, "document.hasFocus()")).toBe(!isLocked);
  }
  // The listeners were added once the window had focus, so exactly one loss and one return are
  // told.
  expect(await inPage(window, "told.join()")).toBe("blur,focus");
});

test("a window is brought to the front after what it was told before", async () => {
  const session = sessionOf(await desk.open(entry));
  // The spy still passes each command on to the browser.
  const send = vi.spyOn(session, "send");
  const frame = new WindowFrame(session);
  frame.setState("normal");
  // `setState` sends its command only after the browser has named the window. `bringToFront` asks
  // the same question first; without that, its command would overtake the other.
  frame.bringToFront();
  const steps = ["Browser.setWindowBounds", "Page.bringToFront"];
  const taken = () => send.mock.calls.map(([method]) => method).filter((method) => steps.includes(method));
  await eventually(() => expect(taken()).toEqual(steps));
});

test("the way back ends at the first page, not at the empty one that the window opened on", async () => {
  const window = await desk.open(entry);
  // A new hash adds a history entry without loading another document, so exactly two entries are
  // expected.
  await inPage(window, `location.hash = "next"`);
  const { entries } = await sessionOf(window).send("Page.getNavigationHistory");
  expect(entries.map(({ url }) => url)).toEqual([entry, `${entry}#next`]);
});

test.each([
  ["loads anew", "location.reload()"],
  ["was refused another page", `location.href = "refused.html"`],
  ["opened another program", `location.href = "mailto:a@b.example"`],
])("a page that %s is kept as any other", async (_what, act) => {
  // Only the entry page gets leave, so `refused.html` is turned down while a reload goes through.
  const policy = { ...ANY_POLICY, allowNavigation: ({ url }: { url: string }) => url === entry };
  const window = await desk.open(entry, { policy });
  const hidden = vi.fn();
  window.on("hidden", hidden);
  await inPage(window, `before = true; ${act}; 1`);
  // Only a reload brings a new document, in which the mark `before` is gone; in the other cases it
  // must still be there.
  const isNew = act.includes("reload");
  await eventually(async () =>
    expect(await inPage(window, "[document.readyState, !globalThis.before]")).toEqual(["complete", isNew]),
  );
  expect(hidden).not.toHaveBeenCalled();
  await inPage(window, "kept = true");
  closeAsUser(window);
  await eventually(() => expect(hidden).toHaveBeenCalledOnce());
  expect(await inPage(window, "kept")).toBe(true);
});

test("a window that is closed while its page makes way for the next document goes away", async () => {
  const window = await desk.open(entry);
  // The guard pauses every document request, so this event tells that the reload has asked for its
  // next document.
  const isComing = new Promise((resolve) => sessionOf(window).on("Fetch.requestPaused", resolve));
  // The next document waits until the old one's script rests, and so does the browser's question.
  const work = "setTimeout(() => { for (const end = Date.now() + 1500; Date.now() < end; ); })";
  // The timer lets this call return before the page's script is busy for 1.5 seconds.
  await inPage(window, `location.reload(); ${work}`);
  await isComing;
  // Half a second puts the closing inside those 1.5 seconds, when the old page can't answer.
  await delay(500);
  closeAsUser(window);
  await eventually(() => expect(window.isVisible()).toBe(false));
  await eventually(async () => expect(await inPage(window, "document.readyState")).toBe("complete"));
});

test("a navigation waits for the page of a window that is only now opening", async () => {
  const window = desk.shell.createWindow({ ...MAIN, policy: ANY_POLICY });
  await window.page.loadUrl(entry);
  window.page.send("qor:navigate-runs", "lost");
  window.show();
  // What is sent before `show` is lost, while this one is kept until the page has loaded and a
  // listener is there.
  window.page.send("qor:navigate-runs", "kept");
  await eventually(async () =>
    expect(await inPage(window, "location.href + document.readyState")).toBe(`${entry}complete`),
  );
  await inPage(window, "heard = []; qor.onNavigateRuns((id) => heard.push(id))");
  await eventually(async () => expect(await inPage(window, "heard")).toEqual(["kept"]));
});

test("a browser that is killed comes back with its windows and their bridge, and hidden ones hidden", async () => {
  const window = await desk.open(entry);
  const hidden = await desk.open(desk.page("hidden.html", "hidden"));
  hidden.hide();
  await inPage(hidden, "before = true");
  const ended = new Promise<void>((resolve) => window.on("ended", resolve));
  process.kill(browserPid(), "SIGKILL");
  // Without this wait, the checks below could still be asked of the old browser.
  await ended;
  // The answer comes from the handler set in `beforeEach`, so it proves the bridge and not just
  // the page.
  await eventually(async () => expect(await inPage(window, "qor.getAppVersion()")).toBe("1.4.0"));
  await eventually(async () =>
    expect(await inPage(hidden, "[typeof before, document.body.textContent.trim()]")).toEqual(["undefined", "hidden"]),
  );
  expect(hidden.isVisible()).toBe(false);
});

test("a page that ends when its window is closed comes back hidden", async () => {
  const window = await desk.open(entry);
  const events: string[] = [];
  for (const name of ["ended", "hidden"] as const) window.on(name, () => events.push(name));
  await inPage(window, "before = true");
  const { targetInfo } = await sessionOf(window).send("Target.getTargetInfo");
  // Unlike its user, this asks no page: so it is before the page can be asked.
  void sessionOf(window)
    .send("Target.closeTarget", { targetId: targetInfo.targetId })
    .catch(() => {});
  // "ended" comes first here; a closing by the user tells only "hidden".
  await eventually(() => expect(events).toEqual(["ended", "hidden"]));
  await eventually(async () =>
    expect(await inPage(window, "[typeof before, document.readyState]")).toEqual(["undefined", "complete"]),
  );
  expect(window.isVisible()).toBe(false);
});

test("a window whose browser kept ending opens when its user asks again", async () => {
  const window = await desk.open(entry);
  const hidden = new Promise<void>((resolve) => window.on("hidden", resolve));
  let isHidden = false;
  void hidden.then(() => {
    isHidden = true;
  });
  // Kills each new browser until the window gives up and hides. The number of attempts is left
  // open: each round ends when the page answers again or the window is hidden.
  while (!isHidden) {
    const ended = new Promise<void>((resolve) => window.on("ended", resolve));
    process.kill(browserPid(), "SIGKILL");
    await ended;
    await Promise.race([hidden, eventually(async () => expect(await inPage(window, "1")).toBe(1))]);
  }
  window.show();
  await eventually(async () => expect(await inPage(window, "document.body.textContent.trim()")).toBe("entry"));
});

test.skipIf(process.platform === "win32")(
  "a computer that crashed and has another name since opens its windows",
  async () => {
    const profile = join(desk.folder, "data", "browser");
    mkdirSync(profile, { recursive: true });
    // The link has to be there before the first window opens. It names another computer and
    // process 4242, and points to no file.
    symlinkSync("name-before-4242", join(profile, "SingletonLock"));
    expect(await inPage(await desk.open(entry), "document.body.textContent.trim()")).toBe("entry");
  },
);

test("what a page writes when it is left arrives at a quit, which waits for no service that is silent", async () => {
  const arrived: string[] = [];
  // Takes in what is sent but never answers, so a quit that waited for the response would hang.
  const service = createServer((request) => {
    request.on("data", (part) => arrived.push(`${request.method} ${part}`));
  });
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
  try {
    const { port } = service.address() as AddressInfo;
    const url = `http://127.0.0.1:${port}`;
    const window = await desk.open(entry, { policy: { ...ANY_POLICY, service: url } });
    // The PUT and its header make the browser ask for leave first. This server would never give
    // it; `PageGuard` answers in its place. `keepalive` lets the request outlast its page.
    const send = `fetch("${url}/cell", { method: "PUT", headers: { authorization: "any" }, body: "typed", keepalive: true })`;
    await inPage(window, `addEventListener("pagehide", () => Promise.resolve().then(() => ${send})); 1`);
    await desk.end();
    expect(arrived).toEqual(["PUT typed"]);
  } finally {
    // The unanswered request keeps its connection open, and `close` alone would not end it.
    service.closeAllConnections();
    service.close();
  }
});

test("a load that fails is told, and quitting ends the browser", async () => {
  const window = desk.shell.createWindow({ ...MAIN, bridge: false, policy: ANY_POLICY });
  window.show();
  const failures: unknown[] = [];
  window.on("load-failed", (failure) => failures.push(failure));
  const url = `${entry}.missing`;
  // The failure is told twice: to the caller by the rejection, and to the host by "load-failed".
  await expect(window.page.loadUrl(url)).rejects.toThrow("ERR_FILE_NOT_FOUND");
  expect(failures).toMatchObject([{ description: "net::ERR_FILE_NOT_FOUND", url }]);
  // Read while the browser still runs, since the link names the process only for its lifetime.
  const pid = browserPid();
  await desk.end();
  // Signal 0 ends nothing; it throws when there is no such process.
  expect(() => process.kill(pid, 0)).toThrow();
});
