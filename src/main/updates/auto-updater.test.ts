/*
 * Runs the updater and the menu's check against a test desktop whose update client emits events on
 * demand, and looks at what comes of them: notices, pushes to the pages, boxes and installs. The
 * updater keeps its state and its gate in module variables, so the modules are loaded anew before
 * each test. The pages' handlers land in a map, and ask calls them as a page would. Timers are
 * faked but files are really written and hashed, so a verdict has to be polled for.
 */
import { createHash } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { HandlerRegistry, RequestHandler } from "../../shell";
import type { TestDesktop, TestUpdates, TestWindow } from "../../shell/test-desktop";

let desk: TestDesktop;
let updates: TestUpdates;
let main: TestWindow;
let checkFromMenu: () => Promise<void>;
const handlers = new Map<string, RequestHandler>();
const registry: HandlerRegistry = {
  handle: (channel, handler) => void handlers.set(channel, handler),
  channels: () => [...handlers.keys()],
};
/**
 * A channel without a handler answers with a string, which fails the comparison in the test and
 * does not throw here.
 */
const ask = (channel: string): unknown => Reflect.apply(handlers.get(channel) ?? (() => "no handler"), null, []);

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "setInterval"] });
  // Must come before the imports below: the test desktop, the updater and the menu's check then
  // share one fresh set of modules.
  vi.resetModules();
  const test = await import("../../shell/test-desktop");
  updates = new test.TestUpdates();
  desk = new test.TestDesktop({ updates });
  // The popover is opened before the main window, so that code which simply takes the first window
  // would be caught.
  desk.open({ kind: "popover" });
  main = desk.open();
  const updater = await import("./auto-updater");
  ({ checkForUpdatesFromMenu: checkFromMenu } = await import("./app-menu-update-check"));
  updater.initAutoUpdater();
  updater.setupUpdaterIpc(registry);
});
afterEach(() => {
  vi.useRealTimers();
  desk.close();
});

/** A download as the client makes it: the file is there before the event. */
function finishDownload(bytes = "genuine", published = "genuine") {
  updates.installer = join(desk.folder, "setup.exe");
  writeFileSync(updates.installer, bytes);
  // The digest is that of the published text and not of the file: finishDownload("forged") writes
  // "forged" under the digest of "genuine", and the two cannot match.
  const sha256 = createHash("sha256").update(published).digest("hex");
  updates.emit("update-downloaded", {
    version: "2.0.0",
    downloadedFile: updates.installer,
    files: [{ url: "setup.exe", sha256 }],
  });
}
const settled = (status: string) => expect.poll(() => ask("updater-state")).toMatchObject({ status });
const lastToast = () => desk.notifications.at(-1);
const refused = { status: "error", version: "2.0.0", error: "update integrity not verified — refusing to install" };

it("checks after 10 seconds and then every 4 hours, and downloads nothing by itself", () => {
  vi.advanceTimersByTime(9_999);
  expect(updates.checks).toBe(0);
  vi.advanceTimersByTime(1);
  expect(updates.checks).toBe(1);
  // The interval began together with the first timer, so by 8 hours and 10 seconds it has fired at
  // 4 and at 8 hours: 1 + 2 = 3 checks.
  vi.advanceTimersByTime(8 * 3_600_000);
  expect(updates).toMatchObject({ checks: 3, autoDownload: false, autoInstallOnAppQuit: true });
  updates.emit("download-progress", { percent: 1, transferred: 1, total: 100, bytesPerSecond: 1 });
  // The tick at 12 hours falls into the running download and must leave its state as it is.
  vi.advanceTimersByTime(4 * 3_600_000);
  expect(ask("updater-state")).toMatchObject({ status: "downloading" });
});

it("tells the pages every step, and a click on the notice downloads, with the popover listed first", async () => {
  updates.emit("update-available", { version: "2.0.0" });
  expect(lastToast()?.body).toBe("Tamberlyn 2.0.0 is available — click to download.");
  lastToast()?.onClick?.();
  expect([desk.focused, updates.downloads]).toEqual([main, 1]);
  updates.emit("download-progress", { percent: 41.7, transferred: 5, total: 12, bytesPerSecond: 3 });
  finishDownload();
  await settled("downloaded");
  const progress = { percent: 42, transferred: 5, total: 12, speed: 3 };
  // The whole list is compared, so an additional push would fail too. The progress event names no
  // version; 2.0.0 is carried over from the state before it.
  expect(main.pushes).toEqual([
    ["updater-state", { status: "available", version: "2.0.0", progress: null, error: null }],
    ["updater-state", { status: "downloading", version: "2.0.0", progress, error: null }],
    ["updater-state", { status: "downloaded", version: "2.0.0", progress: null, error: null }],
  ]);
  lastToast()?.onClick?.();
  expect(updates).toMatchObject({ installed: 1, hasQuit: true });
});

describe("an installer that is not the published one", () => {
  it("is blocked when the download ends", async () => {
    finishDownload("forged");
    await settled("error");
    expect(lastToast()?.title).toBe("Update blocked");
    // The answer says only that the request was taken. That the install was refused shows in the
    // counts below.
    expect(ask("updater-install")).toEqual({ ok: true });
    expect(updates).toMatchObject({ installed: 0, hasQuit: false });
  });

  it("is refused when it was overwritten after its check, and the pages learn of it", async () => {
    finishDownload();
    await settled("downloaded");
    // The path is still the verified one, so only the second hash, taken at the install itself,
    // can notice the change.
    writeFileSync(updates.installer ?? "", "overwritten");
    ask("updater-install");
    expect(updates).toMatchObject({ installed: 0, hasQuit: false });
    expect(main.pushes.at(-1)).toEqual(["updater-state", { ...refused, progress: null }]);
  });
});

it("keeps a verified download installable when its replacement fails", async () => {
  finishDownload();
  await settled("downloaded");
  // One failure arrives twice, as an event and as a rejection. The gate is told of both and must
  // still give back the permission of the first download.
  updates.download = async () => {
    updates.emit("error", new Error("x".repeat(200)));
    throw new Error("cancelled");
  };
  ask("updater-download");
  expect(ask("updater-state")).toMatchObject({ status: "error", error: "x".repeat(200) });
  // The notice is cut to 180 characters, while the state keeps all 200.
  expect(lastToast()?.body).toBe("x".repeat(180));
  await expect.poll(() => updates.install(true, false)).toBe(true);
});

describe("the menu's check", () => {
  // Versions are compared by number and not as text: 1.10.0 is newer than 1.5.0, though it sorts
  // before it. A beta comes before its own release, so 1.5.0-beta.2 is no update for 1.5.0.
  it.each([
    [null, "Up to date"],
    ["1.5.0", "Up to date"],
    ["1.4.9", "Up to date"],
    ["1.5.0-beta.2", "Up to date"],
    ["1.10.0", "Update available"],
    ["2.0.0-beta.1", "Update available"],
  ])("with %s in the feed, while 1.5.0 runs: %s", async (latest, title) => {
    updates.latest = latest;
    await checkFromMenu();
    expect(desk.boxes.at(-1)?.title).toBe(title);
    expect(updates.downloads).toBe(title === "Update available" ? 1 : 0);
  });

  it.each([
    ["comes to the front with the answer", true],
    ["stays closed", false],
  ])("the window %s", async (_, visible) => {
    main.visible = visible;
    await checkFromMenu();
    // A hidden main window must not be brought up by the answer, so nothing has the focus then.
    expect(desk.focused).toBe(visible ? main : null);
  });

  it("says why it failed", async () => {
    updates.checkForUpdates = async () => {
      throw new Error("offline");
    };
    await checkFromMenu();
    expect(desk.boxes.at(-1)).toMatchObject({ title: "Update check failed", detail: "offline" });
  });
});
