/*
 * Renders the whole main window against a fake engine and a fake host, and follows what a user
 * would see: pushes and links that change the address, the first paint, polling, and what happens
 * when a session starts or ends. Each test opens a window with freshly evaluated modules, sets its
 * host's answers beforehand and then reads the page, the address, the session storage or the
 * requests that reached the engine.
 */
import { goTo } from "@core";
import type { QorBridge, RendererAuth } from "@shared/bridge";
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { held, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

const engine = await startFakeEngine();
// Stands before the first import of the tree, so that a module reading the address while it is
// evaluated already finds it.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);
// The first import reads all pages, which may take longer than a test.
await import("./main-tree");

const sessionOf = (role: "user" | "admin"): RendererAuth => ({
  token: "mine",
  user: { id: "u1", name: "Ada", email: "ada@example.com", role },
});

async function openWindow(hash: string, members: Partial<QorBridge>) {
  // Module state such as the session would otherwise pass from one test to the next. Anything a
  // test imports afterwards comes from the same fresh set as the tree, which is why the tests
  // import the session functions late and not at the top. The hash and the host are in place
  // before the tree is evaluated.
  vi.resetModules();
  window.location.hash = hash;
  const host = installFakeHost(members);
  const { MainTree } = await import("./main-tree");
  const { startupWork } = await import("./startup-work");
  // Rendering is left to the caller, who may first replace startup work or load the session.
  return { host, startupWork, show: () => render(<MainTree />) };
}

/** The window of a signed-in user, ready for pushes. */
async function openFor(role: "user" | "admin", hash = "#/files") {
  const opened = await openWindow(hash, { getAuth: async () => sessionOf(role) });
  opened.show();
  // The progress bar stands while the window is still loading. A push sent earlier would test the
  // waiting, which has its own test below.
  await waitFor(() => expect(screen.queryByRole("progressbar")).toBeNull());
  return opened.host;
}

/**
 * The returned array is live: it fills as events arrive, so it has to be requested before the
 * action under test.
 */
function eventsOf(name: string) {
  const details: unknown[] = [];
  window.addEventListener(name, (event) => event instanceof CustomEvent && details.push(event.detail));
  return details;
}

// The engine is shared by the whole file, so answers set by one test are replaced before the next.
beforeEach(() => engine.answer(() => ({})));

describe("pushes of the host", () => {
  // Upper case on purpose: the address is expected in lower case.
  const UUID = "0A1B2C3D-0000-4000-8000-00000000000F";
  // The window starts at "#/files", so a row that expects this address says that the push led
  // nowhere, either for want of the role or because the id is empty or malformed, like
  // "acme..crm".
  it.each<[Parameters<Awaited<ReturnType<typeof openFor>>["push"]>, "user" | "admin", string]>([
    [["onNavigateRuns", "r1"], "user", "#/runs/r1"],
    [["onNavigateRuns", "r1"], "admin", "#/console/runs/r1"],
    [["onNavigateApprovals", {}], "user", "#/files"],
    [["onNavigateApprovals", {}], "admin", "#/console/approvals"],
    [["onNavigateAgentDraft", "p/1"], "admin", "#/console/agents/drafts"],
    [["onNavigateAgentDraft", "p1"], "user", "#/files"],
    [["onNavigateMission", UUID], "user", `#/missions/${UUID.toLowerCase()}`],
    [["onNavigateScheduled", "a b&c"], "user", "#/scheduled?task=a%20b%26c"],
    [["onNavigateWorkObject", { type: "approval", id: "a1" }], "admin", "#/console/approvals"],
    [["onConnectApp", { appId: "acme.crm", url: "https://crm.example" }], "user", "#/apps/acme.crm"],
    [["onConnectApp", { appId: "acme..crm", url: "https://crm.example" }], "user", "#/files"],
    [["onNavigateCrewlineTask", ""], "user", "#/files"],
  ])("%o for the role %s: %s", async (push, role, address) => {
    const host = await openFor(role);
    act(() => host.push(...push));
    expect(window.location.hash).toBe(address);
  });

  it("hand a channel to the shell, without the thread that waited before", async () => {
    const host = await openFor("user");
    const selected = eventsOf("qor:select-channel");
    sessionStorage.setItem("qor:pendingThread", "old");
    act(() => host.push("onNavigateChannel", "general", { messageId: "m1" }));
    expect(selected).toEqual([{ slug: "general", messageId: "m1", threadRootId: null }]);
    // Compares the entire storage, so it also proves that the old thread is gone.
    expect({ ...sessionStorage }).toEqual({ "qor:pendingChannel": "general", "qor:pendingMessage": "m1" });
  });

  it("show the task boards, which get the task, on every screen", async () => {
    const host = await openFor("user", "#/chat");
    // Called three times for different starting points: from the chat, with the boards already
    // shown, and after leaving them for the files.
    const openTask = async (id: string) => {
      act(() => host.push("onNavigateCrewlineTask", id));
      expect(await screen.findByRole("button", { name: /^Crewline/, current: "page" })).toBeTruthy();
      expect({ ...sessionStorage }).toEqual({ "qor:pendingCwlTask": id });
    };
    await openTask("t0");
    await openTask("t1");
    act(() => goTo("/files"));
    await screen.findByRole("heading", { name: "Files" });
    await openTask("t2");
  });

  it("wait for the session, when a link has started the program", async () => {
    // Replaced by the promise's resolver once the session is asked for, so the test decides when
    // the session arrives.
    let answer = (_: RendererAuth) => {};
    const getAuth = () => new Promise<RendererAuth>((resolve) => (answer = resolve));
    const deepLinkReady = vi.fn(async () => ({ ok: true, drained: true }) as const);
    const { host, show } = await openWindow("#/chat", { getAuth, deepLinkReady });
    show();
    // The host hears that links can be received while the session is still open. The push that
    // follows must be kept, since its target depends on the role: the address changes only after
    // the administrator's session is there.
    expect(deepLinkReady).toHaveBeenCalledOnce();
    act(() => host.push("onNavigateApprovals", {}));
    expect(window.location.hash).toBe("#/chat");
    await act(async () => answer(sessionOf("admin")));
    expect(await screen.findByRole("heading", { name: "Approvals" })).toBeTruthy();
    expect(window.location.hash).toBe("#/console/approvals");
    // What a notification has announced can be answered from here.
    act(() => screen.getByRole("button", { name: "Open Activity" }).click());
    expect(window.location.hash).toBe("#/chat");
  });
});

it("opens a message whose link is clicked in the page, on the screen that is there", async () => {
  await openFor("user", "#/chat");
  // The element itself is kept, and compared by identity at the end: a shell that was mounted anew
  // would show the same name in another element.
  const shell = await screen.findByText("Ada");
  const selected = eventsOf("qor:select-channel");
  sessionStorage.setItem("qor:pendingThread", "old");
  act(() => goTo("general/m1"));
  await waitFor(() => expect(selected).toEqual([{ slug: "general", messageId: "m1" }]));
  await waitFor(() => expect(window.location.hash).toBe("#/chat"));
  expect(sessionStorage.getItem("qor:pendingThread")).toBeNull();
  expect(screen.getByText("Ada")).toBe(shell);
});

describe("addresses", () => {
  // The last row ends in a broken percent sequence, which decodeURIComponent refuses. The redirect
  // still reaches the chat, but no agent is left for it.
  it.each([
    ["", "#/chat", null],
    ["#/console/marketplace", "#/library?view=store", null],
    ["#/chat/atlas%20one", "#/chat", "atlas one"],
    ["#/chat/%E0%A4%A", "#/chat", null],
  ])("%s leads to %s", async (from, to, agent) => {
    await openFor("user", from);
    await waitFor(() => expect(window.location.hash).toBe(to));
    expect(sessionStorage.getItem("qor:pendingAgentSlug")).toBe(agent);
  });

  it.each(["#/channels/office", "#/console/settings/keys"])("%s leads nowhere, which is said", async (address) => {
    await openFor("user", address);
    expect(await screen.findByText(/^This page could not be opened/)).toBeTruthy();
    expect(await screen.findByText("Ada")).toBeTruthy();
    expect(window.location.hash).toBe("#/chat");
  });

  // Both addresses are opened by a plain user: the builder shows itself, while an app's page shows
  // the administrators' gate.
  it("keep the app builder out of the console, but not an app", async () => {
    await openFor("user", "#/apps/build");
    expect(await screen.findByText("App Builder")).toBeTruthy();
    act(() => goTo("/apps/acme"));
    expect(await screen.findByText("Admin Access")).toBeTruthy();
  });
});

it.each(["before", "after"])("shows the main screen whole at once, when its data come %s its code", async (moment) => {
  const channels = [{ id: "c1", slug: "lab", name: "lab", joined: true }];
  // Holds back every answer of the engine until it is released, so each order of data and code can
  // be forced.
  const answers = held();
  engine.answer(({ path }) => ({ json: path.startsWith("/api/channels?") ? { channels } : {}, after: answers.until }));
  document.documentElement.dataset.starts = "";
  const { show } = await openWindow("#/chat", { getAuth: async () => sessionOf("user") });
  const { askForMainScreen } = await import("./startup-gate");
  const { AGENT_RECORDS, fetchShared, loadSession } = await import("../../core");
  await loadSession();
  askForMainScreen();
  if (moment === "before") {
    answers.release();
    // Waits until the shared records have arrived, so the data are there before anything is
    // rendered.
    await fetchShared(AGENT_RECORDS, "all");
  }
  // Captures the page at the first change that shows the user's name. A promise settles once, so
  // later changes can't repair a first picture that lacked the channel or the text box.
  const firstShown = new Promise((resolve) => {
    const look = () =>
      screen.queryByText("Ada") && resolve([screen.queryAllByText("lab"), screen.queryAllByRole("textbox")]);
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true });
  });
  show();
  if (moment === "after") {
    await screen.findByText("Loading...");
    answers.release();
  }
  // Exactly one of each: an empty list would mean that the part came later than the name.
  expect(await firstShown).toEqual([[expect.anything()], [expect.anything()]]);
});

it("tells of tasks on every screen, as long as somebody is signed in", async () => {
  // Only these timers are faked, and they also advance with real time, so that waitFor and the
  // requests to the engine can still finish.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const polls = () => engine.requests.filter(({ path }) => path.startsWith("/api/crewline/notifications")).length;
  await openFor("user", "#/files");
  // Opening the window may already have polled, so the test counts from here: one more within 5
  // seconds, another within the next 30 although the screen has changed, and none in the minute
  // after the sign-out.
  const before = polls();
  await act(() => vi.advanceTimersByTimeAsync(5000));
  await waitFor(() => expect(polls()).toBe(before + 1));
  act(() => goTo("/missions"));
  await act(() => vi.advanceTimersByTimeAsync(30_000));
  await waitFor(() => expect(polls()).toBe(before + 2));

  const { clearUserAuth } = await import("../../core/session");
  act(clearUserAuth);
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(polls()).toBe(before + 2);
});

it("closes a document when the session of its reader ends", async () => {
  engine.answer(({ path }) =>
    path === "/api/artifacts/a1" ? { json: { artifact: { id: "a1", title: "Salaries", kind: "html" } } } : {},
  );
  await openFor("user");
  act(() => void window.dispatchEvent(new CustomEvent("qor:artifact-record-open", { detail: { id: "a1" } })));
  await screen.findByRole("dialog", { name: "Artifact: Salaries" });
  const { clearUserAuth } = await import("../../core/session");
  act(clearUserAuth);
  // Asked without waiting: the document has to be gone as soon as the sign-out has been rendered.
  expect(screen.queryByRole("dialog")).toBeNull();
});

it("says why earlier drafts are missing while the key ring is locked", async () => {
  const { show } = await openWindow("#/chat", {
    getAuth: async () => null,
    login: async () => ({ success: true, ...sessionOf("user") }),
    // A name with the value null stands for a draft that exists but can't be read.
    getKeptTexts: async () => [{ name: "channel-draft:lab", value: null }],
  });
  show();
  await userEvent.type(await screen.findByPlaceholderText("Email"), "ada@example.com");
  await userEvent.type(screen.getByPlaceholderText("Password"), "secret{Enter}");
  expect(await screen.findByText(/^The key ring is locked/)).toBeTruthy();
});

it("syncs the apps again after a sign-in, and takes old tokens over only then", async () => {
  const { startupWork, show } = await openWindow("#/chat", {
    getAuth: async () => null,
    login: async () => ({ success: true, ...sessionOf("user") }),
  });
  let online = false;
  // Reads the variable at each call, so the first sync fails and the one after the sign-in
  // succeeds.
  startupWork.refreshEnabledApps = vi.fn(async () => online);
  startupWork.migrateLegacyAppTokens = vi.fn(async () => {});
  show();
  await userEvent.type(await screen.findByPlaceholderText("Email"), "ada@example.com");
  // The sync at the start has run without a session by the time the card can be typed into. Since
  // it brought nothing, the tokens are left alone.
  expect(startupWork.refreshEnabledApps).toHaveBeenCalledOnce();
  expect(startupWork.migrateLegacyAppTokens).not.toHaveBeenCalled();
  online = true;
  await userEvent.type(screen.getByPlaceholderText("Password"), "secret{Enter}");
  expect(await screen.findByText("Ada")).toBeTruthy();
  expect(startupWork.refreshEnabledApps).toHaveBeenCalledTimes(2);
  expect(startupWork.migrateLegacyAppTokens).toHaveBeenCalledOnce();
});
