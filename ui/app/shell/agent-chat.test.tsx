/*
 * Tests how a first message finds its way into an agent's home conversation, with the real shell
 * model and chat over a fake engine. A small Shell component owns the active agent and hands the
 * model's shell out to the tests. They set the engine's answers with answerHome, open the agent
 * and send a text with openAndSay, then read the page and the bodies of the recorded requests. The
 * cases cover a failing, late, hanging and absent home conversation.
 */
import type { AgentConfig } from "@core";
import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { type Answering, held, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";
import type { ShellModel } from "./model/use-shell-model";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
installFakeHost();
/**
 * Loaded after the engine's address and the host are in place, which static imports would precede.
 */
const { clearUserAuth } = await import("../../core/session");
const { AgentChat } = await import("./agent-chat");
const { useShellModel } = await import("./model/use-shell-model");

const ALMANAC: AgentConfig = { id: "agt_1", slug: "almanac", name: "Almanac" };
const HOME = { json: { home: { agent_slug: "almanac", conversation_id: "home_almanac" } } };
const user = userEvent.setup();
/**
 * Set anew on every render of Shell, so a test that calls it gets the functions of the latest
 * render.
 */
let shell: ShellModel["shell"];

/**
 * Draws nothing until an agent is chosen, so a test has to call shell.openAgent before it can find
 * the message box.
 */
function Shell() {
  const [activeAgent, onAgentSelect] = useState<AgentConfig | null>(null);
  const ignore = () => {};
  const agentList = { isAwaited: false, failed: false, reload: ignore };
  const props = { agents: [ALMANAC], activeAgent, onAgentSelect, onAgentUpdated: ignore, onChannelRead: ignore };
  const model = useShellModel({ ...props, agentList, channelUnreads: {}, activityUnread: 0 }, "new");
  shell = model.shell;
  return activeAgent && <AgentChat model={model} agent={activeAgent} skin="new" />;
}

/**
 * Sets how the engine answers from now on; a test calls it again to change its mind midway. The
 * home request is matched first, then the history of home_almanac, then a POST under /api/chat/;
 * whatever else is asked gets an empty answer. Without a chat answer of its own, a turn is
 * answered with a short stream that says "Noted."
 */
const answerHome = (home: ReturnType<Answering>, chat?: ReturnType<Answering>) =>
  engine.answer(({ path, method }) => {
    if (path.endsWith("/home-conversation")) return home;
    if (path.includes("/home_almanac/messages"))
      return { json: { messages: [{ id: "m1", role: "user", content: "The van is blue" }] } };
    if (!path.startsWith("/api/chat/") || method !== "POST") return {};
    if (chat) return chat;
    const events = [
      { type: "text-start", id: "t" },
      { type: "text-delta", id: "t", delta: "Noted." },
      { type: "finish" },
    ];
    // Server-sent events: a data line and then a blank line, which ends the event.
    const text = events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join("");
    return { text, headers: { "content-type": "text/event-stream" } };
  });

/**
 * The parsed bodies of the requests under /api/chat/, in the order they arrived. Each such request
 * must have a JSON body, or the parsing throws.
 */
const turns = () =>
  engine.requests.flatMap(({ path, body }) => (path.startsWith("/api/chat/") ? [JSON.parse(body)] : []));
const sentTo = () => turns().map(({ conversationId }) => conversationId);

/**
 * The step given as before runs once the agent is open and before anything is typed, which is
 * where a test can change the engine's answers or start a new chat.
 */
const openAndSay = async (text: string, before: () => unknown = () => {}) => {
  render(<Shell />);
  act(() => shell.openAgent(ALMANAC));
  await act(async () => before());
  await user.click(await screen.findByRole("textbox", { name: /^Message to/ }));
  await user.paste(text);
  await user.keyboard("{Enter}");
};

beforeEach(clearUserAuth);

it.each([
  ["a broken line", "drop"],
  ["an engine that is just starting", { status: 502 }],
] as const)(
  "keeps a first message for the agent's home conversation behind %s, and shows it below what was said there",
  async (_what, failure) => {
    answerHome(failure);
    await openAndSay("And the boat?");
    // The failed search for the home conversation offers a retry, and no turn has gone out: the
    // message waits instead of starting another conversation.
    const retry = await screen.findByRole("button", { name: "Retry" });
    expect(sentTo()).toEqual([]);
    answerHome(HOME);
    await user.click(retry);
    await screen.findByText("Noted.");
    await screen.findByText("The van is blue");
    // The history arrives after the user has written, yet must stand above the message, with the
    // reply below both.
    expect(document.body.textContent).toMatch(/The van is blue.*And the boat\?.*Noted\./);
    expect(sentTo()).toEqual(["home_almanac"]);
    // The agent answers in the light of what was said before.
    expect(JSON.stringify(turns()[0].messages)).toMatch(/The van is blue.*And the boat\?/);
    // The conversation that was found is remembered under the agent's slug.
    expect(JSON.parse(localStorage.getItem("qor:agentConvIds") ?? "")).toEqual({ almanac: "home_almanac" });
  },
);

it("sends a first message as soon as any request for the agent's home conversation is answered", async () => {
  const first = held();
  // Holds back the answer to the first request. The step below waits until that request has
  // reached the engine and then lets later ones hang, so the id can come from nowhere but the
  // first answer, released after the message was sent.
  answerHome({ ...HOME, after: first.until });
  await openAndSay("And the boat?", async () => {
    await waitFor(() => expect(engine.requests.some(({ path }) => path.endsWith("/home-conversation"))).toBe(true));
    answerHome("hang");
  });
  first.release();
  await screen.findByText("Noted.");
  await screen.findByText("The van is blue");
  expect(sentTo()).toEqual(["home_almanac"]);
});

// The last column is the number of turns the engine has received when the user stops. With the
// home request hanging it is 0 and "Retry" is offered; with the home found and the chat hanging it
// is 1 and "Regenerate" is offered.
it.each([
  ["the agent's conversation is there", "hang", "Retry", 0],
  ["the agent has heard it", HOME, "Regenerate", 1],
] as const)("keeps a message whose user stops it before %s", async (_what, home, offered, sent) => {
  answerHome(home, "hang");
  await openAndSay("And the boat?");
  await waitFor(() => expect(turns()).toHaveLength(sent));
  await user.click(await screen.findByTitle("Stop this run"));
  await screen.findByRole("button", { name: offered });
  // Unmounts everything and starts over, so the text can come back only if it was kept outside the
  // components' state.
  cleanup();
  render(<Shell />);
  act(() => shell.openAgent(ALMANAC));
  const box = await screen.findByRole<HTMLTextAreaElement>("textbox", { name: /^Message to/ });
  await waitFor(() => expect(box.value).toBe("And the boat?"));
});

// Two ways to go on without a home conversation: a 404 means there is none to wait for, and
// startEpisode gives up the wait while that request still hangs. In both the turn goes out under
// an id that begins with conv_.
it.each([
  ["an engine without home conversations", { status: 404 }, () => {}],
  ["whoever asked for a new chat", "hang", () => shell.startEpisode()],
] as const)("begins a conversation for %s", async (_who, home, before) => {
  answerHome(home);
  await openAndSay("Hello", before);
  await screen.findByText("Noted.");
  await waitFor(() => expect(sentTo()).toEqual([expect.stringMatching(/^conv_/)]));
});
