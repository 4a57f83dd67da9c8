/*
 * Runs the shell's model and its history as hooks, without screens, against a fake engine that
 * answers requests and a fake host that pushes connection changes. A test opens a shell, moves it
 * by the model's methods, by window events or by what lies in storage, and compares one short text
 * that says what is on screen. What the modules remember outlives a shell that is closed, so
 * opening a second one in the same test shows what is restored. A reload or a crash is acted out
 * with the pagehide event, a changed clock and cleared storage.
 */
import type { AgentConfig } from "@core";
import { act, fireEvent, render, renderHook, screen, waitFor } from "@testing-library/react";
import { createElement, useState } from "react";
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";
import { installFakeHost } from "../../../core/session/testing/fake-host";

const engine = await startFakeEngine();
// The address and the host have to be in place before the modules below run. Static imports would
// be hoisted above these lines, which is why the modules are awaited here instead.
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
const host = installFakeHost();
const { ToastHost } = await import("../../../core/look");
const { clearUserAuth, logoutUser } = await import("../../../core/session");
const { makeHandoffId } = await import("../../../core/stores");
const { setOpenChannel } = await import("../../../channels/realtime/channel-on-screen");
const { rememberConversation } = await import("./agent-conversations");
const { followPage } = await import("./page-trace");
const { useShellHistory } = await import("./use-shell-history");
const { useShellModel } = await import("./use-shell-model");

/**
 * The id differs from the slug, so code that mixes up the two does not pass by chance.
 */
const agentOf = (slug: string): AgentConfig => ({ id: `id-${slug}`, slug, name: slug });
const almanac = agentOf("almanac");
const dispatch = agentOf("dispatch");
const channelOf = (slug: string) => ({ id: `ch_${slug}`, slug, name: slug, is_member: 1 });
const CHANNELS = ["lab", "office", "orders"].map(channelOf);
const [lab, office, orders] = CHANNELS;

/** The shell without its screens. */
function openShell(first: AgentConfig[] = [almanac, dispatch]) {
  // The hook keeps the active agent in its own state, as the parent of a shell would, while agents
  // and unread counts come in as props that a test can change later.
  const { result, rerender, unmount } = renderHook(
    ({ agents, channelUnreads }) => {
      // Each shell begins with the orchestrator. A test that ends at "Ossen" therefore shows
      // either that nothing was restored or that the shell went back there.
      const [activeAgent, onAgentSelect] = useState<AgentConfig | null>(agentOf("ossen-orchestrator"));
      const ignore = () => {};
      const agentList = { isAwaited: false, failed: false, reload: ignore };
      const props = { agents, activeAgent, onAgentSelect, onAgentUpdated: ignore, onChannelRead: ignore, agentList };
      const model = useShellModel({ ...props, channelUnreads, activityUnread: 0 }, "new");
      // The history is built on the model of the same render, so that going back acts on the
      // selection which the tests read.
      return { ...model, history: useShellHistory(model) };
    },
    { initialProps: { agents: first, channelUnreads: {} } },
  );
  return {
    // A getter, because each render replaces result.current. A value copied once would go on
    // showing the first render.
    get current() {
      return result.current;
    },
    // Replaces the list of agents and empties the unread counts; the active agent stays, since it
    // is state and not a prop.
    list: (agents: AgentConfig[]) => rerender({ agents, channelUnreads: {} }),
    count: (channelUnreads: Record<string, number>) => rerender({ agents: first, channelUnreads }),
    close: unmount,
  };
}

type Shell = ReturnType<typeof openShell>;
/**
 * Ossen is asked for first, because it can cover a view whose channel is still selected. Outside
 * the channels the text holds view, agent and conversation: "home dispatch null" is the agent
 * dispatch with no conversation open.
 */
const shown = ({ current }: Shell) => {
  const { view, channel, conversationId } = current.shell.selection;
  if (current.isOssenShown) return "Ossen";
  return view === "channels" ? channel?.channel.slug : `${view} ${current.activeAgent?.slug} ${conversationId}`;
};
/**
 * Wrapped in act, so the state changes that a listener makes at once are rendered before the next
 * line looks.
 */
const emit = (name: string, detail: unknown) => act(() => window.dispatchEvent(new CustomEvent(name, { detail })));

// Makes each test begin without a place remembered from the one before, and with an engine that
// knows three channels. Whatever else is asked for gets a 404, home conversations and direct
// messages included, unless the test sets its own answers.
beforeEach(() => {
  clearUserAuth();
  engine.answer(({ path }) => {
    // Parsing the path cuts off a query, so the comparison below holds with or without one.
    const { pathname } = new URL(path, engine.url);
    if (pathname === "/api/channels") return { json: { channels: CHANNELS } };
    const channel = CHANNELS.find(({ slug }) => pathname === `/api/channels/${slug}`);
    return channel ? { json: { channel } } : { status: 404 };
  });
});

it("keeps the channel that was chosen last, however long another one takes", async () => {
  const shell = openShell();
  await act(async () => {
    // The request for lab is on its way when office is opened from an object at hand. Waiting for
    // the slow one afterwards makes sure that its answer has come before the check, or the test
    // would pass without proving anything.
    const slow = shell.current.shell.openChannelBySlug("lab");
    if (office) shell.current.shell.openChannel(office);
    await slow;
  });
  expect(shown(shell)).toBe("office");
});

it("goes back through channels, and forgets what lay ahead after a new turn", async () => {
  const shell = openShell();
  await waitFor(() => expect(shell.current.known).toHaveLength(3));
  for (const channel of [lab, office, orders]) if (channel) act(() => shell.current.shell.openChannel(channel));
  // From orders one step back to office; orders now lies ahead.
  act(() => shell.current.history.onBack());
  expect([shown(shell), shell.current.history.canForward]).toEqual(["office", true]);

  // Alt and the left arrow may move the cursor while somebody types. The event bubbles up from the
  // text box to the window, and the shell must leave it alone; the same keys sent to the window
  // itself go back to lab.
  const box = document.body.appendChild(document.createElement("textarea"));
  act(() => box.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowLeft", altKey: true, bubbles: true })));
  expect(shown(shell)).toBe("office");
  box.remove();
  act(() => window.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowLeft", altKey: true })));
  expect(shown(shell)).toBe("lab");

  // At lab, both office and orders lie ahead. A view that is opened anew drops them.
  act(() => shell.current.shell.openView("crewline"));
  expect(shell.current.history.canForward).toBe(false);
});

it("is where it was, with the way back, after another screen has taken its place", async () => {
  const before = openShell();
  await waitFor(() => expect(before.current.known).toHaveLength(3));
  for (const channel of [lab, office]) if (channel) act(() => before.current.shell.openChannel(channel));
  act(() => before.current.shell.openViewAlone("crewline"));
  before.close();

  // No page ends here: the second shell finds the place and the list behind it in what the first
  // one left within the same page.
  const shell = openShell();
  expect(shell.current.shell.selection.view).toBe("crewline");
  act(() => shell.current.history.onBack());
  await waitFor(() => expect(shown(shell)).toBe("office"));
  shell.close();
  const again = openShell();
  // Not just the list but also the position in it is kept: the shell stands at office, with
  // crewline still ahead.
  expect([shown(again), again.current.history.canForward]).toEqual(["office", true]);
  act(() => again.current.history.onBack());
  await waitFor(() => expect(shown(again)).toBe("lab"));
});

// The words of the first column also steer the test, which looks at how they begin and end, so
// rewording a row can change what it checks. The times lie on either side of the 30 seconds within
// which a crash counts as caused by the restored place. Only the row that crashed at once loses
// its address as well, because followPage then replaces it with "#/".
it.each([
  ["crashed after a while", 60_000, "lab", "#/files"],
  ["crashed at once, as what it showed may do each time", 5_000, "Ossen", "#/"],
  ["was loaded anew", 5_000, "lab", "#/files"],
  ["was loaded anew by a sign-out", 5_000, "Ossen", "#/files"],
  ["died with its browser", 60_000, "lab", "#/files"],
  ["died with its browser at once", 5_000, "Ossen", "#/files"],
  ["died with its browser by what it came back to", 5_000, "Ossen", "#/files"],
  ["died with its browser and the program", 60_000, "Ossen", "#/files"],
])("a page that %s: after %i ms it begins with %s, at %s", async (how, ms, place, address) => {
  const now = vi.spyOn(Date, "now");
  const endPage = () => window.dispatchEvent(new Event("pagehide"));
  // Ending the page makes the trace module stop following; its state is shared by the tests of
  // this file, and later shells would go on writing traces.
  onTestFinished(() => {
    now.mockRestore();
    endPage();
  });
  // The order counts: followPage reads what the last page left and then writes its own trace, and
  // the shell asks for the lost place after that.
  const begin = () => {
    // Nothing but the window's storage and its address outlives a page.
    clearUserAuth();
    followPage();
    return openShell();
  };
  vi.stubGlobal("qorLaunch", "first");
  const before = begin();
  act(() => lab && before.current.shell.openChannel(lab));
  before.close();
  window.location.hash = "#/files";
  // The sign-out has to come before the end of the page, because the pagehide listener writes back
  // what it still finds in the trace.
  if (how.endsWith("sign-out")) await logoutUser();
  // A page that ends by itself removes the time from its trace. That is why 5 seconds are no crash
  // here, and lab comes back.
  if (how.startsWith("was loaded anew")) endPage();
  // With the window's trace gone, the next page takes itself for the first in this window and
  // turns to the copy in launchStore. A second value of qorLaunch puts that copy out of reach, so
  // even after 60 seconds the shell begins with Ossen.
  if (how.startsWith("died with its browser")) sessionStorage.clear();
  vi.stubGlobal("qorLaunch", how.endsWith("and the program") ? "second" : "first");

  if (how.endsWith("came back to")) {
    // The first return succeeds after 60 seconds and notes lab again with the new time. The clock
    // is moved on from there by 5 seconds, to 65 in all, so the copy is only 5 seconds old and is
    // not used.
    now.mockReturnValue(Date.now() + 60_000);
    const again = begin();
    await waitFor(() => expect(shown(again)).toBe("lab"));
    again.close();
    sessionStorage.clear();
  }

  now.mockReturnValue(Date.now() + ms);
  const after = begin();
  // Only Date.now is replaced, so this timer really waits. It gives late answers time to move the
  // shell, without which the rows that expect Ossen could pass too early.
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)));
  await waitFor(() => expect([shown(after), window.location.hash]).toEqual([place, address]));
});

it("comes back to a channel that nobody could find at first, once there is a connection", async () => {
  const endPage = () => window.dispatchEvent(new Event("pagehide"));
  onTestFinished(() => void endPage());
  followPage();
  const before = openShell();
  act(() => lab && before.current.shell.openChannel(lab));
  before.close();
  endPage();
  clearUserAuth();
  // A 503 does not say that the channel is gone. The place has to be kept until a list arrives
  // that has it, here after the reload.
  engine.answer(() => ({ status: 503 }));
  followPage();
  const after = openShell();
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)));
  expect(shown(after)).toBe("Ossen");
  engine.answer(() => ({ json: { channels: CHANNELS } }));
  act(() => after.current.lists.channels.reload());
  await waitFor(() => expect(shown(after)).toBe("lab"));
});

it("is where it was from the first moment on, before somebody types to Ossen", () => {
  const endPage = () => window.dispatchEvent(new Event("pagehide"));
  onTestFinished(() => void endPage());
  followPage();
  const before = openShell();
  act(() => before.current.shell.openAgent(dispatch));
  before.close();
  endPage();
  clearUserAuth();
  followPage();
  // Checked without waiting: the agent must be there after the first render, or the first words
  // typed would go to Ossen.
  expect(shown(openShell())).toBe("home dispatch null");
});

// The first text is no JSON; the other two hold an object where a plain value belongs, and
// readTrace refuses the whole trace for it. A time of 1 is far more than 30 seconds ago, so it is
// not the check for an early crash that drops them.
it.each(["{", '{"since": 1, "shown": {"view": {}}}', '{"since": 1, "shown": {"view": "channels", "channelSlug": {}}}'])(
  "opens where it usually does when %s is what a page left",
  async (left) => {
    onTestFinished(() => void window.dispatchEvent(new Event("pagehide")));
    // Has to be in place before followPage, which reads the trace once and then overwrites it.
    sessionStorage.setItem("qor:running", left);
    clearUserAuth();
    followPage();
    const shell = openShell();
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
    expect(shown(shell)).toBe("Ossen");
  },
);

it("does not come back to a channel that was deleted while another screen was there", async () => {
  render(createElement(ToastHost));
  const before = openShell();
  act(() => lab && before.current.shell.openChannel(lab));
  before.close();
  // From here on lab is not found. The second shell begins with the remembered channel, learns
  // that it is gone, says so and falls back to Ossen.
  engine.answer(() => ({ status: 404 }));
  const shell = openShell();
  await screen.findByText("#lab was deleted");
  await waitFor(() => expect(shown(shell)).toBe("Ossen"));
});

it("brings an agent back with its own conversation", () => {
  // Both ids are known before the shell opens, so each agent has its own from the start. Going
  // back and forward must bring agent and conversation together, never one agent with the other's
  // id.
  rememberConversation("almanac", "conv_a");
  rememberConversation("dispatch", "conv_b");
  const shell = openShell();
  act(() => shell.current.shell.openAgent(almanac));
  act(() => shell.current.shell.openAgent(dispatch));
  expect(shown(shell)).toBe("home dispatch conv_b");
  act(() => shell.current.history.onBack());
  expect(shown(shell)).toBe("home almanac conv_a");
  act(() => shell.current.history.onForward());
  expect(shown(shell)).toBe("home dispatch conv_b");
});

it("comes back from a channel to the conversation that has begun meanwhile", () => {
  const shell = openShell();
  act(() => shell.current.shell.openAgent(almanac));
  // The id of a conversation that has just begun is remembered, but the selection does not take it
  // over at once. It appears only on the return from a channel, and a new episode makes the shell
  // forget it again.
  act(() => shell.current.shell.onConversationStarted("conv_new", true));
  act(() => shell.current.shell.openHome());
  expect(shown(shell)).toBe("home almanac null");
  act(() => lab && shell.current.shell.openChannel(lab));
  act(() => shell.current.shell.openHome());
  expect(shown(shell)).toBe("home almanac conv_new");
  act(() => shell.current.shell.startEpisode());
  act(() => lab && shell.current.shell.openChannel(lab));
  act(() => shell.current.shell.openHome());
  expect(shown(shell)).toBe("home almanac null");
});

it("keeps a conversation that has begun before the agent's own one came", async () => {
  engine.answer(() => ({ json: { home: { agent_slug: "almanac", conversation_id: "home_almanac" } } }));
  const shell = openShell();
  act(() => shell.current.shell.openAgent(almanac));
  act(() => shell.current.shell.onConversationStarted("conv_new", true));
  // First the request must have gone out, then the pause lets its answer arrive. Only after that
  // does it mean something that the selection is unchanged and that conv_new, not home_almanac, is
  // stored.
  await waitFor(() =>
    expect(engine.requests.map(({ path }) => path)).toContainEqual(expect.stringMatching(/home-conversation$/)),
  );
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
  expect(shown(shell)).toBe("home almanac null");
  expect(JSON.parse(localStorage.getItem("qor:agentConvIds") ?? "")).toEqual({ almanac: "conv_new" });
});

it("shows Ossen over a channel, and returns from it to the board that was there before", () => {
  const shell = openShell();
  act(() => lab && shell.current.shell.openChannel(lab));
  act(() => shell.current.shell.openView("crewline"));
  act(() => shell.current.shell.openOssen());
  expect(shown(shell)).toBe("Ossen");
  // Ossen counts as a place of its own, so one step back leads to crewline and not on to lab.
  act(() => shell.current.history.onBack());
  expect(shell.current.shell.selection.view).toBe("crewline");
});

it("goes home when the open channel is left, and stays when it is another one", () => {
  const shell = openShell();
  act(() => lab && shell.current.shell.openChannel(lab));
  // The event names its channel. Office is not the open one, so nothing moves; the same event for
  // lab closes it.
  emit("qor:channel-left", { slug: "office" });
  expect(shown(shell)).toBe("lab");
  emit("qor:channel-left", { slug: "lab" });
  expect(shown(shell)).toBe("Ossen");
});

it("lets a new member into the channel, unless they have gone on meanwhile", async () => {
  const shell = openShell();
  // The channel is opened as a reader sees it. The event for lab has it loaded again, and the
  // engine's usual answer makes the user a member, while office, which is not open, must not even
  // be asked for.
  act(() => lab && shell.current.shell.openChannel({ ...lab, is_member: 0 }));
  emit("qor:channel-joined", { slug: "office" });
  emit("qor:channel-joined", { slug: "lab" });
  await waitFor(() => expect(shell.current.shell.selection.channel?.channel.is_member).toBe(1));
  expect(shown(shell)).toBe("lab");
  expect(engine.requests.some(({ path }) => path.startsWith("/api/channels/office"))).toBe(false);
});

// The third column holds what differs in the engine's answer for lab; null stands for a channel
// that is not found. The last is the membership expected afterwards, undefined where no channel is
// selected any more.
it.each([
  ["still shows a channel whose connection was lost", { is_member: 1 }, "lab", 1],
  ["shows as a reader would see it a channel that somebody took the user out of", { is_member: 0 }, "lab", 0],
  ["leaves a channel that was archived", { status: "archived" }, "Ossen", undefined],
  ["leaves a channel that was deleted", null, "Ossen", undefined],
])("%s", async (_, change, place, isMember) => {
  const shell = openShell();
  act(() => lab && shell.current.shell.openChannel(lab));
  engine.answer(({ path }) => {
    if (!path.endsWith("/lab")) return { json: {} };
    return change ? { json: { channel: { ...lab, ...change } } } : { status: 404 };
  });
  // Counted after the channel was opened, so that requests from before the connection was lost
  // stay out of the comparison.
  const before = engine.requests.length;
  // The pattern takes paths that end with a channel's name: "/api/channels/lab" fits, while the
  // plain list and anything below a channel do not.
  const asked = () => engine.requests.slice(before).filter(({ path }) => /channels.\w+$/.test(path));
  for (const slug of ["office", "lab"]) act(() => host.push("onConnectionChange", { slug, connected: false }));
  await waitFor(() => expect(asked()).toMatchObject([{ path: "/api/channels/lab" }]));
  // In the first row nothing visible changes, so the check could pass before the answer has come.
  // The short wait prevents that.
  await act(() => new Promise((resolve) => setTimeout(resolve, 20)));
  await waitFor(() => {
    expect(shown(shell)).toBe(place);
    expect(shell.current.shell.selection.channel?.channel.is_member).toBe(isMember);
  });
});

it("lets the user write in a channel that they were let into while their line was dead", async () => {
  const shell = openShell();
  act(() => lab && shell.current.shell.openChannel({ ...lab, is_member: 0 }));
  // Both events name office although lab is the open channel. Once the line is back, lab is loaded
  // again all the same, and the membership of 1 arrives with it.
  act(() => host.push("onConnectionChange", { slug: "office", connected: false }));
  act(() => host.push("onConnectionChange", { slug: "office", connected: true }));
  await waitFor(() => expect(shell.current.shell.selection.channel?.channel.is_member).toBe(1));
});

it("shows the new channel that has the name of a deleted one, once the line is back", async () => {
  const shell = openShell();
  // Same name, other id: the engine knows lab as ch_lab. The shell has to take over the channel
  // that it is given, not merely see that the name still exists.
  act(() => lab && shell.current.shell.openChannel({ ...lab, id: "deleted" }));
  act(() => host.push("onConnectionChange", { slug: "lab", connected: false }));
  await waitFor(() => expect(shell.current.shell.selection.channel?.channel.id).toBe(lab?.id));
});

it("gives back what was half written in a channel that somebody archives", async () => {
  const shell = openShell();
  act(() => lab && shell.current.shell.openChannel(lab));
  // Stands in for the view of the channel, which is not rendered here. The listener below clears
  // it again as soon as the channel is left.
  setOpenChannel("lab");
  localStorage.setItem("channel-draft:lab", "Half of a long answer");
  engine.answer(() => ({ json: { channel: { ...lab, status: "archived" } } }));
  // The view goes with the channel.
  window.addEventListener("qor:channel-left", () => setOpenChannel(null), { once: true });
  act(() => host.push("onConnectionChange", { slug: "lab", connected: false }));
  const dialog = await screen.findByRole("dialog", { name: "Your message was not sent" });
  expect(dialog.textContent).toContain("#lab was archived. What you wrote:\n\nHalf of a long answer");
  // Drafts are looked through when a shell starts, so this one must not stay behind for the tests
  // that follow.
  localStorage.clear();
});

it("loads the lists again for a message in a conversation that they do not have, once", async () => {
  const shell = openShell();
  const listed = () => engine.requests.filter(({ path }) => path.startsWith("/api/dms")).length;
  engine.answer(({ path }) => ({ json: path.startsWith("/api/dms") ? { dms: [] } : { channels: CHANNELS } }));
  await waitFor(() => expect(shell.current.dms).toEqual([]));
  const before = listed();
  engine.answer(({ path }) => ({
    json: path.startsWith("/api/dms") ? { dms: [channelOf("dm-1")] } : { channels: [] },
  }));
  // The count for dm-1 belongs to a conversation that no list has yet, which makes the shell load
  // them again. The name "archived" is in neither answer.
  shell.count({ lab: 1, "dm-1": 1, archived: 2 });
  await waitFor(() => expect(shell.current.dms).toHaveLength(1));
  // Higher counts for a name that stays unknown must not load the lists once more, or every
  // message there would cause requests. The total is therefore exactly one above the count from
  // before.
  shell.count({ lab: 2, "dm-1": 2, archived: 3 });
  await act(async () => undefined);
  expect(listed()).toBe(before + 1);
});

it("opens the channel that was asked for before the shell was there", async () => {
  sessionStorage.setItem("qor:pendingChannel", "orders");
  sessionStorage.setItem("qor:pendingMessage", "cmsg_1");
  const shell = openShell();
  // The wishes are taken out of the storage right away, before the channel has loaded, so a later
  // shell does not follow them a second time.
  expect({ ...sessionStorage }).toEqual({});
  await waitFor(() => expect(shown(shell)).toBe("orders"));
  expect(shell.current.shell.selection.channel?.messageId).toBe("cmsg_1");
});

it("says so when a link leads to a channel that the user can't open, and stays", async () => {
  render(createElement(ToastHost));
  const shell = openShell();
  const before = shown(shell);
  // The engine answers 404 for this name. The user gets a message, and the screen stays as it was.
  emit("qor:select-channel", { slug: "secret" });
  await screen.findByText(/^#secret could not be opened/);
  expect(shown(shell)).toBe(before);
});

it("says so when a link leads to an agent or a conversation that is gone, and opens the agent's own chat", async () => {
  render(createElement(ToastHost));
  const shell = openShell();
  const before = shown(shell);
  // The agents are still listed while everything else is not found, so a missing conversation can
  // be told apart from a missing agent.
  const answer = (agents: AgentConfig[]) =>
    engine.answer(({ path }) => (path.startsWith("/api/user/agents") ? { json: { agents } } : { status: 404 }));
  answer([almanac, dispatch]);
  emit("qor:navigate-agent-conversation", { slug: "nobody", conversationId: "conv_1" });
  await screen.findByText(/^@nobody could not be opened/);
  expect(shown(shell)).toBe(before);
  expect({ ...sessionStorage }).toEqual({});

  // The agent exists but its conversation does not: the shell says so and then shows the agent
  // with no conversation open.
  emit("qor:navigate-agent-conversation", { slug: "almanac", conversationId: "conv_gone" });
  await screen.findByText(/^This conversation with almanac could not be opened/);
  await waitFor(() => expect(shown(shell)).toBe("home almanac null"));
  // A conversation that is still to begin is none that is gone.
  emit("qor:navigate-agent-conversation", { slug: "dispatch", conversationId: makeHandoffId("x") });
  // The engine would answer 404 for this id as well. After the pause it must still be selected,
  // which shows that an id made by makeHandoffId is not taken for one that is gone.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
  expect(shown(shell)).toMatch(/^home dispatch lib-/);
});

it("finds what was open before a screen without a shell, unless that asked for something else or nobody is signed in", async () => {
  const first = openShell();
  act(() => first.current.shell.onOssenStarted("conv_o"));
  act(() => lab && first.current.shell.openChannel(lab));
  first.close();
  const second = openShell();
  expect(shown(second)).toBe("lab");
  // What was open with Ossen is remembered next to the channel that covers it.
  expect(second.current.shell.selection.ossen.conversationId).toBe("conv_o");
  act(() => second.current.shell.openAgent(dispatch));
  second.close();
  const third = openShell();
  expect(shown(third)).toBe("home dispatch null");
  third.close();
  // A channel that was asked for meanwhile wins over the remembered agent. After clearUserAuth
  // nothing is remembered, and the last shell begins with Ossen.
  sessionStorage.setItem("qor:pendingChannel", "orders");
  const fourth = openShell();
  await waitFor(() => expect(shown(fourth)).toBe("orders"));
  fourth.close();
  clearUserAuth();
  expect(shown(openShell())).toBe("Ossen");
});

it("keeps a link to an agent until the agent is listed", () => {
  const shell = openShell([almanac]);
  // An id of 65 characters is refused and leaves nothing behind. The valid link after it waits in
  // the storage, since its agent is not in the list yet.
  emit("qor:navigate-agent-conversation", { slug: "dispatch", conversationId: "c".repeat(65) });
  expect({ ...sessionStorage }).toEqual({});
  emit("qor:navigate-agent-conversation", { slug: "dispatch", conversationId: "conv_1", messageId: "m1" });
  expect(sessionStorage.getItem("qor:pendingAgentSlug")).toBe("dispatch");
  shell.list([almanac, dispatch]);
  expect(shown(shell)).toBe("home dispatch conv_1");
  // The waiting link has been used up. What remains is the message to scroll to, which is left for
  // the chat to pick up.
  expect({ ...sessionStorage }).toEqual({ "qor:pendingChatScroll": '{"conv":"conv_1","msg":"m1"}' });
});

it("adopts an agent's home conversation unless the user has moved on", async () => {
  const shell = openShell();
  engine.answer(({ path }) => {
    // The path begins with a slash, so the first part of the split is empty and the agent's slug
    // is at index 4.
    const slug = path.split("/")[4] ?? "";
    return { json: { home: { agent_slug: slug, conversation_id: `home_${slug}` } } };
  });
  act(() => shell.current.shell.openAgent(almanac));
  // Opened before the answer for almanac can arrive. That answer must neither change the screen
  // nor put an id for almanac into the storage.
  act(() => shell.current.shell.openAgent(dispatch));
  await waitFor(() => expect(shown(shell)).toBe("home dispatch home_dispatch"));
  expect(JSON.parse(localStorage.getItem("qor:agentConvIds") ?? "")).toEqual({ dispatch: "home_dispatch" });
  // A new conversation leaves the home conversation, so the selection is empty at once, and the
  // engine is asked for a new episode of it.
  act(() => shell.current.shell.startConversation());
  expect(shown(shell)).toBe("home dispatch null");
  await waitFor(() =>
    expect(engine.requests.map(({ path }) => path)).toContainEqual(
      expect.stringMatching(/dispatch\/home-conversation\/episodes$/),
    ),
  );
});

it("gives back after a start what was begun in channels that none of the user's lists has any more", async () => {
  // Three channels that no list has, each for another reason. The user has lost vault and attic;
  // odd is neither archived nor closed to them, so its draft must not lead to a question.
  const closed: Record<string, object> = {
    vault: { is_member: 0, is_private: true },
    attic: { is_member: 1, status: "archived" },
    odd: { is_member: 1 },
  };
  engine.answer(({ path }) => {
    const { pathname } = new URL(path, engine.url);
    if (pathname === "/api/channels") return { json: { channels: CHANNELS } };
    if (pathname === "/api/dms") return { json: { dms: [] } };
    // What is left after the prefix is taken off must be exactly a name. For gone, as for any
    // deeper path, there is no entry, and the answer is 404.
    const channel = closed[pathname.replace("/api/channels/", "")];
    return channel ? { json: { channel } } : { status: 404 };
  });
  // Drafts of channels, of a thread and of an edited message. The two for gone are shown in one
  // dialog, the channel's own text before that of the thread.
  const begun = {
    "channel-draft:lab": "Still here",
    "channel-draft:odd": "Here, too",
    "channel-draft:thread:gone:m1": "The key",
    "channel-draft:gone": "is under the mat",
    "channel-draft:vault": "A long report",
    "qor:unsent:edit:attic:m1": "What I meant",
  };
  for (const [key, text] of Object.entries(begun)) localStorage.setItem(key, text);
  localStorage.setItem("channel-draft:office", "To those who were here");
  // The stored id for lab is the listed one, so its draft still belongs there. For office the ids
  // differ: the name now belongs to another channel, and the draft counts as written in a deleted
  // one.
  localStorage.setItem("qor:channel-ids", JSON.stringify({ lab: lab?.id, office: "one that had the name before" }));
  openShell();
  const questions: string[] = [];
  for (let count = 1; count <= 4; count++) {
    const dialog = await screen.findByRole("dialog");
    questions.push(dialog.textContent ?? "");
    fireEvent.click(screen.getByRole("button", { name: "Later" }));
    // The questions come one after another. Without waiting for the old dialog to leave the page,
    // the next round could find the same one again.
    await waitFor(() => expect(dialog.isConnected).toBe(false));
  }
  // Sorted, so the test does not depend on the order in which the channels are asked about.
  expect(questions.toSorted()).toEqual([
    expect.stringContaining("#gone was deleted. What you wrote:\n\nis under the mat\n\nThe key"),
    expect.stringContaining("#attic was archived. What you wrote:\n\nWhat I meant"),
    expect.stringContaining("#office was deleted. What you wrote:\n\nTo those who were here"),
    expect.stringContaining("You are no longer a member of #vault. What you wrote:\n\nA long report"),
  ]);
  // "Later" throws nothing away: every text in the object above still lies under its key.
  expect({ ...localStorage }).toMatchObject(begun);
});

it("gives the keyboard back to the message box of what is open already when its row is pressed", () => {
  const page = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => page.remove());
  // The row lies outside the main area and the message box inside it, so the focus has to cross
  // from one to the other.
  page.innerHTML = `<button>Row</button><main><div class="composer"><textarea></textarea></div></main>`;
  const [row, box] = [page.querySelector("button"), page.querySelector("textarea")];
  // As after a press of the mouse.
  if (row) Object.assign(row, { matches: () => false });
  const shell = openShell();
  // Done once for an agent and once for Ossen. The first call opens it; the second finds it open
  // already, and that is the one which must move the focus from the row into the message box.
  for (const open of [() => shell.current.shell.openAgent(dispatch), () => shell.current.shell.openOssen()]) {
    act(open);
    row?.focus();
    act(open);
    expect(document.activeElement).toBe(box);
  }
  shell.close();
});
