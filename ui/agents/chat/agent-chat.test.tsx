/*
 * Drives the whole conversation component against a fake engine, and judges it by what stands on
 * the screen and by the requests that came in. A test first says how the engine answers, then
 * opens a conversation, acts as its user, and reads the turns back from the engine's log. One
 * engine serves the whole file, and its address has to be set before the modules under test are
 * loaded. Unmounting and opening again stands for a look elsewhere, and a focus event on the
 * window for a user who comes back. Answers often read arrays that a test changes later, which is
 * how something happens on another machine.
 */
import type { AgentConfig } from "@core";
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, onTestFinished, vi } from "vitest";
import { type Answering, type EngineAnswer, held, startFakeEngine } from "../../core/session/testing/fake-engine";
import { tokenOf } from "../../core/session/testing/fake-host";

/**
 * Awaited at the top of the module, because the address is known once the engine runs.
 */
const engine = await startFakeEngine();
// Has to stand before the imports below, so that the address is in place when their modules are
// evaluated.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Dynamic on purpose of order: static imports are evaluated before the first statement of a
 * module, hence before the address above is set.
 */
const { clearUserAuth, setUserToken, stageChatPrefill, ToastHost } = await import("@core");
const { AgentConversation } = await import("./agent-conversation");
const { setViewContext } = await import("../view-context");
const { missionSlot } = await import("../mission-slot");
afterAll(engine.stop);

/**
 * Has a model where the other agent has none, so a test can see that the first turn carries it.
 */
const ALMANAC: AgentConfig = { id: "agt_1", slug: "almanac", name: "Almanac", model: "vantel-llm/default" };
const PORTER: AgentConfig = { id: "agt_2", slug: "porter", name: "Porter" };
const user = userEvent.setup();

/**
 * Writes events as server-sent ones: a data line and an empty line for each, then the end mark.
 * Called with a start event alone it gives a reply that has begun but has neither words nor a
 * finish, which the tests use for a line that broke.
 */
const stream = (...events: object[]): EngineAnswer => ({
  text: [...events.map((event) => JSON.stringify(event)), "[DONE]"].map((data) => `data: ${data}\n\n`).join(""),
  headers: { "content-type": "text/event-stream" },
});

/**
 * Counts through the whole file, so no two replies made by the helper share an id. A test that
 * needs an id works back from the present count.
 */
let replies = 0;
/**
 * The further events come before the text, so tool calls stand above the words in the reply.
 */
const reply = (text: string, ...more: object[]): EngineAnswer =>
  stream(
    { type: "start", messageId: `r${++replies}` },
    ...more,
    { type: "text-start", id: "t" },
    { type: "text-delta", id: "t", delta: text },
    { type: "finish" },
  );

/** Answers the turns in their order; everything else is empty. */
function answerTurns(...answers: ReturnType<Answering>[]) {
  // A POST to the chat takes the next answer off this list. Once it is empty the agent says "…",
  // which some tests look for; uploads get the same id each time.
  const left = [...answers];
  engine.answer(({ path, method }) => {
    if (path === "/api/uploads") return { json: { id: "up_1" } };
    return path.startsWith("/api/chat/") && method === "POST" ? (left.shift() ?? reply("…")) : {};
  });
}

/**
 * The key comes from a header and not from the body. It is put next to the body's fields so that a
 * test can compare both in one go.
 */
const turns = () =>
  engine.requests
    .filter(({ path }) => path.startsWith("/api/chat/"))
    .map(({ body, headers }) => ({ ...JSON.parse(body), key: headers["x-client-request-id"] }));

/**
 * Opens a new chat unless the props say otherwise, as they are spread last. What it gives back is
 * the spy that hears of the conversation's start.
 */
function open(props: Partial<Parameters<typeof AgentConversation>[0]> = {}) {
  const onConversationStarted = vi.fn();
  render(
    <AgentConversation
      config={ALMANAC}
      allAgents={[ALMANAC, PORTER]}
      projectId={null}
      conversationId={null}
      onConversationStarted={onConversationStarted}
      {...props}
    />,
  );
  return { onConversationStarted };
}

/**
 * Pastes the words, because typing through user-event would read "{" and "[" as the beginning of a
 * key's name.
 */
const say = async (text: string) => {
  await user.click(screen.getByRole("textbox", { name: /^Message to/ }));
  await user.paste(text);
  await user.keyboard("{Enter}");
};

// Three turns go out in three ways: typed with a mention, by a button under the reply, and by a
// slash command.
it("gives a new conversation one id, and tells with each turn what holds for it", async () => {
  answerTurns(reply("Yes."), reply("More."), reply("Again."));
  const { onConversationStarted } = open();
  await say("@porter can you look?");
  await screen.findByText("Yes.");
  await user.click(screen.getByRole("button", { name: "Explain more" }));
  await screen.findByText("More.");
  await say("/plan tidy up");
  await screen.findByText("Again.");

  const [first, second, third] = turns();
  // None of the engine's answers holds a conversation id, so this one was made on this side: the
  // prefix and 32 hexadecimal digits.
  expect(first.conversationId).toMatch(/^conv_[0-9a-f]{32}$/);
  // Compares all calls, so a second report of the same id would fail too.
  expect(onConversationStarted.mock.calls).toEqual([[first.conversationId]]);
  expect([second.conversationId, third.conversationId]).toEqual([first.conversationId, first.conversationId]);
  // A mention holds for its own turn and plan mode from its command on; neither leaks into the
  // turn between.
  expect([first.mentions, second.mentions]).toEqual([["porter"], undefined]);
  expect([second.planMode, third.planMode]).toEqual([undefined, true]);
  expect(first).toMatchObject({ model: "vantel-llm/default", trigger: "submit-message" });
  expect(first).not.toHaveProperty("agenticMode");
  // The whole history goes along each time. The button's turn carries its own wording, and the
  // command is cut off: "/plan tidy up" arrives as "tidy up".
  expect(third.messages.map(({ parts }: { parts: { text: string }[] }) => parts.at(-1)?.text)).toEqual([
    ...["@porter can you look?", "Yes.", "Explain in more detail", "More.", "tidy up"],
  ]);
});

// Enter has two meanings in the box. While the list is open it must pick, also when the list came
// from the button and not from a typed "@".
it("picks with Enter from a list that was opened by its button, in place of sending half a question", async () => {
  answerTurns();
  open();
  const box = screen.getByRole("textbox", { name: /^Message to/ });
  await user.click(box);
  await user.paste("Half a question to ");
  await user.click(screen.getByRole("button", { name: "Mention agent (@)" }));
  await user.keyboard("{Enter}");
  expect(box).toHaveProperty("value", "Half a question to @porter ");
  // The changed text alone would not show that nothing went out as well.
  expect(turns()).toEqual([]);
});

it("lays out long words of an agent about itself bit by bit, and sends all of a suggestion", async () => {
  answerTurns(reply("Yes."));
  // Ten thousand characters that change between right-to-left and left-to-right at each step,
  // which makes one long run costly to lay out.
  const long = "אa".repeat(5000);
  open({ config: { ...ALMANAC, description: long, welcomeMessage: long, suggestedPrompts: [long] } });
  // The matcher gets the text of single elements, so this fails if one of them holds more than
  // 1000 characters, whatever the sum is.
  expect(screen.queryAllByText((text) => text.length > 1000)).toEqual([]);
  await user.click(screen.getByRole("button", { name: /^אa/ }));
  await screen.findByText("Yes.");
  // What is shown in pieces must still be sent whole, all 10,000 characters of it.
  expect(turns()[0].messages[0].parts.at(-1).text).toBe(long);
});

it("has the next words in its box after a press of the button that sends, which then stops the agent", async () => {
  // The agent doesn't answer, so the turn is still running when the next words are typed.
  answerTurns("hang");
  open();
  const box = screen.getByRole<HTMLTextAreaElement>("textbox", { name: /^Message to/ });
  await user.type(box, "look");
  await user.click(screen.getByRole("button", { name: "Send message" }));
  // Types into whatever has the focus. Were that still the button, the words would be lost, and
  // the space in them would press what has become the button to stop.
  await user.keyboard("and then");
  expect(box.value).toBe("and then");
});

it("leads the keyboard on to the next message after one was left as it was, and after another answer", async () => {
  answerTurns(reply("Yes."), reply("No."));
  open();
  await say("look");
  await screen.findByText("Yes.");
  const box = screen.getByRole("textbox", { name: /^Message to/ });
  await user.click(screen.getByRole("button", { name: "Edit" }));
  // Leaves the editor without a change. The focus is awaited below, since it may move only after
  // the next drawing.
  await user.keyboard("{Escape}");
  await waitFor(() => expect(document.activeElement).toBe(box));
  await user.click(screen.getByRole("button", { name: "Regenerate" }));
  await screen.findByText("No.");
  // The pressed button belongs to the reply that was replaced, so the focus has to go back to the
  // box or it would be lost.
  expect(document.activeElement).toBe(box);
});

it("says which file did not get there, and takes it away", async () => {
  // Refuses the upload for its size; all other requests get an empty answer.
  engine.answer(({ path }) => (path === "/api/uploads" ? { status: 413, json: {} } : {}));
  // The failure is told in a toast, which needs its host on the page beside the conversation.
  render(<ToastHost />);
  open();
  const chooser = document.querySelector<HTMLInputElement>("input[type=file]");
  await user.upload(chooser!, new File(["a,b"], "offsets.csv", { type: "text/csv" }));
  await screen.findByText("Could not upload offsets.csv");
  // The refused file must leave the list, or it would seem to go along with the next message.
  expect(screen.queryByRole("list", { name: "Attached files" })).toBeNull();
});

it("repeats a turn that was lost under its key and with its files, and answers anew under another", async () => {
  answerTurns("drop", reply("Done."), reply("Better."));
  open();
  const chooser = document.querySelector<HTMLInputElement>("input[type=file]");
  await user.upload(chooser!, new File(["a,b"], "offsets.csv", { type: "text/csv" }));
  // The request is awaited before the sign of loading. Looking for the missing sign alone would
  // pass also before the upload had begun.
  await waitFor(() => expect(engine.requests.some(({ path }) => path === "/api/uploads")).toBe(true));
  await waitFor(() => expect(screen.queryByLabelText("Uploading")).toBeNull());
  await say("load this");
  await user.click(await screen.findByRole("button", { name: "Retry" }));
  await screen.findByText("Done.");
  await user.click(screen.getByRole("button", { name: "Regenerate" }));
  await screen.findByText("Better.");

  const [lost, retried, anew] = turns();
  // The three bytes are those of "a,b", and the id is the one that the fake upload gave.
  const file = { id: "up_1", name: "offsets.csv", mimeType: "text/csv", sizeBytes: 3 };
  expect([lost.attachments, retried.attachments]).toEqual([[file], [file]]);
  expect(screen.queryByText("offsets.csv")).toBeNull();
  // A retry is the same turn again and bears the same key; another answer is a new turn and needs
  // a key of its own.
  expect(retried.key).toBe(lost.key);
  expect(anew.key).not.toBe(lost.key);
  // Two replies were made here, so the last count belongs to "Better." and the one before it to
  // "Done.", which is the reply that the new turn names as the one to replace.
  expect([retried.trigger, anew.trigger, anew.messageId]).toEqual([
    ...["regenerate-message", "regenerate-message", `r${replies - 1}`],
  ]);
  // The replaced answer is kept as a version, and can be led back to without asking the engine.
  await user.click(screen.getByRole("button", { name: "Previous version" }));
  expect(screen.getByText("Done.")).toBeDefined();
});

it("shows calls by what they are, and answers a question with the next turn", async () => {
  // The three events of one call in the order of a real stream: it begins, its input is complete,
  // its result is there.
  const call = (id: string, toolName: string, output: unknown) => [
    { type: "tool-input-start", toolCallId: id, toolName },
    { type: "tool-input-available", toolCallId: id, toolName, input: { hours: 8 } },
    { type: "tool-output-available", toolCallId: id, output },
  ];
  const payload = { title: "Which first?", type: "choice", options: [{ value: "warm", label: "The warm ones" }] };
  // The first reply holds a plain call and a question. The answer to the question is lost once and
  // arrives at the second try.
  answerTurns(
    reply(
      "Tell me.",
      ...call("c1", "forecast_grid", { "03:00": -1 }),
      ...call("c2", "ask_user", { status: "waiting_for_user", request_id: "ask_1", payload, approval_required: true }),
    ),
    "drop",
    reply("Good."),
  );
  open();
  await say("plan the night");
  // The tool's name is made readable for the button, "forecast_grid" becoming "Forecast Grid", and
  // the result shows after a press.
  await user.click(await screen.findByRole("button", { name: /Forecast Grid/ }));
  expect(screen.getByText(/"03:00": -1/)).toBeDefined();
  await user.click(screen.getByRole("button", { name: "The warm ones" }));
  // It never got there.
  const retry = await screen.findByRole("button", { name: "Retry" });
  // The question must not count as answered while the turn with its answer is lost.
  expect(screen.queryByText(/You answered/)).toBeNull();
  await user.click(retry);
  await screen.findByText("Good.");
  expect(screen.getByText(/You answered/)).toBeDefined();
  // An answer goes out as an ordinary text of the user, in a fixed form with the question's title.
  // It carries the option's value, "warm", and not its label.
  expect(turns()[1].messages.at(-1).parts).toEqual([
    { type: "text", text: '[ask_user response] For "Which first?": warm' },
  ]);
});

it("opens what an agent has made beside the conversation, and shows what only looks like a block", async () => {
  // The tag stands within the reply's text, and from it comes the button that opens the page.
  const page = '<antArtifact identifier="p" type="text/html" title="Frost map"><b>cold</b></antArtifact>';
  answerTurns(reply(`Here: ${page}`), reply("Write [block: to open one. Done."));
  open();
  await say("draw it");
  await user.click(await screen.findByRole("button", { name: /Frost map/ }));
  expect((await screen.findByRole("tab", { name: "Preview" })).getAttribute("aria-selected")).toBe("true");
  await say("and blocks?");
  // The bracket opens something that looks like a block and is never closed. All the words after
  // it must still be there.
  await screen.findByText("Write [block: to open one. Done.");
});

it("says in words why a turn failed", async () => {
  // The expiry is counted in seconds and lies decades ahead, so the session holds during the test.
  setUserToken(tokenOf({ exp: 4e9 }));
  onTestFinished(() => clearUserAuth());
  const offline = { code: "dedicated_host_offline", reason: "went_offline", message: "Its machine sleeps." };
  // The four answers serve two refusals, a stream that breaks off after its start event, and the
  // press of Stop. In the second the details stand as JSON behind a plain prefix, and have to be
  // found in there.
  answerTurns(
    { status: 429, text: "quota used up" },
    { status: 503, text: `HTTP 503 ${JSON.stringify(offline)}` },
    { text: 'data: {"type":"start","messageId":"cut"}\n\n', headers: { "content-type": "text/event-stream" } },
    { json: { stopped: true } },
  );
  open();
  await say("hello");
  // The engine's own "quota used up" is replaced by a sentence for the user.
  expect((await screen.findByRole("alert")).textContent).toContain("rate-limited right now");
  await user.click(screen.getByRole("button", { name: "Retry" }));
  await screen.findByText("Its machine sleeps.");
  expect(screen.getByTestId("host-start").getAttribute("href")).toBe("#/console/agents/agt_1/cockpit");
  await user.click(screen.getByRole("button", { name: "Retry" }));
  // The agent goes on behind a broken line, and may be asked once more only when it has stopped.
  await screen.findByText("Waiting for Almanac’s answer…");
  // As long as the agent may still be at work, a retry would make it do the same thing twice.
  expect(screen.queryByRole("button", { name: "Retry" })).toBeNull();
  await user.click(screen.getByRole("button", { name: "Stop" }));
  await screen.findByText(/broke off before the reply was complete/);
  screen.getByRole("button", { name: "Retry" });
});

it("shows what is stored, and begins empty when that cannot be had", async () => {
  // Of these five only two are shown: the system's message, the empty one and the one whose
  // content is no string drop out, which leaves m2 and m5.
  const messages = [
    { id: "m1", role: "system", content: "You are" },
    { id: "m2", role: "user", content: "Hello" },
    { id: "m3", role: "assistant", content: "" },
    { id: "m4", role: "assistant", content: { text: "?" } },
    { id: "m5", role: "assistant", content: "Good morning" },
  ];
  engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages } } : {}));
  open({ conversationId: "conv_1" });
  await screen.findByText("Good morning");
  const shown = Array.from(document.querySelectorAll("[data-message-id]"), (one) =>
    one.getAttribute("data-message-id"),
  );
  expect(shown).toEqual(["m2", "m5"]);
  cleanup();

  // A record that can't be read must not block the chat: the message box comes all the same.
  engine.answer(({ path }) => (path.includes("/messages") ? { status: 500 } : {}));
  open({ conversationId: "conv_2" });
  expect(await screen.findByRole("textbox", { name: /^Message to/ })).toBeDefined();
});

it("shows again what was proposed, so that it can still be decided, and no other call", async () => {
  // A stored message keeps its calls as a JSON string, here one that is of no interest and one
  // with a proposal that is still to be decided.
  const result = { ok: true, kind: "mission_delegation_proposal", proposal_id: "p1", goal: "Warm stations" };
  const tool_calls = JSON.stringify([
    { tool: "web_fetch", args: {}, result: {} },
    { tool: "delegate_mission", result },
  ]);
  // Stands in for the missions' own parts. The card comes for one tool alone and is false for
  // others, so an unwanted call would find nothing to draw here.
  missionSlot.parts = {
    MissionCard: () => null,
    MissionsStrip: () => null,
    proposalCard: (tool) => tool === "delegate_mission" && <b>Start it?</b>,
  };
  // The slot is shared by the whole module, and later tests would get these parts as well.
  onTestFinished(() => void delete missionSlot.parts);
  const messages = [{ id: "m1", role: "assistant", content: "Have a look", tool_calls }];
  engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages } } : {}));
  open({ conversationId: "conv_1" });
  await screen.findByText("Start it?");
  expect(screen.getByText("Have a look")).toBeTruthy();
  // The fetch in the same record leaves no trace, though the proposal beside it is drawn.
  expect(screen.queryByTestId("tool-call")).toBeNull();
});

it("finds a reply that was still being written when the page was closed", async () => {
  const messages = [{ id: "m1", role: "user", content: "How cold was it?" }];
  setUserToken(tokenOf({ exp: 4e9 }));
  onTestFinished(() => clearUserAuth());
  // The first request to stop is lost and the second gets through. A single press must therefore
  // lead to two requests.
  const stop: ReturnType<Answering>[] = ["drop", {}];
  engine.answer(({ path }) => {
    if (path.endsWith("/stop")) return stop.shift() ?? {};
    // The record ends with a question, and the engine says that it is still at work: together that
    // means a reply is on its way.
    if (path.includes("/api/user/pending")) return { json: { asks: [], approvals: [], working: true } };
    return path.includes("/messages") ? { json: { messages } } : {};
  });
  open({ conversationId: "conv_1" });
  await screen.findByText("Waiting for Almanac’s answer…");
  expect(screen.queryByRole("button", { name: "Explain more" })).toBeNull();
  // The agent doesn't hear of it at once.
  await user.click(await screen.findByRole("button", { name: "Stop" }));
  // Empty means that both requests were made. The limit is raised because the second try comes
  // after a pause, and waitFor gives up after one second by default.
  await waitFor(() => expect(stop).toEqual([]), { timeout: 5000 });
  expect(screen.queryByText("Waiting for Almanac’s answer…")).toBeNull();
  // The engine's answer reads this same array, so the new message is in the record from the next
  // look on.
  messages.push({ id: "m2", role: "assistant", content: "Minus four." });
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("Minus four.");
});

it("awaits nothing where the agent was stopped before its first word", async () => {
  // Drawing takes a moment.
  let time = Date.now();
  // Each look at the clock gives a millisecond more than the last, so that two moments are never
  // equal here, however fast the test runs.
  const clock = vi.spyOn(Date, "now").mockImplementation(() => ++time);
  onTestFinished(() => clock.mockRestore());
  engine.answer(({ path }) => {
    if (path.includes("/api/user/pending")) return { json: { asks: [], approvals: [], working: false } };
    return path.includes("/messages") ? { json: { messages: [{ id: "m1", role: "user", content: "Wait" }] } } : {};
  });
  open({ conversationId: "conv_2" });
  // The buttons under the last message come back once the engine has said that it isn't working,
  // although the record ends with an unanswered question.
  await screen.findByRole("button", { name: "Explain more" }, { timeout: 5000 });
  expect(screen.queryByText("Waiting for Almanac’s answer…")).toBeNull();
});

/** What an agent waits for is looked up every ten seconds. */
function lookSooner() {
  const { setInterval } = globalThis;
  const sooner = vi.spyOn(globalThis, "setInterval");
  // Shortens the two long periods to a tenth of a second and leaves others as they are, because
  // the testing library polls with intervals too.
  sooner.mockImplementation((run, ms, ...args) => setInterval(run, ms === 10_000 || ms === 30_000 ? 100 : ms, ...args));
  onTestFinished(() => sooner.mockRestore());
}

it("shows what was said on another machine also in a window that its user never left", async () => {
  lookSooner();
  const messages = [{ id: "m1", role: "assistant", content: "They know." }];
  engine.answer(({ path }) => {
    if (!path.includes("/messages")) return {};
    // A look that asks for one message gets just the newest, others get the whole record. The same
    // array serves both, so they agree with each other.
    return { json: { messages: path.includes("limit=1&") ? messages.slice(-1) : messages } };
  });
  open({ conversationId: "conv_31" });
  await screen.findByText("They know.");
  // No focus event follows, so the message can be found only by the regular look.
  messages.push({ id: "m2", role: "user", content: "And the others?" });
  await screen.findByText("And the others?");
});

it("shows what an agent waits for since before the page was loaded anew, and that it goes on after that", async () => {
  lookSooner();
  // An hour back, so the question is far older than a reply usually takes. It must count as being
  // worked on again after the decision all the same.
  const anHourAgo = new Date(Date.now() - 3_600_000).toISOString();
  const messages = [{ id: "m1", role: "user", content: "Tell the growers", created_at: anHourAgo }];
  const approvals = [{ id: "apr_1", conversation_id: "conv_1", tool_name: "send_sms", status: "pending" }];
  engine.answer(({ path }) => {
    if (path.includes("/messages")) return { json: { messages } };
    return path.includes("/api/user/pending") ? { json: { asks: [], approvals } } : {};
  });
  open({ conversationId: "conv_1" });
  await screen.findByText(/send_sms/);
  // Stands for a decision that was made: from the next look on the engine no longer lists the
  // approval.
  approvals.pop();
  await screen.findByText("Waiting for Almanac’s answer…");
});

it.each([
  ["is in the message box", "elsewhere", "all of them", "the coldest"],
  ["is gone", "with it", "the coldest", ""],
])(
  "keeps a half-typed answer while its question is open, and it %s once that is answered %s",
  async (...[, how, given, left]) => {
    lookSooner();
    // Gives the two cases separate conversations, so that what the first one keeps can't reach the
    // second.
    const conversationId = `conv_${how}`;
    const messages = [{ id: "m1", role: "user", content: "Plan the night" }];
    const payload = { title: "Which first?", type: "text_input" };
    const asks = [{ request_id: "ask_7", conversation_id: conversationId, agent_id: "agt_1", payload }];
    engine.answer(({ path }) => {
      if (path.includes("/messages")) return { json: { messages } };
      return path.includes("/api/user/pending") ? { json: { asks: [], approvals: [], conversation_asks: asks } } : {};
    });
    // The box of the question, not the message box; it is looked up anew after each opening, since
    // the old element is gone.
    const findBox = () => screen.findByRole<HTMLInputElement>("textbox", { name: "Type your response..." });
    open({ conversationId });
    await user.type(await findBox(), "the coldest");
    cleanup();
    open({ conversationId });
    expect((await findBox()).value).toBe("the coldest");
    // The half-typed answer outlives the component because it is in the browser's storage.
    expect(localStorage.getItem("qor:being-written")).toContain("the coldest");
    cleanup();
    asks.pop();
    // The question is closed by an answer from elsewhere. If that is "all of them", the words
    // typed here are still unsent and move to the message box; if it is "the coldest", they have
    // been said and go.
    messages.push({ id: "m2", role: "user", content: `[ask_user response] For "Which first?": ${given}` });
    open({ conversationId });
    await waitFor(() => expect(localStorage.getItem("qor:being-written")).not.toContain("the coldest"));
    // Read once the storage is clean of the old entry, when it is settled where the words went.
    expect(screen.getByRole<HTMLTextAreaElement>("textbox", { name: /^Message to/ }).value).toBe(left);
  },
);

it("shows an approval that an agent needs after the line to it broke", async () => {
  lookSooner();
  const approvals: object[] = [];
  engine.answer(({ path }) => {
    // The reply begins and then brings nothing, so the view has to ask the engine what goes on.
    if (path.startsWith("/api/chat/")) return stream({ type: "start", messageId: "r" });
    return path.includes("/api/user/pending") ? { json: { asks: [], approvals } } : {};
  });
  open({ conversationId: "conv_7" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Tell the growers");
  await screen.findByText("Waiting for Almanac’s answer…");
  // Appears in the engine's list alone. The stream is over, so the regular look is the one way to
  // learn of it.
  approvals.push({ id: "apr_7", conversation_id: "conv_7", tool_name: "send_sms", status: "pending" });
  await screen.findByText(/send_sms/);
  // Where it goes, the engine tells only those who decide.
  expect(screen.queryByText(/Local action|unattributed/)).toBeNull();
  // An open approval means that the agent waits for its user and has not failed, so there is
  // nothing to retry.
  expect(screen.queryByRole("button", { name: "Retry" })).toBeNull();
  approvals.pop();
  await screen.findByText("Waiting for Almanac’s answer…");
  // Nobody waits for ever.
  const later = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 6 * 60_000);
  onTestFinished(() => later.mockRestore());
  // The clock now stands still six minutes ahead while the timers run on, so one of the next looks
  // finds that the wait has lasted too long.
  await screen.findByRole("button", { name: "Retry" });
  expect(screen.queryByText("Waiting for Almanac’s answer…")).toBeNull();
});

it.each([
  ["behind a broken line", {}],
  ["since before the engine was started anew", { working: false }],
])("offers no other try while an agent waits for a decision %s", async (_, state) => {
  lookSooner();
  const call = { toolCallId: "c1", toolName: "send_sms" };
  // The last event asks for leave, and neither a finish nor an end mark follows: the line breaks
  // just while the agent waits.
  const events = [
    { type: "tool-input-available", ...call, input: {} },
    { type: "tool-output-available", ...call, output: { approval_required: true, approval_id: "apr_6" } },
  ];
  const approvals = [{ id: "apr_6", conversation_id: "conv_6", tool_name: "send_sms", status: "pending" }];
  // The text of the helper's stream is replaced, since that would add the end mark. The second
  // case also has the engine say that it isn't working, which must not count as a failure while
  // the approval is open.
  engine.answer(({ path }) => {
    if (path.startsWith("/api/chat/"))
      return { ...stream(), text: events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join("") };
    return path.includes("/api/user/pending") ? { json: { asks: [], approvals, ...state } } : {};
  });
  open({ conversationId: "conv_6" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Tell the growers");
  await screen.findByText(/send_sms/);
  const later = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 20_000);
  onTestFinished(() => later.mockRestore());
  // Nothing appears, so there is nothing to await. In 300 milliseconds about three of the
  // shortened looks take place, and one of them could have brought the button.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(screen.queryByRole("button", { name: "Retry" })).toBeNull();
});

it.each([
  ["question", "ask_user", { request_id: "ask_20", status: "waiting" }],
  ["wish for leave", "send_sms", { approval_required: true, approval_id: "apr_20" }],
])("offers another try for an answer that broke off while an earlier %s is still open", async (_, toolName, output) => {
  lookSooner();
  const call = { toolCallId: "c1", toolName };
  // The fields that a question and an approval have in common; each case adds the id under the
  // name that belongs to its kind.
  const open20 = { conversation_id: "conv_20", agent_id: "agt_1", title: "Which station?", status: "pending" };
  const pending =
    toolName === "ask_user"
      ? { approvals: [], conversation_asks: [{ ...open20, request_id: "ask_20" }] }
      : { approvals: [{ ...open20, id: "apr_20", tool_name: toolName }], conversation_asks: [] };
  // Ends properly although its question stays open, so the wait belongs to this reply and not to
  // the next one.
  const first = reply(
    "One moment.",
    { type: "tool-input-available", ...call, input: { title: "Which station?" } },
    { type: "tool-output-available", ...call, output },
  );
  // The second reply breaks off after its start event, without an end mark.
  const answers = [first, { ...stream(), text: 'data: {"type":"start","messageId":"r20"}\n\n' }];
  engine.answer(({ path }) => {
    if (path.startsWith("/api/chat/")) return answers.shift() ?? {};
    // The engine is not at work, and the thing still pending is the older one. It can't explain
    // why the newer answer is missing.
    return path.includes("/api/user/pending") ? { json: { asks: [], ...pending, working: false } } : {};
  });
  open({ conversationId: "conv_20" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Tell the growers");
  await screen.findByText("One moment.");
  await say("How cold is it?");
  await screen.findByText("Waiting for Almanac’s answer…");
  // Twenty seconds on, as in the test before, but with the opposite outcome: there the open matter
  // belonged to the broken reply itself.
  const later = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 20_000);
  onTestFinished(() => later.mockRestore());
  await screen.findByRole("button", { name: "Retry" });
});

it("says that a message was refused, also beside an earlier question that is still open", async () => {
  const asks = [{ request_id: "ask_8", conversation_id: "conv_8", agent_id: "agt_1", title: "Which station?" }];
  engine.answer(({ path }) => {
    if (path.startsWith("/api/chat/")) return { status: 429, text: "quota used up" };
    return path.includes("/api/user/pending") ? { json: { asks: [], approvals: [], conversation_asks: asks } } : {};
  });
  open({ conversationId: "conv_8" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Something else first");
  // The question is awaited first, so the alert and the retry are checked when both matters are on
  // the page together.
  await screen.findByText("Which station?");
  expect(screen.getByRole("alert").textContent).toContain("rate-limited right now");
  screen.getByRole("button", { name: "Retry" });
});

/**
 * Looks the box up at each call, because an element from before a new opening would still hold its
 * old text.
 */
const boxText = () => screen.getByRole<HTMLTextAreaElement>("textbox", { name: /^Message to/ }).value;

it("keeps what is being written when its conversation arrives, and the focus", async () => {
  const messages = [{ id: "m1", role: "assistant", content: "Good morning" }];
  engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages } } : {}));
  const props = { config: ALMANAC, allAgents: [ALMANAC], projectId: null };
  // Rendered directly and not through the helper, as the same component has to get its id later
  // without being mounted again.
  const { rerender } = render(<AgentConversation {...props} conversationId={null} />);
  const box = screen.getByRole("textbox", { name: /^Message to/ });
  await user.type(box, "How cold ");
  rerender(<AgentConversation {...props} conversationId="conv_9" isAdopted />);
  // Goes on typing without a click. If the box were replaced when the id comes, these words would
  // land nowhere.
  await user.keyboard("was ");
  await screen.findByText("Good morning");
  await user.keyboard("it?");
  // The sentence was typed in three pieces: before the id, while the record was loading, and after
  // it was there.
  expect([boxText(), document.activeElement]).toEqual(["How cold was it?", box]);

  cleanup();
  open();
  // The words now belong to conv_9, and must not turn up in a new chat as well.
  expect(boxText()).toBe("");
  cleanup();
  open({ conversationId: "conv_9" });
  await screen.findByText("Good morning");
  expect(boxText()).toBe("How cold was it?");
});

it("goes on with a chat that was left before its conversation was found, and with what is written there since", async () => {
  answerTurns("hang");
  // Keeps the search for the conversation open until the test lets it go, so the view can be left
  // in between.
  const home = held();
  open({ findConversation: () => home.until.then(() => "conv_15") });
  await say("Count the stations");
  cleanup();
  const props = { config: ALMANAC, allAgents: [ALMANAC], projectId: null };
  const { rerender } = render(<AgentConversation {...props} conversationId={null} />);
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "And then");
  home.release();
  // The message goes out once the id is known, although the view in which it was written has long
  // been unmounted.
  await waitFor(() => expect(turns()).toHaveLength(1));
  rerender(<AgentConversation {...props} conversationId="conv_15" isAdopted />);
  await screen.findByText("Count the stations");
  // The question sent from the first view is in the thread, and what was typed in the second one
  // is still in the box; neither has replaced the other.
  expect(boxText()).toBe("And then");
  // The agent doesn't answer by itself, so the run is ended before the test is.
  await user.click(screen.getByTitle("Stop this run"));
});

it("gives back what was written to an agent before its conversation was found, also when that now comes first", async () => {
  // Without an id the message can't even be sent, so no engine has heard of it.
  open({ findConversation: () => Promise.reject(new TypeError("fetch failed")) });
  await say("Is the van back?");
  await screen.findByRole("button", { name: "Retry" });
  cleanup();
  // The conversation that arrives now takes over what was written when there was none.
  open({ conversationId: "conv_16", isAdopted: true });
  await waitFor(() => expect(boxText()).toBe("Is the van back?"));
  cleanup();
  open({ conversationId: null });
  // Given back once and then gone from the new chat, or the same question would be offered in two
  // places.
  expect(boxText()).toBe("");
});

it("has a half-changed question again after a look elsewhere, while the keyboard stays in the message box", async () => {
  const messages = [{ id: "m1", role: "user", content: "How cold?" }];
  engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages } } : {}));
  open({ conversationId: "conv_7" });
  await user.click(await screen.findByRole("button", { name: "Edit" }));
  // Typed at the end of "How cold?", where the editor puts the cursor.
  await user.keyboard(" And how wet?");
  cleanup();
  open({ conversationId: "conv_7" });
  const editor = await screen.findByRole<HTMLTextAreaElement>("textbox", { name: "Edit message" });
  // The changed words are back, but the editor must not take the focus when it opens by itself.
  expect([editor.value, document.activeElement === editor]).toEqual(["How cold? And how wet?", false]);
  await user.clear(editor);
  await user.click(screen.getByRole("button", { name: "Cancel" }));
  // Emptying the editor and leaving it changes nothing about the question.
  expect(screen.getByText("How cold?")).toBeDefined();
});

it("has what never reached the agent ready again, and adds a drafted question to it", async () => {
  answerTurns("drop", "drop");
  open({ conversationId: "conv_8" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Is anybody there?");
  await screen.findByRole("button", { name: "Retry" });
  await say("Hello?");
  // Waits for both, because the second loss is told later than the second message is shown.
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Retry" })).toHaveLength(2));
  cleanup();
  // Staged before the chat is opened, as a link from another screen would do it.
  stageChatPrefill("almanac", "What does #lab say?");
  open({ conversationId: "conv_8" });
  // In the order of writing: the two lost messages, then the drafted question, with an empty line
  // between them. None of them overwrites another.
  await waitFor(() => expect(boxText()).toBe("Is anybody there?\n\nHello?\n\nWhat does #lab say?"));
  answerTurns(reply("Yes."));
  await user.click(screen.getByRole("textbox", { name: /^Message to/ }));
  await user.keyboard("{Enter}");
  await screen.findByText("Yes.");
  cleanup();
  open({ conversationId: "conv_8" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  // The agent has answered all of it in one message, so nothing is left to give back.
  expect(boxText()).toBe("");
});

it("has a changed question that was lost ready again, also where its first version is shown", async () => {
  const messages = [
    { id: "m1", role: "user", content: "How cold?" },
    { id: "m2", role: "assistant", content: "Minus four." },
  ];
  // The record can be read while every other request is lost, so the change stays on this side.
  engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages } } : "drop"));
  open({ conversationId: "conv_16" });
  await user.click(await screen.findByRole("button", { name: "Edit" }));
  await user.keyboard(" And how wet?{Enter}");
  await screen.findByRole("button", { name: "Retry" });
  // Leaves the first version on show before the view goes. The lost change is then not among the
  // visible messages, and has to be kept nevertheless.
  await user.click(screen.getByRole("button", { name: "Previous version" }));
  await screen.findByText("Minus four.");
  cleanup();
  open({ conversationId: "conv_16" });
  await waitFor(() => expect(boxText()).toBe("How cold? And how wet?"));
});

it.each([
  ["was answered before", true],
  ["is answered only then", false],
])(
  "leaves out the first version of a question that was changed without a connection, when it %s",
  async (_, isEarly) => {
    const question = { id: "m1", role: "user", content: "How cold?" };
    const answer = { id: "m2", role: "assistant", content: "Minus four." };
    const messages = isEarly ? [question, answer] : [question];
    engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages } } : "drop"));
    open({ conversationId: "conv_19" });
    await user.click(await screen.findByRole("button", { name: "Edit" }));
    await user.keyboard(" And how wet?{Enter}");
    await screen.findByRole("button", { name: "Retry" });
    // In the second case the answer to the first version arrives only after the question was
    // changed, and the look that follows must not put it under the new wording.
    if (!isEarly) messages.push(answer);
    window.dispatchEvent(new Event("focus"));
    // Tests for absence: the search has to fail after 300 milliseconds, which leaves the look time
    // to do harm.
    await expect(screen.findByText("Minus four.", {}, { timeout: 300 })).rejects.toThrow();
    engine.answer(({ path }) => (path.startsWith("/api/chat/") ? reply("Very.") : { json: { messages } }));
    await user.click(screen.getByRole("button", { name: "Retry" }));
    await screen.findByText("Very.");
    // A matched array must have the same length, so the turn holds the new wording and nothing of
    // the first version.
    expect(turns().at(-1)).toMatchObject({ messages: [{ parts: [{ text: "How cold? And how wet?" }] }] });
    // Tells the engine which message is left behind. Otherwise its record would go on holding both
    // versions.
    expect(turns().at(-1).aside).toContain("m1");
  },
);

it("leads to the earlier versions of a changed question, and to what followed them, also when it is opened anew", async () => {
  // Stored versions that are not the current one. "follows" names the question before: m1 begins
  // the conversation with null, and m3 was asked after m1, which makes m1 to m4 one line of talk.
  const versions = [
    { id: "m1", role: "user", content: "How cold?", follows: null },
    { id: "m2", role: "assistant", content: "Minus four.", follows: "m1" },
    { id: "m3", role: "user", content: "And at noon?", follows: "m1" },
    { id: "m4", role: "assistant", content: "Plus two.", follows: "m3" },
  ];
  // The version that is shown first; its question stands in the same place as m1.
  const messages = [
    { id: "m5", role: "user", content: "How wet?" },
    { id: "m6", role: "assistant", content: "Very." },
  ];
  engine.answer(({ path }) => (path.startsWith("/api/chat/") ? reply("Calm.") : { json: { messages, versions } }));
  open({ conversationId: "conv_20" });
  await screen.findByText("Very.");
  expect(screen.queryByText("Plus two.")).toBeNull();
  // One step back changes the whole line, and brings m3 and m4 along with the first question.
  await user.click(screen.getByRole("button", { name: "Previous version" }));
  screen.getByText("Plus two.");
  await say("And wind?");
  await screen.findByText("Calm.");
  // The new question goes on from the line that is on show, so the history is m1 to m4 and then
  // itself, whose id is made up on the way.
  expect(
    turns()
      .at(-1)
      .messages.map(({ id }: { id: string }) => id),
  ).toEqual([...["m1", "m2", "m3", "m4", expect.anything()]]);
  // By writing on in the older line the user leaves the newer one, and both its messages are
  // named.
  expect(turns().at(-1).aside).toEqual(["m5", "m6"]);
});

it("leaves behind what followed another answer only once something else that arrives follows the new one", async () => {
  const messages = [
    { id: "m1", role: "user", content: "How cold?" },
    { id: "m2", role: "assistant", content: "Minus four." },
    { id: "m3", role: "user", content: "And at noon?" },
    { id: "m4", role: "assistant", content: "Plus two." },
  ];
  engine.answer(({ path }) => (path.startsWith("/api/chat/") ? "drop" : { json: { messages } }));
  open({ conversationId: "conv_23" });
  await screen.findByText("Plus two.");
  await say("And wind?");
  await screen.findByRole("button", { name: "Retry" });
  engine.answer(({ path }) => (path.startsWith("/api/chat/") ? reply("Calm.") : { json: { messages } }));
  // The first of the buttons belongs to m2, the answer that has another question and a lost
  // message behind it.
  await user.click(screen.getAllByRole("button", { name: "Regenerate" })[0]!);
  await screen.findByText("Calm.");
  await user.click(screen.getByRole("button", { name: "Retry" }));
  await waitFor(() => expect(turns()).toHaveLength(2));
  // The new answer to m1 names nothing as left behind. Only the retried "And wind?" does, since it
  // now follows that answer in place of m3 and m4.
  expect(turns().map(({ aside = [] }) => aside)).toEqual([[], ["m3", "m4"]]);
});

it("stays with the earlier version of a question whose answer was cut off", async () => {
  const messages: object[] = [];
  // Plays an engine with a memory. The first question is cut off and left out of the record; its
  // changed form is recorded under the id that was sent, along with the answer.
  engine.answer(({ path, body }) => {
    if (path.includes("/messages")) return { json: { messages } };
    if (path !== "/api/chat/almanac") return {};
    const asked = JSON.parse(body).messages.at(-1);
    if (asked.parts[0].text === "How cold?") return stream({ type: "start", messageId: "m2" });
    messages.push({ ...asked, content: "How wet?" }, { id: "m4", role: "assistant", content: "Very." });
    return reply("Very.");
  });
  open({ conversationId: "conv_21" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("How cold?");
  await screen.findByText("Waiting for Almanac’s answer…");
  await user.click(screen.getByRole("button", { name: "Edit" }));
  // Marks the whole text first, so that the new words replace the old ones.
  await user.keyboard("{Control>}a{/Control}How wet?{Enter}");
  await screen.findByText("Very.");
  await user.click(screen.getByRole("button", { name: "Previous version" }));
  // The record knows only the second version. Looking at the first must not pull in the answer
  // that belongs to the other.
  await expect(screen.findByText("Very.", {}, { timeout: 300 })).rejects.toThrow();
  screen.getByText("How cold?");
});

it("has its files ready again after a look at another chat, on their way or lost with their question, until the agent has them", async () => {
  const arrival = held();
  // The second file hangs on its way until the test releases it, the first arrives at once.
  const uploads: EngineAnswer[] = [{ json: { id: "up_1" } }, { json: { id: "up_2" }, after: arrival.until }];
  const replies: ReturnType<Answering>[] = ["drop", reply("Cold ones.")];
  engine.answer(({ path, method }) => {
    if (path === "/api/uploads") return uploads.shift() ?? {};
    return path.startsWith("/api/chat/") && method === "POST" ? (replies.shift() ?? {}) : {};
  });
  // Goes to another conversation and comes back. The files must be missing there and present here,
  // so they are kept by conversation.
  const lookElsewhere = async () => {
    cleanup();
    open({ conversationId: "conv_2" });
    await screen.findByRole("textbox", { name: /^Message to/ });
    expect(screen.queryByRole("list", { name: "Attached files" })).toBeNull();
    cleanup();
    open({ conversationId: "conv_7" });
    await screen.findByRole("list", { name: "Attached files" });
  };
  const attach = async (name: string) => {
    await screen.findByRole("textbox", { name: /^Message to/ });
    const chooser = document.querySelector<HTMLInputElement>("input[type=file]");
    if (chooser) await user.upload(chooser, new File(["a,b"], name, { type: "text/csv" }));
    await screen.findByText(name);
  };
  // The files have arrived when none of them bears the sign of loading any more.
  const areThere = () => waitFor(() => expect(screen.queryByLabelText("Uploading")).toBeNull());
  open({ conversationId: "conv_7" });
  await attach("may.csv");
  await areThere();
  await attach("june.csv");
  // Leaves while the second file is still on its way; the upload has to finish without a view.
  await lookElsewhere();
  arrival.release();
  await areThere();
  await say("Which nights?");
  await screen.findByRole("button", { name: "Retry" });
  await lookElsewhere();
  // A bare Enter is enough to send, because the lost question is back in the box with its files.
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "{Enter}");
  await screen.findByText("Cold ones.");
  const sent = turns().map(({ attachments }) => attachments.map(({ id }: { id: string }) => id));
  // Both tries carry both files, in the order in which they were attached.
  expect(sent).toEqual([
    ["up_1", "up_2"],
    ["up_1", "up_2"],
  ]);
  cleanup();
  open({ conversationId: "conv_7" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  // Delivered files must not be offered a second time.
  expect(screen.queryByRole("list", { name: "Attached files" })).toBeNull();
});

it("has in the next new chat what was written in one that never began, unless the agent has got it", async () => {
  answerTurns("drop");
  // These ids belong to chats that were opened but hold no message yet. Unlike a conversation of
  // its own, each of them may hand its lost words on to the next.
  open({ conversationId: "open-1" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Is anybody there?");
  await screen.findByRole("button", { name: "Retry" });
  cleanup();
  open({ conversationId: "open-2" });
  await waitFor(() => expect(boxText()).toBe("Is anybody there?"));
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "{Enter}");
  // The list of answers is used up by the lost turn, so this is the fallback that the helper
  // gives.
  await screen.findByText("…");
  cleanup();
  answerTurns("drop");
  open({ conversationId: "open-3" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  expect(boxText()).toBe("");
  await say("Who is on call?");
  await screen.findByRole("button", { name: "Retry" });
  cleanup();
  const heard = { id: "m1", role: "user", content: "Who is on call?" };
  // The question seemed lost, but the record of the chat it was sent from holds it.
  engine.answer(({ path }) => (path.includes("/open-3/messages") ? { json: { messages: [heard] } } : {}));
  open({ conversationId: "open-4" });
  // Given back at first, as nothing speaks against it yet, and taken away once that record was
  // looked up.
  await waitFor(() => expect(boxText()).toBe("Who is on call?"));
  await waitFor(() => expect(boxText()).toBe(""));
});

it("has a chat's first question ready again when it was lost, in the next new chat and in its own conversation", async () => {
  answerTurns("drop", reply("Yes."));
  const { onConversationStarted } = open();
  await say("Is anybody there?");
  await screen.findByRole("button", { name: "Retry" });
  // The id was made for the new chat when its first message went out.
  const begun = onConversationStarted.mock.lastCall?.[0];
  // Goes to and fro between a new chat and the conversation itself. The words have to be in both
  // at each visit: showing them in one place doesn't use them up.
  for (const conversationId of [null, begun, null, begun]) {
    cleanup();
    open({ conversationId });
    await waitFor(() => expect(boxText()).toBe("Is anybody there?"));
  }
  // The last round ended in the conversation, so it is there that the question is sent.
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "{Enter}");
  await screen.findByText("Yes.");
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "And");
  cleanup();
  open();
  await screen.findByRole("textbox", { name: /^Message to/ });
  // Neither the delivered question nor the "And" typed afterwards comes up here, since the latter
  // belongs to the other conversation.
  expect(boxText()).toBe("");
});

it.each([
  ["the next new chat", "open-3", "Who is on call?\n\nIs anybody there?"],
  ["the agent's conversation", "conv_7", "Who is on call?"],
])("has a question ready again that is lost only when %s is open", async (_next, next, kept) => {
  // Collects the ends of the turns on their way, so the test decides when each of them fails.
  const lose: (() => void)[] = [];
  const onItsWay = () => ({ status: 502, after: new Promise<void>((resolve) => void lose.push(resolve)) });
  answerTurns(onItsWay(), onItsWay());
  for (const [conversationId, text] of [
    ["open-1", "Is anybody there?"],
    ["open-2", "Who is on call?"],
  ] as const) {
    open({ conversationId });
    await screen.findByRole("textbox", { name: /^Message to/ });
    await say(text);
    // The turn must have reached the engine before the view goes, or leaving could prevent it from
    // being sent at all.
    await waitFor(() => expect(JSON.stringify(turns().at(-1))).toContain(text));
    cleanup();
  }
  open({ conversationId: next });
  await screen.findByRole("textbox", { name: /^Message to/ });
  // Nothing is given back as long as both turns may still succeed.
  expect(boxText()).toBe("");
  lose[0]?.();
  // The first loss fills the empty box of a chat that is already open.
  await waitFor(() => expect(boxText()).toBe("Is anybody there?"));
  lose[1]?.();
  await new Promise((resolve) => setTimeout(resolve, 100));
  // The second loss finds the box filled, and must not change words that the user may be working
  // on. The pause gives it the time to do so.
  expect(boxText()).toBe("Is anybody there?");
  cleanup();
  open({ conversationId: "open-4" });
  // What the second loss left is kept for the next new chat. If open-3 was open, its unsent words
  // move on too and stand last; conv_7 keeps them for itself, so just "Who is on call?" remains.
  await waitFor(() => expect(boxText()).toBe(kept));
});

it("does not give back what the agent has got, though its answer was lost", async () => {
  // The record has another id than the message that was sent, so the two can be matched by their
  // words alone.
  const heard = { id: "m1", role: "user", content: "Is anybody there?" };
  answerTurns("drop");
  open({ conversationId: "conv_7" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say(heard.content);
  await screen.findByRole("button", { name: "Retry" });
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "And");
  cleanup();
  engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages: [heard] } } : {}));
  open({ conversationId: "conv_7" });
  await screen.findByText(heard.content);
  // The typed word stays, and the delivered question isn't put before it.
  expect(boxText()).toBe("And");
});

it("takes back what the agent has got once its conversation comes, which was opened without a connection", async () => {
  const heard = { id: "m1", role: "user", content: "Is anybody there?" };
  answerTurns("drop");
  open({ conversationId: "conv_15" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say(heard.content);
  await screen.findByRole("button", { name: "Retry" });
  cleanup();
  // Without any connection the record can't tell whether the question arrived, so it is offered
  // again.
  engine.answer(() => "drop");
  open({ conversationId: "conv_15" });
  await waitFor(() => expect(boxText()).toBe(heard.content));
  const messages = [heard, { id: "m2", role: "assistant", content: "I am." }];
  engine.answer(({ path }) => (path.includes("/messages") ? { json: { messages } } : {}));
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("I am.");
  // With the record there it turns out to be answered, and the offer is withdrawn from the box.
  await waitFor(() => expect(boxText()).toBe(""));
});

it.each([
  ["once the line is back", true],
  ["when it is sent again at once", false],
])("puts what was written without a connection behind what was said before, %s", async (_, isLooked) => {
  engine.answer(() => "drop");
  open({ conversationId: "conv_18" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("And how many?");
  const retry = await screen.findByRole("button", { name: "Retry" });
  // An older talk that this view doesn't know of, because nothing could be loaded when it was
  // opened.
  const messages = [
    { id: "m1", role: "user", content: "Which probes?" },
    { id: "m2", role: "assistant", content: "The long ones." },
  ];
  engine.answer(({ path }) => (path.startsWith("/api/chat/") ? reply("Forty.") : { json: { messages } }));
  // One case reads the record before the retry, the other retries with the old view and has to
  // learn of the record on the way.
  if (isLooked) {
    window.dispatchEvent(new Event("focus"));
    await screen.findByText("The long ones.");
  }
  await user.click(isLooked ? screen.getByRole("button", { name: "Retry" }) : retry);
  await screen.findByText("Forty.");
  screen.getByText("The long ones.");
  // Both ways end in the same history: what was recorded first, then the message that was written
  // offline.
  expect(
    turns()
      .at(-1)
      .messages.map(({ parts }: { parts: { text: string }[] }) => parts[0]?.text),
  ).toEqual([...["Which probes?", "The long ones.", "And how many?"]]);
});

it("keeps a message that never arrived when the late answer to another one does", async () => {
  const messages: object[] = [];
  let turns = 0;
  engine.answer(({ path, method, body }) => {
    if (path.includes("/messages")) return { json: { messages } };
    if (!path.startsWith("/api/chat/") || method !== "POST") return {};
    // The first message is lost and not recorded. The second is recorded under its own id, and its
    // reply breaks off after the start.
    if (++turns === 1) return "drop";
    messages.push({ ...JSON.parse(body).messages.at(-1), content: "And now?" });
    return stream({ type: "start", messageId: "m2" });
  });
  open({ conversationId: "conv_10" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Is anybody there?");
  await screen.findByRole("button", { name: "Retry" });
  await say("And now?");
  await screen.findByText("Waiting for Almanac’s answer…");
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "Well");
  // The same id as in the start event, which ties this answer to the second message.
  messages.push({ id: "m2", role: "assistant", content: "Here I am." });
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("Here I am.");
  screen.getByText("Is anybody there?");
  // The record holds nothing about the first message, so it stays on the page and can still be
  // retried.
  screen.getByRole("button", { name: "Retry" });
  expect(boxText()).toBe("Well");
});

/** A conversation whose first new message seems undelivered. Gives what was sent, and what the engine keeps. */
function loseFirst() {
  // The older exchange gives the tests an answer that must not be mistaken for the one to the lost
  // message.
  const messages: object[] = [
    { id: "m1", role: "user", content: "How cold was it?" },
    { id: "m2", role: "assistant", content: "Minus four." },
  ];
  const sent: { id: string }[] = [];
  engine.answer(({ path, method, body }) => {
    if (path.includes("/messages")) return { json: { messages } };
    if (path === "/api/goal/evaluate") return { json: { met: true, reason: "It is." } };
    if (!path.startsWith("/api/chat/") || method !== "POST") return {};
    // The push gives the new length, so the first message is noted and then dropped, and later
    // ones are answered.
    return sent.push(JSON.parse(body).messages.at(-1)) === 1 ? "drop" : reply("You are welcome.");
  });
  return { messages, sent };
}

it("goes on with a goal once a message that seemed undelivered is answered, but by no older answer", async () => {
  const { messages, sent } = loseFirst();
  open({ conversationId: "conv_12" });
  await screen.findByText("Minus four.");
  await say("/goal the heater is on");
  await screen.findByRole("button", { name: "Retry" });
  window.dispatchEvent(new Event("focus"));
  // The look brings only the older "Minus four.". Were that taken for the answer, the goal would
  // be checked here and found met.
  await expect(screen.findByText(/Goal met/, {}, { timeout: 200 })).rejects.toThrow();
  // Keeps the id that was sent, by which the message that seemed lost is found again in the
  // record.
  messages.push({ ...sent[0], content: "the heater is on" }, { id: "m4", role: "assistant", content: "It is on now." });
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("It is on now.");
  await screen.findByText(/Goal met/);
  expect(screen.queryByRole("button", { name: "Retry" })).toBeNull();
});

it("finds the answer to a message that seemed undelivered also when its user has written on", async () => {
  const { messages, sent } = loseFirst();
  open({ conversationId: "conv_14" });
  await screen.findByText("Minus four.");
  await say("Turn the heater on");
  await screen.findByRole("button", { name: "Retry" });
  await say("Thanks");
  await screen.findByText("You are welcome.");
  // The record puts the late answer where it belongs, before "Thanks", although that was written
  // after it on the page.
  messages.push(
    { ...sent[0], content: "Turn the heater on" },
    { id: "m4", role: "assistant", content: "It is on now." },
  );
  messages.push({ ...sent[1], content: "Thanks" }, { id: "m6", role: "assistant", content: "You are welcome." });
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("It is on now.");
  expect(screen.queryByRole("button", { name: "Retry" })).toBeNull();
});

it("sends words that seemed undelivered as the same message when they are written again", async () => {
  answerTurns("drop", "drop", reply("Done."));
  open({ conversationId: "conv_13" });
  await screen.findByRole("textbox", { name: /^Message to/ });
  await say("Order 40 probes");
  await screen.findByRole("button", { name: "Retry" });
  await say("Anybody?");
  await waitFor(() => expect(screen.getAllByRole("button", { name: "Retry" })).toHaveLength(2));
  await say("Order 40 probes");
  await screen.findByText("Done.");
  // The middle turn is "Anybody?" and is passed over.
  const [first, , again] = turns();
  // Key and message id are those of the first try, so the engine can tell that it is the same
  // order and not a second one.
  expect([again.key, again.messages.at(-1).id]).toEqual([first.key, first.messages.at(-1).id]);
  expect(screen.getAllByText("Order 40 probes")).toHaveLength(1);
  await say("Order 40 probes");
  // Once it is answered the same words are a new message, and stand there twice.
  await waitFor(() => expect(screen.getAllByText("Order 40 probes")).toHaveLength(2));
});

it("does not take the old answer for the new one that it asked for before the line broke", async () => {
  const messages = [
    { id: "m1", role: "user", content: "How cold was it?" },
    { id: "m2", role: "assistant", content: "Minus four." },
  ];
  engine.answer(({ path }) => {
    // The new answer is announced as m3 and then cut off, while the record still has m2.
    if (path.startsWith("/api/chat/")) return stream({ type: "start", messageId: "m3" });
    return path.includes("/messages") ? { json: { messages } } : {};
  });
  open({ conversationId: "conv_11" });
  await user.click(await screen.findByRole("button", { name: "Regenerate" }));
  await screen.findByText("Waiting for Almanac’s answer…");
  const looks = () => engine.requests.filter(({ path }) => path.includes("conv_11/messages")).length;
  const before = looks();
  window.dispatchEvent(new Event("focus"));
  // Waits for a look that was made after the focus event; without it the next check would pass
  // because nothing had happened yet.
  await waitFor(() => expect(looks()).toBeGreaterThan(before));
  await expect(screen.findByText("Minus four.", {}, { timeout: 200 })).rejects.toThrow();
  // Takes the old answer's place in the record under the announced id, and is now the right one.
  messages[1] = { id: "m3", role: "assistant", content: "Minus five." };
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("Minus five.");
});

it.each([
  ["more", false],
  ["something else than before", true],
])("shows on the way back to the window that %s was said on another machine", async (_, isChanged) => {
  const messages = [
    { id: "m1", role: "user", content: "How cold was it?" },
    { id: "m2", role: "assistant", content: "Minus four." },
  ];
  engine.answer(({ path }) => {
    if (path.startsWith("/api/chat/")) return reply("Calm.");
    return path.includes("/messages") ? { json: { messages } } : {};
  });
  open({ conversationId: "conv_9" });
  await screen.findByText("Minus four.");
  // Sets the cursor before the first word, where a box that was rebuilt or refilled would not
  // leave it.
  await user.type(screen.getByRole("textbox", { name: /^Message to/ }), "at nine?{Home}");
  // The second case empties the record first, so m3 and m4 stand in place of the old talk and not
  // behind it.
  if (isChanged) messages.length = 0;
  messages.push(
    { id: "m3", role: "user", content: "And at noon?" },
    { id: "m4", role: "assistant", content: "Plus two." },
  );
  window.dispatchEvent(new Event("focus"));
  await screen.findByText("Plus two.");
  await user.keyboard("And ");
  // "And " landed in front of "at nine?", so the cursor has not moved while the messages changed.
  expect(boxText()).toBe("And at nine?");
  await user.keyboard("{Enter}");
  await screen.findByText("Calm.");
  const sent: { id: string }[] = turns().at(-1).messages;
  // All but the new message must be what the record holds now: m1 to m4 in the first case, m3 and
  // m4 in the second.
  expect(sent.slice(0, -1).map(({ id }) => id)).toEqual(messages.map(({ id }) => id));
});

it.each([
  ["as it came", true],
  ["behind a broken line", false],
])(
  "shows what was said on another machine before an answer that was stopped %s, and takes up its goal no more",
  async (_, isEndless) => {
    const messages: object[] = [{ id: "m1", role: "user", content: "How cold?" }];
    engine.answer(({ path }) => {
      if (path !== "/api/chat/almanac") return path.includes("/messages") ? { json: { messages } } : {};
      const text = { type: "text-delta", id: "t", delta: "I look" };
      // The reply has a few words and no finish. In one case the stream stays open until the press
      // of Stop, in the other it has already ended by then.
      return { ...stream({ type: "start", messageId: "m4" }, { type: "text-start", id: "t" }, text), isEndless };
    });
    open({ conversationId: "conv_22" });
    await screen.findByText("How cold?");
    await say("/goal the heater is on");
    await screen.findByText("I look");
    // The last of the buttons is taken, as there may be more than one with this name on the page.
    await user.click(screen.getAllByRole("button", { name: "Stop" }).at(-1)!);
    // The record now has an answer before the question that was sent from here, and the stopped
    // reply at its end.
    messages.push(
      { id: "m2", role: "assistant", content: "Minus four." },
      { ...turns()[0].messages.at(-1), content: "the heater is on" },
      { id: "m4", role: "assistant", content: "I look" },
    );
    window.dispatchEvent(new Event("focus"));
    await screen.findByText("Minus four.");
    const isChecked = () => expect(engine.requests.some(({ path }) => path === "/api/goal/evaluate")).toBe(true);
    // The check has to fail all the time: a user who stopped the agent doesn't want its goal to
    // set it going again.
    await expect(waitFor(isChecked, { timeout: 300 })).rejects.toThrow();
  },
);

it("tells the agent what the user looks at, unless they do not want to", async () => {
  // The engine answers in a header whether it used the context. Across origins a script can read
  // such a header only if the answer exposes it.
  const told = (header: string): EngineAnswer => {
    const answer = reply("Seen.");
    return {
      ...answer,
      headers: { ...answer.headers, "x-view-context": header, "access-control-expose-headers": "*" },
    };
  };
  // The spaces and the capital letter must make no difference to how the word is read.
  answerTurns(told(" Skipped "), reply("Blind."));
  setViewContext({ ids: { channelSlug: "firmware" }, primary: "#firmware" });
  open();
  expect(screen.getByTestId("view-context-chip").textContent).toContain("Using: #firmware");
  await say("what is this?");
  await screen.findByText("Seen.");
  // After the reply the chip tells what the engine really did, even though the context had gone
  // out with the turn.
  await waitFor(() => expect(screen.getByTestId("view-context-chip").dataset["mode"]).toBe("not-shared"));
  await user.click(screen.getByTestId("view-context-chip"));
  await say("and now?");
  await screen.findByText("Blind.");
  // The first turn carried the ids of what was on view; after the press on the chip the second has
  // no such field.
  expect(turns().map((turn) => turn.view_context)).toEqual([{ channelSlug: "firmware" }, undefined]);
});
