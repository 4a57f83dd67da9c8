/*
 * Tests apps from the catalogue to the screen: the registry filled by refreshEnabledApps, the
 * frames in which apps draw, and the cards that suggest an app. A fake engine answers the
 * requests, and the tests play the app's side by sending message events to the window and spying
 * on what is posted into the frame. Registry and sign-in are shared by the whole module, so each
 * test begins with a cleared user and a new token, and those that need catalogue apps refresh the
 * registry first.
 */
import { createHash } from "node:crypto";
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter, useLocation } from "react-router";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// Has to come before the dynamic imports below, so that the address is set when their modules are
// evaluated. Static imports would run ahead of it.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { clearUserAuth, listAppRailItems, setUserData, setUserToken } = await import("@core");
const { appParts } = await import("./chat-parts");
const { AppRegistry, findInlineWidget } = await import("./registry/app-registry");
const { BUILT_IN_APPS } = await import("./registry/built-in-apps");
const { refreshEnabledApps } = await import("./registry/refresh-enabled-apps");
const { parseAppSuggestion } = await import("./suggestions/app-suggestion");
const { AppSuggestionCard } = await import("./suggestions/app-suggestion-card");
const { appSearchParts } = await import("./surfaces/app-search");
const { TaskInspectorSurfaces } = await import("./surfaces/task-inspector-surfaces");
const { ToolResultWidget } = await import("./widgets/tool-result-widget");
afterAll(engine.stop);
// Clearing the user also empties the registry, so no test sees the apps of the one before.
beforeEach(() => {
  clearUserAuth();
  setUserToken("token");
});

const rail = (title: string, order?: number) => ({ id: title, title, path: `/apps/${title}`, order });
/**
 * The last rail entry leads outside /apps/ and is not expected in the rail. The surface also names
 * knowledge_search, a tool whose results the knowledge app draws; a later test shows that this
 * claim gets the diary nothing.
 */
const DIARY = {
  id: "diary",
  name: "Diary",
  manifestHash: "h1",
  rail: [rail("Zebra"), rail("Later", 1), rail("Apple"), { ...rail("Out"), path: "/console/users" }],
  agents: [{ externalId: "librarian" }],
  surface: { kind: "mcp-app", resourceUri: "ui://diary", conversationResults: ["knowledge_search"] },
  source: "builtin",
  publisher: { id: "tamberlyn", verified: true, verificationSource: "host-builtin" },
};

/**
 * Any path that does not end in /catalog gets the installs.
 */
const answerApps = (...installs: object[]) =>
  engine.answer(({ path }) => ({ json: path.endsWith("/catalog") ? { apps: [DIARY] } : { installs } }));

it("fills the registry with what the workspace has enabled, in order; the next user finds none of it", async () => {
  answerApps({ appId: "diary", status: "enabled", manifestHash: "h1" }, { appId: "knowledge", status: "revoked" });
  expect(await refreshEnabledApps()).toBe(true);
  // The two entries without an order come first, by title, then "Later" with its order of 1. "Out"
  // is missing because of its path.
  expect(listAppRailItems().map(({ title }) => title)).toEqual(["Apple", "Zebra", "Later"]);

  // The manifest is another than the one that was agreed to.
  answerApps({ appId: "diary", status: "enabled", manifestHash: "h2" });
  // The catalogue still says h1 while the install says h2, so the diary's entries leave the rail.
  await refreshEnabledApps();
  expect([AppRegistry.list().length, listAppRailItems().length]).toEqual([1, 0]);
  clearUserAuth();
  expect([AppRegistry.list(), AppRegistry.isKnown()]).toEqual([[], false]);
});

it("has its own apps without an answer, and none when the user has signed out meanwhile", async () => {
  engine.answer([{ status: 500 }]);
  // False tells that the engine gave no usable answer; the built-in apps are registered all the
  // same.
  expect(await refreshEnabledApps()).toBe(false);
  expect(AppRegistry.list()).toEqual(BUILT_IN_APPS);
  answerApps({ appId: "knowledge", status: "enabled" });
  // Not awaited yet, so the sign-out on the next line falls while the request is under way. Its
  // answer must not fill the registry for whoever comes next.
  const late = refreshEnabledApps();
  clearUserAuth();
  expect(await late).toBe(false);
  expect(AppRegistry.list()).toEqual([]);
});

it("lets no app of the catalogue pass for one that may draw in a conversation", async () => {
  answerApps({ appId: "diary", status: "enabled", manifestHash: "h1" });
  await refreshEnabledApps();
  // The diary is enabled and lists this tool in its manifest, but it still gets no inline widget.
  // The next line shows that the agent does count as the diary's: its id is made of "app", the
  // app's id and the agent's external id.
  expect(findInlineWidget("mcp_knowledge_search", "app-diary-librarian")).toBeNull();
  expect(appParts.isAgentOf("app-diary-librarian", "diary")).toBe(true);
  answerApps({ appId: "knowledge", status: "enabled" });
  await refreshEnabledApps();
  expect(findInlineWidget("mcp_knowledge_search", "app-knowledge-librarian")?.app.id).toBe("knowledge");
  // The right agent is not enough: the tool must be one whose results the app draws.
  expect(findInlineWidget("mcp_else", "app-knowledge-librarian")).toBeNull();
});

const html = "<p>hi</p>";
/**
 * The digest has to be that of the html, or the widget refuses to show it. A test that changes one
 * without the other gets the integrity failure.
 */
const resource = {
  ...{ appId: "knowledge", appName: "Knowledge", appVersion: "1", publisherId: "tamberlyn", html },
  ...{ resourceUri: "ui://knowledge/results", mimeType: "text/html;profile=mcp-app" },
  sha256: createHash("sha256").update(html).digest("hex"),
  csp: { connectDomains: [], resourceDomains: [], frameDomains: [], baseUriDomains: [] },
};
const widget = (result: unknown) => (
  <ToolResultWidget appId="knowledge" resourceUri="ui://knowledge/results" result={result} args={{}} />
);

it("talks with the widget's own frame alone, gives it the results and says good-bye", async () => {
  engine.answer([{ json: { resource } }]);
  const { unmount } = render(widget('[{"title":"Frost"}]'));
  const frame = await screen.findByTitle<HTMLIFrameElement>("Knowledge app");
  // Without allow-same-origin the frame has an opaque origin, which is why its messages carry the
  // origin "null" in these tests.
  expect(frame.getAttribute("sandbox")).toBe("allow-scripts");
  const source = frame.contentWindow;
  // Replaced so that nothing reaches the real frame and each message can be looked at.
  const posted = vi.spyOn(source!, "postMessage").mockImplementation(() => undefined);
  const say = (data: object, from: Partial<MessageEventInit> = {}) =>
    act(() => {
      const message = { jsonrpc: "2.0", ...data };
      window.dispatchEvent(new MessageEvent("message", { data: message, source, origin: "null", ...from }));
    });
  const hello = { id: 1, method: "ui/initialize", params: { protocolVersion: "2026-01-26", appCapabilities: {} } };
  // Each of these two has one thing wrong, first the origin and then the source window. Neither
  // gets a reply.
  say(hello, { origin: "https://a.example" });
  say(hello, { source: window });
  expect(posted).not.toHaveBeenCalled();

  say(hello);
  // The results follow only after this notice, the second step of the handshake. The list from the
  // JSON text arrives wrapped as "items".
  say({ method: "ui/notifications/initialized" });
  expect(posted.mock.lastCall?.[0]).toMatchObject({
    method: "ui/notifications/tool-result",
    params: { structuredContent: { items: [{ title: "Frost" }] } },
  });
  // The frame is told before it goes, so the last message is the teardown.
  unmount();
  expect(posted.mock.lastCall?.[0]).toMatchObject({ method: "ui/resource-teardown" });
});

it("lets only so many results of a long conversation run, and those that one comes back to again", async () => {
  // One entry for each observer made, in the order of the widgets, so that sights[3] moves the
  // fourth in and out of view.
  const sights: ((isIntersecting: boolean) => void)[] = [];
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      constructor(see: (seen: { isIntersecting: boolean }[]) => void) {
        sights.push((isIntersecting) => act(() => see([{ isIntersecting }])));
      }
      observe() {}
      disconnect() {}
    },
  );
  engine.answer(() => ({ json: { resource } }));
  const places = Array.from({ length: 20 }, (_, index) => index);
  render(places.map((index) => <section key={index}>{widget(`[{"title":"Frost ${index}"}]`)}</section>));
  const running = () => places.filter((index) => document.querySelectorAll("section")[index]?.querySelector("iframe"));
  // Each of the 20 comes into view and leaves again. Twelve may keep running, so the first eight
  // lose their frames and 8 to 19 remain.
  for (const see of sights) for (const isIntersecting of [true, false]) see(isIntersecting);
  await waitFor(() => expect(running()).toEqual(places.slice(8)));
  // Widget 0 comes back as the thirteenth, and 8, unused for longest, makes room.
  sights[0]?.(true);
  await waitFor(() => expect(running()).toEqual([0, ...places.slice(9)]));
  // What was written into one stays.
  document.querySelectorAll("section")[9]?.querySelector("iframe")?.focus();
  // Focus that moves into a frame shows up as a blur of the window. Widget 9 counts as just used
  // by it, so 10 goes instead when 1 comes back.
  fireEvent.blur(window);
  sights[1]?.(true);
  await waitFor(() => expect(running()).toEqual([0, 1, 9, ...places.slice(11)]));
  // From one frame to the next the focus goes without a word to the window.
  const pressed = document.querySelectorAll("section")[11]?.querySelector("iframe");
  // The pointer over frame 11 has the same effect, so 12 is the one that goes for widget 2. Twelve
  // are still running: 0, 1, 2, 9, 11 and 13 to 19.
  pressed?.dispatchEvent(new PointerEvent("pointerover", { bubbles: true }));
  sights[2]?.(true);
  await waitFor(() => expect(running()).toEqual([0, 1, 2, 9, 11, ...places.slice(13)]));
  vi.unstubAllGlobals();
});

/** An app whose screen asks for this place, and what the workspace has of it. */
function answerWithDiary(target: string, installed: string[]) {
  const surface = { kind: "mcp-app", resourceUri: "ui://diary", targets: [target] };
  const screenOf = { ...resource, appId: "diary", appName: "Diary", resourceUri: "ui://diary" };
  // Screen, catalogue and installs are told apart by the end of the path; whatever is left over
  // gets the installs.
  engine.answer(({ path }) => {
    if (path.endsWith("/ui-resource")) return { json: { resource: screenOf } };
    if (path.endsWith("/catalog")) return { json: { apps: [{ ...DIARY, surface }] } };
    return { json: { installs: installed.map((appId) => ({ appId, status: "enabled", manifestHash: "h1" })) } };
  });
}

/** Says what an app's screen would say, and tells what it is sent. */
function speakFor({ contentWindow: source }: HTMLIFrameElement) {
  // Call this before the app's first message, or the reply to it is not recorded.
  const posted = vi.spyOn(source!, "postMessage").mockImplementation(() => undefined);
  const say = (data: object) =>
    act(() => {
      const message = { jsonrpc: "2.0", ...data };
      window.dispatchEvent(new MessageEvent("message", { data: message, source, origin: "null" }));
    });
  return { posted, say };
}

it("asks an app that answers searches again for other words, without loading it anew", async () => {
  answerWithDiary("command", ["diary"]);
  await refreshEnabledApps();
  const { commandSurfaceTarget, appsWithNativeSurface, NativeSurfaceSlot } = appSearchParts;
  // An app is picked if the function gives it a target, so the query "x" serves only to find it.
  const [app] = appsWithNativeSurface((found) => commandSurfaceTarget(found, "x"));
  const slot = (query: string) => app && <NativeSurfaceSlot app={app} target={commandSurfaceTarget(app, query)} />;
  // The spaces and the control character are gone from the query the app receives, which is plain
  // "frost".
  const { rerender } = render(slot(" frost\u0007 "));
  const frame = await screen.findByTitle<HTMLIFrameElement>("Diary app");
  const { posted, say } = speakFor(frame);
  say({ id: 1, method: "ui/initialize", params: { protocolVersion: "2026-01-26", appCapabilities: {} } });
  expect(posted.mock.lastCall?.[0]).toMatchObject({ result: { hostContext: { surface: { query: "frost" } } } });
  say({ method: "ui/notifications/initialized" });
  // Still the one reply to the initialize request: the query was in it, so the notice needs no
  // further message.
  expect(posted).toHaveBeenCalledOnce();
  rerender(slot("frost in may"));
  expect(posted.mock.lastCall?.[0]).toMatchObject({
    method: "ui/notifications/host-context-changed",
    params: { surface: { query: "frost in may" } },
  });
  // What it draws would be illegible in the other theme's colours.
  await act(async () => void document.documentElement.classList.add("dark"));
  expect(posted.mock.lastCall?.[0]).toMatchObject({ params: { theme: "dark" } });
  document.documentElement.classList.remove("dark");
  // The very same element, so neither the new query nor the theme loaded the app again.
  expect(screen.getByTitle("Diary app")).toBe(frame);
});

it("shows beside a task the apps that ask for it, and tells them which task it is", async () => {
  answerWithDiary("task.inspector", ["diary", "knowledge"]);
  // Makes a new task object on each call, equal to the last but not the same, as a fresh read of
  // the task would.
  const strip = () => <TaskInspectorSurfaces task={{ id: "t1", key: "TASK-1" }} />;
  const { rerender } = render(strip());
  expect(screen.queryByTestId("task-inspector-surface")).toBeNull();
  await act(refreshEnabledApps);
  const { posted, say } = speakFor(await screen.findByTitle<HTMLIFrameElement>("Diary app"));
  // Knowledge is enabled as well, but only the diary names task.inspector among its targets.
  expect(screen.queryByTitle("Knowledge app")).toBeNull();
  say({ id: 1, method: "ui/initialize", params: { protocolVersion: "2026-01-26", appCapabilities: {} } });
  expect(posted.mock.lastCall?.[0]).toMatchObject({
    result: {
      hostContext: {
        surface: { target: "task.inspector", app: { id: "diary", name: "Diary" }, task: { id: "t1", key: "TASK-1" } },
      },
    },
  });
  // The task is read again all the time; the talk goes on.
  rerender(strip());
  say({ method: "ui/notifications/initialized" });
  // The reply shows that the handshake from before the rerender still holds; a restarted session
  // would want a new initialize first.
  say({ id: 2, method: "ping" });
  expect(posted.mock.lastCall?.[0]).toMatchObject({ id: 2, result: {} });
});

it("removes the frame of a widget that floods it, and says why", async () => {
  engine.answer([{ json: { resource } }]);
  render(widget('[{"title":"Frost"}]'));
  const frame = await screen.findByTitle<HTMLIFrameElement>("Knowledge app");
  // The data is no valid request, yet it counts: the limit is on messages of any kind, and 100 at
  // once are well over 60.
  const flood = new MessageEvent("message", { data: {}, source: frame.contentWindow, origin: "null" });
  act(() => {
    for (let count = 0; count < 100; count++) window.dispatchEvent(flood);
  });
  expect(screen.queryByTitle("Knowledge app")).toBeNull();
  expect(screen.getByRole("status").textContent).toContain("message rate exceeded 60 per 10 seconds.");
});

// The reasons in turn: a fixed sentence for 404, the engine's own error text where there is one,
// the bare status where there is none, and html that no longer fits its digest.
it.each([
  [{ status: 404 }, "This app does not publish a signed UI."],
  [{ status: 502, json: { error: "The broker sleeps." } }, "The broker sleeps."],
  [{ status: 500 }, "The MCP App broker returned HTTP 500."],
  [{ json: { resource: { ...resource, html: "<p>ho</p>" } } }, "failed its client integrity check."],
])("shows the raw result where the screen answers %o", async (answer, reason) => {
  engine.answer([answer]);
  render(widget('[{"title":"Frost"}]'));
  await waitFor(() => expect(screen.getByRole("status").textContent).toContain(reason));
  cleanup();
});

const suggestion = {
  ...{ ok: true, kind: "app_suggestion", app_id: "diary", name: "Frost\n diary", reason: "Cold.", tool_count: 1 },
  publisher: { id: "kellerwart", verified: true },
  alternatives: ["diary", "a", "a", "b c", "b", "c", "d"].map((id) => ({ app_id: id, name: id })),
};

// Each change alone spoils a suggestion that is otherwise good: an unverified publisher, an id of
// 129 characters, a blank reason, an app id with a space, and "true" as text instead of a boolean.
it.each([
  { publisher: { id: "kellerwart", verified: false } },
  { publisher: { id: "k".repeat(129), verified: true } },
  { reason: " " },
  { app_id: "a b" },
  { ok: "true" },
])("shows no suggestion with %o", (change) => {
  // Given as JSON text here and as an object in the next test; the parser takes both.
  expect(parseAppSuggestion(JSON.stringify({ ...suggestion, ...change }))).toBeNull();
});

const Where = () => <output>{JSON.stringify(useLocation())}</output>;

it("offers a suggested app to those who can add or open it", () => {
  const parsed = parseAppSuggestion(suggestion)!;
  // Of the seven, the suggested app itself, the second "a" and the malformed "b c" drop out. That
  // leaves a, b, c and d, cut to three.
  expect(parsed.alternatives.map(({ appId }) => appId)).toEqual(["a", "b", "c"]);
  const show = (installed: boolean, canAdd: boolean) => {
    cleanup();
    render(
      <MemoryRouter>
        <AppSuggestionCard suggestion={{ ...parsed, installed }} agentName="" canAdd={canAdd} />
        <Where />
      </MemoryRouter>,
    );
  };
  // Who may not add still sees the card, with its button disabled. The empty agent name becomes
  // "Agent".
  show(false, false);
  expect(screen.getByRole("button", { name: "Review & add" })).toHaveProperty("disabled", true);
  expect(screen.getByText("1 tool · Suggested by Agent")).toBeDefined();
  show(false, true);
  fireEvent.click(screen.getByRole("button", { name: "Review & add" }));
  // The output element has the role "status" and prints the location, so the app to review is
  // found in the router's state or address.
  expect(screen.getByRole("status").textContent).toContain('"reviewAppId":"diary"');

  setUserData({ id: "u", name: "Bo", email: "bo@test.example", role: "user" });
  const opened = vi.fn();
  window.addEventListener("qor:open-app", opened, { once: true });
  // Opening an installed app does not need the right to add. It sets the hash to the chat and
  // sends one event.
  show(true, false);
  fireEvent.click(screen.getByRole("button", { name: "Open app" }));
  expect([window.location.hash, opened.mock.calls.length]).toEqual(["#/chat", 1]);
});
