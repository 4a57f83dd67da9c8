/*
 * Runs the channel hook against a fake engine for HTTP and a fake host for the bridge, and checks
 * what a user would see in the channel. Frames and connection changes are pushed in through the
 * host, time is moved by hand, and the tests then read the hook's result and the calls that the
 * host received. Engine and host are installed before the modules under test are imported, which
 * is why those imports are dynamic. Mocks, drafts and the list of messages kept by the host are
 * shared, so they are reset around each test.
 */
import type { ChannelCommand, SendResult, UnsentMessage } from "@shared/bridge";
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, render, renderHook, waitFor } from "@testing-library/react";
import { createElement } from "react";
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { sampleMessage } from "../record/testing/sample-message";
import type { ChannelSocketOptions } from "./use-channel-socket";

const engine = await startFakeEngine();
// Set before the dynamic imports below, so that the modules find the engine's address however
// early they read it. The type import of the hook above is erased and loads nothing.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);

/**
 * The tests read its arguments by position: 4 is the client's key for the message, 5 its pictures.
 */
const sendMessage = vi.fn(async (..._: unknown[]): Promise<SendResult> => ({ ok: true, queued: false }));
const sendWsEvent = vi.fn(async (_slug: string, _frame: ChannelCommand) => ({ ok: true as const, sent: true }));
/** What the host keeps. */
let unsent: UnsentMessage[] = [];
/**
 * Like the host, it leaves out the pictures of messages that the caller says it shows already. The
 * test about handing over a picture once depends on this.
 */
const getUnsentMessages = vi.fn(async (_slug: string, shown: string[] = []) =>
  unsent.map((one) => (shown.includes(one.clientRequestId) ? { ...one, pictures: [] } : one)),
);
const discardMessage = vi.fn(async () => ({ ok: true as const }));
const refreshToken = vi.fn(async () => ({ ok: true, invalid: false }));
const refreshChannels = vi.fn(async () => ({ ok: true as const }));
const host = installFakeHost({
  sendMessage,
  sendWsEvent,
  refreshToken,
  getUnsentMessages,
  discardMessage,
  getConnectionStates: async () => ({ general: "connected" }),
  refreshChannels,
});
const { useChannelSocket } = await import("./use-channel-socket");
const { lastUnsent } = await import("./unsent-messages");
const { refusedPictures } = await import("./refused-pictures");
const { clearUserAuth, ToastHost } = await import("@core");
const { editName, keepUnsentText, listSavedDrafts, saveDraft, threadDraftKey, unsentText } = await import("../drafts");

beforeEach(() => {
  // Just these three are faked. Promises and the requests to the fake engine go on in real time;
  // tests in which the engine itself has to wait switch back to real timers.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  // Forgets the recorded calls and keeps the default implementations, so counts such as
  // toHaveBeenCalledTimes begin at zero in each test.
  vi.clearAllMocks();
  engine.answer([]);
  unsent = [];
});
afterEach(() => {
  vi.useRealTimers();
  clearUserAuth();
  // Drafts live here; one left behind would turn up in the draft list of a later test.
  localStorage.clear();
});
afterAll(engine.stop);

/**
 * Mounts the hook for #general as user "me" and returns the handles that the tests work with.
 * Several may be open one after the other in one test, which is how leaving a channel and coming
 * back is played through.
 */
function openChannel(options: Partial<ChannelSocketOptions> = {}) {
  const { result, unmount } = renderHook(() =>
    useChannelSocket({ channelSlug: "general", channelId: "ch_1", userId: "me", userName: "Jonas", ...options }),
  );
  // `fields` comes last, so a test can override the slug and send a frame of another channel.
  const frame = (type: string, fields: object = {}) =>
    act(() => host.push("onChannelEvent", { type, slug: "general", ...fields }));
  // The async act also lets promises settle that the change sets off, such as asking the host what
  // it keeps.
  const connection = (connected: boolean, resuming?: boolean) =>
    act(async () => host.push("onConnectionChange", { slug: "general", connected, resuming }));
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  // Gives back the key under which the message went out, read from the latest call to the host.
  // This needs the hook to hand the message over within `send` itself, not in a later step.
  const send = (...args: Parameters<typeof result.current.send>) => {
    act(() => result.current.send(...args));
    return String(sendMessage.mock.lastCall?.[4]);
  };
  // Cuts the random part off a local id, so that rows can be compared: "_opt_" plus a key becomes
  // "_opt_", an error note becomes "_err_", and an engine id such as "m1" stays whole.
  const rows = () => result.current.messages.map(({ id, sendStatus }) => [id.replace(/^(_\w+?_).*/, "$1"), sendStatus]);
  return { result, unmount, frame, connection, wait, send, rows };
}

const stored = (id: string, fields: object = {}) => ({
  id,
  authorId: "me",
  authorType: "user",
  authorName: "Jonas",
  content: "Hello",
  createdAt: "2026-03-02T08:00:00.000Z",
  parentId: null,
  ...fields,
});
const ack = (clientRequestId: string, fields: object = {}) => ({
  clientRequestId,
  commandType: "channel.message",
  applied: true,
  deduplicated: false,
  result: { messageId: "m1" },
  ...fields,
});
/**
 * By default a message that still waits. With `refused: true` its row is shown as failed.
 */
const keptByHost = (clientRequestId: string, fields: Partial<UnsentMessage> = {}): UnsentMessage => ({
  clientRequestId,
  content: "Hello",
  parentId: null,
  alsoSendToChannel: false,
  createdAt: "2026-03-02T08:00:00.000Z",
  pictures: [],
  refused: false,
  ...fields,
});
const sentFrames = (type: string) =>
  sendWsEvent.mock.calls.map(([, frame]) => frame).filter((frame) => frame.type === type);

describe("a message that the user sends", () => {
  it("takes its stored form in place, whichever comes first, and counts once", async () => {
    const channel = openChannel();
    channel.frame("message", stored("root", { authorId: "u2", content: "Root" }));
    // The two messages cover both orders: this one is acknowledged before its stored form arrives,
    // the next one after.
    const early = channel.send("Hello", "root");
    const late = channel.send("Hello again");
    expect(channel.result.current.pendingCount).toBe(2);

    // An acknowledgement alone makes the row "sent", yet it keeps its local id until the stored
    // message comes.
    channel.frame("command_ack", ack(early));
    expect(channel.rows()).toEqual([
      ["root", undefined],
      ["_opt_", "sent"],
      ["_opt_", "sending"],
    ]);
    // The stored form comes twice and must replace the local row once, and count as one reply to
    // "root".
    for (let repeat = 0; repeat < 2; repeat++) channel.frame("message", stored("m1", { parentId: "root" }));
    // It arrives ahead of its acknowledgement and still finds its row, although the spacing
    // differs and an attachment marker has been added to the text.
    channel.frame("message", stored("m2", { content: "Hello  again\n[attachment:att_1]" }));
    channel.frame("command_ack", ack(late, { result: { messageId: "m2" } }));

    expect(channel.rows()).toEqual([
      ["root", undefined],
      ["m1", undefined],
      ["m2", undefined],
    ]);
    // Missed, and loaded with the thread meanwhile.
    channel.frame("message", stored("m0", { parentId: "root", replayed: true }));
    // The replayed m0 does not raise the count: it stays at 1, for m1.
    expect(channel.result.current.messages[0]).toMatchObject({ replyCount: 1, replyAuthors: ["Jonas"] });
    // A timer left running for a settled message would turn its row to "failed" here.
    await channel.wait(30_000);
    expect(channel.rows()[2]).toEqual(["m2", undefined]);
  });

  it("fails after 30 seconds, is sent again under its key, and still settles late", async () => {
    const channel = openChannel();
    const key = channel.send("Hello");
    // One millisecond short of the limit the row still counts as sending; the next wait crosses
    // it.
    await channel.wait(29_999);
    expect(channel.rows()).toEqual([["_opt_", "sending"]]);
    await channel.wait(1);
    expect(channel.rows()).toEqual([["_opt_", "failed"]]);

    // The retry carries the same key as the first attempt, in the fifth argument. With a new key
    // the engine could not tell that both are one message, and might store it twice.
    act(() => channel.result.current.retrySend(channel.result.current.messages[0]?.id ?? ""));
    expect(sendMessage.mock.lastCall?.slice(0, 5)).toEqual(["general", "Hello", null, undefined, key]);
    await channel.wait(30_000);
    expect(channel.rows()).toEqual([["_opt_", "failed"]]);
    // The acknowledgement settles even a row that has failed twice. Marked as deduplicated, it
    // gives the row the engine's id at once, without a message frame after it.
    channel.frame("command_ack", ack(key, { deduplicated: true }));
    expect(channel.rows()).toEqual([["m1", undefined]]);
  });

  it("goes when it was deleted elsewhere before its acknowledgement came", () => {
    const channel = openChannel();
    const keys = [channel.send("Once"), channel.send("Twice")];
    // Two orders again. The deletion of m1 comes while no row is known by that id, so it has to be
    // remembered until the acknowledgement names m1. For m2 the acknowledgement comes first, and
    // the row must be found by the id that it brought.
    channel.frame("message_deleted", { messageId: "m1" });
    channel.frame("command_ack", ack(keys[0] ?? "", { deduplicated: true }));
    channel.frame("command_ack", ack(keys[1] ?? "", { result: { messageId: "m2" } }));
    channel.frame("message_deleted", { messageId: "m2" });
    expect(channel.rows()).toEqual([]);
  });

  it("does not fail while it waits behind a picture, however long that takes", async () => {
    const channel = openChannel();
    const file = { fileName: "a.png", fileType: "image/png", fileSize: 1, content: "data:image/png;base64,eA==" };
    const picture = channel.send("Look", null, false, [{ ...file, width: 1, height: 1 }]);
    channel.send("Nice?");
    const statuses = () => channel.rows().map(([, status]) => status);
    // Ten minutes, twenty times the usual limit. The text behind the picture waits as well, since
    // it cannot overtake it; its own 30 seconds begin when the picture is acknowledged.
    await channel.wait(600_000);
    expect(statuses()).toEqual(["sending", "sending"]);
    channel.frame("command_ack", ack(picture));
    await channel.wait(30_000);
    expect(statuses()).toEqual(["sent", "failed"]);
  });

  it("does not fail while there is no connection, and is what the host says when there is one again", async () => {
    const channel = openChannel();
    // Lets the first answers of the host come in, so that the channel counts as connected and the
    // limit applies to the two messages that follow.
    await channel.wait(0);
    const [stuck, late] = [channel.send("Hello"), channel.send("Hello again")];
    await channel.wait(60_000);
    expect(channel.rows().map(([, status]) => status)).toEqual(["failed", "failed"]);
    await channel.connection(false);
    // Written without a connection, so no limit runs: it is still sending after ten minutes.
    channel.send("Written offline");
    await channel.wait(600_000);
    expect(channel.rows().at(-1)).toEqual(["_opt_", "sending"]);
    // The host's list decides what each row becomes. "Hello" had failed here but is not refused,
    // so it is sending again; "Hello again" is refused and stays failed; "Forwarded" has no row
    // yet and gets one at the end.
    unsent = [
      keptByHost(stuck),
      keptByHost(late, { refused: true }),
      keptByHost("elsewhere", { content: "Forwarded" }),
    ];
    await channel.connection(true, true);
    channel.frame("replay_complete");
    await channel.wait(0);
    // What was written offline is with the engine by now: its stored form comes with the history.
    expect(channel.result.current.messages.map(({ content, sendStatus }) => [content, sendStatus])).toEqual([
      ["Hello", "sending"],
      ["Hello again", "failed"],
      ["Forwarded", "sending"],
    ]);
  });

  it("does not fail while what was missed still comes in ahead of its acknowledgement", async () => {
    const channel = openChannel();
    channel.send("Hello");
    // Each frame that was missed begins the 30 seconds anew, and so does "receiving", which stands
    // for a part of a larger frame. The message thus outlives eight waits of 20 seconds, 160 in
    // all, and fails after 30 seconds of silence.
    for (let streamSeq = 1; streamSeq < 5; streamSeq++) {
      await channel.wait(20_000);
      channel.frame("message", stored(`missed${streamSeq}`, { authorId: "u2", streamSeq, replayed: true }));
    }
    for (let part = 1; part < 5; part++) {
      await channel.wait(20_000);
      channel.frame("receiving");
    }
    expect(channel.rows().at(-1)).toEqual(["_opt_", "sending"]);
    await channel.wait(30_000);
    expect(channel.rows().at(-1)).toEqual(["_opt_", "failed"]);
  });

  it("shows once when its stored form was loaded before the host has told what it keeps", async () => {
    unsent = [keptByHost("k1")];
    const channel = openChannel();
    // The history is in place before the host's answer is handled, which happens in the wait
    // below. The reconnect then asks the host a second time, and k1 must not be added in that
    // round either.
    act(() => channel.result.current.setMessages([sampleMessage("m1", { authorId: "me", content: "Hello" })]));
    await channel.wait(0);
    expect(channel.rows()).toEqual([["m1", undefined]]);
    await channel.connection(true, true);
    channel.frame("replay_complete");
    await channel.wait(0);
    expect(channel.rows()).toEqual([["m1", undefined]]);
  });

  it("is deleted on the engine when it arrives after the user has removed the failed row", async () => {
    const channel = openChannel();
    const key = channel.send("Hello");
    await channel.wait(30_000);
    // The row has no id of the engine's yet, so there is nothing to delete there. The host is told
    // to discard the message under its key instead.
    await act(() => channel.result.current.deleteMessage(channel.result.current.messages[0]?.id ?? ""));
    expect(channel.rows()).toEqual([]);
    expect(sentFrames("message_delete")).toEqual([]);
    expect(discardMessage).toHaveBeenCalledWith("general", key);
    // The message had reached the engine after all, and the acknowledgement now brings its id.
    // That sends the deletion, once, although the acknowledgement comes twice; the row does not
    // return.
    for (let repeat = 0; repeat < 2; repeat++) channel.frame("command_ack", ack(key));
    expect(channel.rows()).toEqual([]);
    expect(sentFrames("message_delete")).toEqual([{ type: "message_delete", messageId: "m1" }]);
  });

  it.each([
    ["idempotency_in_progress", [["_opt_", "sending"]], undefined],
    [
      "idempotency_conflict",
      [
        ["_opt_", "failed"],
        ["_err_", undefined],
      ],
      "This action was already sent",
    ],
    [
      "You may not write here.",
      [
        ["_opt_", "sending"],
        ["_err_", undefined],
      ],
      "You may not write here.",
    ],
    [
      undefined,
      [
        ["_opt_", "sending"],
        ["_err_", undefined],
      ],
      "Something went wrong.",
    ],
  ])("is refused with %s", (error, rows, note) => {
    const log = vi.spyOn(console, "error").mockImplementation(() => undefined);
    const channel = openChannel();
    // The message is sent while the argument is being built, so its row is there before the error
    // that names it. A conflict fails the row, and one in progress leaves it alone without a note.
    // Any other error adds a note but leaves the status, even when it has no text.
    channel.frame("error", { error, clientRequestId: channel.send("Hello") });
    expect(channel.rows()).toEqual(rows);
    if (note) expect(channel.result.current.messages[1]?.content).toContain(`\u26a0\ufe0f ${note}`);
    log.mockRestore();
  });
});

describe("the connection", () => {
  it("is lost for good from the third drop on, and renews the token at the first", async () => {
    const channel = openChannel();
    await channel.wait(0);
    const seen = [channel.result.current.connectionState];
    // Drops are counted in a row: the third gives "offline", and the connection in between starts
    // the count again, so the fifth change is merely "reconnecting". The token is renewed at the
    // first drop of each series, which makes two renewals.
    for (const connected of [false, false, false, true, false]) {
      await channel.connection(connected);
      seen.push(channel.result.current.connectionState);
    }
    expect(seen).toEqual(["connected", "reconnecting", "reconnecting", "offline", "connected", "reconnecting"]);
    expect(refreshToken).toHaveBeenCalledTimes(2);
  });

  it("sends commands again after a replay until the engine has acknowledged them", async () => {
    const channel = openChannel();
    // A numbered frame must come first: it shows that the stream can replay. The channel therefore
    // stays "reconnecting" after the line is back, until the replay has ended.
    channel.frame("message", stored("m1", { streamSeq: 4 }));
    act(() => channel.result.current.respondToAskUser("ask1", "yes"));
    await channel.connection(false);
    await channel.connection(true, true);
    expect(channel.result.current.connectionState).toBe("reconnecting");
    channel.frame("connected", { resumeSince: 4, streamSeq: 5 });
    // Repeats number 4, which was applied before the line broke, as a replay may.
    channel.frame("message", stored("m1", { streamSeq: 4 }));
    channel.frame("replay_complete", { streamSeq: 5 });
    const [first, second] = sentFrames("ask_user_response");
    expect(first).toMatchObject({ requestId: "ask1", value: "yes" });
    // The repeated command equals the first in full, its clientRequestId included, so the engine
    // can recognise it. Once it is acknowledged, the next end of a replay sends nothing more.
    expect(second).toEqual(first);
    channel.frame("command_ack", { clientRequestId: first?.["clientRequestId"], commandType: "ask_user_response" });
    channel.frame("replay_complete", { streamSeq: 5 });
    expect(sentFrames("ask_user_response")).toHaveLength(2);
    expect(channel.result.current).toMatchObject({
      connectionState: "connected",
      historyResync: 0,
      cursorReplay: true,
    });
  });

  it("holds an answer that could not go out until there is a connection, wherever its user is by then", async () => {
    // The host takes the frame but reports that it did not go out. Such an answer is held beyond
    // the two minutes after which a pending command is otherwise given up, and also beyond the
    // unmount.
    sendWsEvent.mockResolvedValueOnce({ ok: true, sent: false });
    const channel = openChannel();
    await act(async () => channel.result.current.respondToAskUser("ask1", "yes"));
    channel.unmount();
    await channel.wait(600_000);
    // The first connection sends the answer again, and its acknowledgement ends that. The second
    // must add nothing, so there are two sends altogether.
    for (let attach = 0; attach < 2; attach++) {
      channel.frame("connected");
      const [answer] = sentFrames("ask_user_response");
      channel.frame("command_ack", { clientRequestId: answer?.["clientRequestId"] });
    }
    const [first, ...again] = sentFrames("ask_user_response");
    expect(again).toEqual([first]);
  });

  it.each([
    ["a resume without the head", { resumeSince: 3 }, 0, 1],
    ["a replay that does not end", { resumeSince: 3, streamSeq: 9 }, 15_000, 1],
    ["a replay that ends", { resumeSince: 3, streamSeq: 9 }, 0, 0],
  ])("after %s the history is loaded again or not", async (_, connected, ms, resyncs) => {
    const channel = openChannel();
    // Without `streamSeq` nobody can tell how much is missing, so the history is asked for at
    // once. With it the replay is trusted for 15 seconds before the history is loaded instead.
    channel.frame("connected", connected);
    await channel.wait(ms);
    expect(channel.result.current.historyResync).toBe(resyncs);
  });

  it("loads the history again once when it was there before the first connection", () => {
    const channel = openChannel();
    // The channel may have been empty so far.
    act(() => channel.result.current.setMessages([]));
    // Frames may have passed between loading the history and this first connection, so it is
    // loaded once more. The second frame has the same number, 5, and shows no gap.
    channel.frame("connected", { streamSeq: 5 });
    channel.frame("connected", { streamSeq: 5 });
    expect(channel.result.current.historyResync).toBe(1);
  });

  it("tells whether a change was made: dropped by the host, refused, lost on the way", async () => {
    const channel = openChannel();
    const { editMessage, deleteMessage } = channel.result.current;
    // The host drops the edit, so it resolves to false instead of rejecting. Text that consists of
    // blanks is false as well.
    sendWsEvent.mockResolvedValueOnce({ ok: true, sent: false });
    await expect(editMessage("m1", "New text")).resolves.toBe(false);
    await expect(editMessage("m1", "  ")).resolves.toBe(false);
    // The user has a half-written change to the same message. A deletion that does not happen,
    // whether dropped or refused, must leave those words where they are.
    const change = editName("general", "m1");
    keepUnsentText(change, "Half a change");
    sendWsEvent.mockResolvedValueOnce({ ok: true, sent: false });
    await expect(deleteMessage("m1")).resolves.toBe(false);
    expect(unsentText(change)).toBe("Half a change");
    const silence = vi.spyOn(console, "error").mockImplementation(() => undefined);
    const refusedDeletion = deleteMessage("m1");
    // The error names no request, and still rejects the deletion that is waiting, with the
    // engine's own words.
    channel.frame("error", { error: "Not now." });
    await expect(refusedDeletion).rejects.toThrow("Not now.");
    silence.mockRestore();
    expect(unsentText(change)).toBe("Half a change");
    keepUnsentText(change, null);

    // The edit goes out with blanks around it and is confirmed without them; the two must still be
    // matched, or the promise would stay open.
    const made = [editMessage("m1", " New text "), deleteMessage("m2")];
    channel.frame("message_edited", { messageId: "m1", content: "New text" });
    channel.frame("message_deleted", { messageId: "m2" });
    await expect(Promise.all(made)).resolves.toEqual([true, true]);

    // Both edits are for the same message, so the id alone cannot tell which one is confirmed. The
    // frame with "First" must leave the second open; its own text settles it.
    const [, again] = [editMessage("m1", "First"), editMessage("m1", "Second")];
    const isAnswered = vi.fn();
    void again?.then(isAnswered);
    channel.frame("message_edited", { messageId: "m1", content: "First" });
    await channel.wait(0);
    expect(isAnswered).not.toHaveBeenCalled();
    channel.frame("message_edited", { messageId: "m1", content: "Second" });
    await expect(again).resolves.toBe(true);

    const log = vi.spyOn(console, "error").mockImplementation(() => undefined);
    const refused = editMessage("m1", "Too long");
    channel.frame("error", { error: "This message is too long." });
    await expect(refused).rejects.toThrow("This message is too long.");
    log.mockRestore();

    // An edit and a deletion are both under way when the line breaks. After the reconnect the page
    // repeats the edit, which is why the last two edit frames have the same text.
    const lost = editMessage("m1", "Into a dead connection");
    const kept = deleteMessage("m1");
    await channel.connection(false);
    channel.frame("connected");
    expect(
      sentFrames("message_edit")
        .slice(-2)
        .map(({ content }) => content),
    ).toEqual(Array(2).fill("Into a dead connection"));
    // "receiving" at 20 s begins the 30 seconds anew. The edit is therefore still open 20 seconds
    // later, and is given up as false after 10 more.
    await channel.wait(20_000);
    channel.frame("receiving");
    await channel.wait(20_000);
    const isOver = vi.fn();
    void lost.then(isOver);
    await channel.wait(0);
    expect(isOver).not.toHaveBeenCalled();
    await channel.wait(10_000);
    await expect(lost).resolves.toBe(false);
    // The host has it, and brings it again by itself.
    await expect(kept).resolves.toBe(true);
    // Four deletions were asked for in this test, and there is one frame for each: the reconnect
    // did not make the page send a fifth.
    expect(sentFrames("message_delete")).toHaveLength(4);
  });
});

it("finds a channel again as it was left: what is not sent, what an agent has written, what it asks", async () => {
  const left = openChannel();
  const [failed, sending] = [left.send("Late"), left.send("On its way")];
  left.frame("error", { error: "idempotency_conflict", clientRequestId: failed });
  left.frame("agent_token", { agentSlug: "coder", text: "I have " });
  left.frame("claude_permission_request", { requestId: "a", agentSlug: "coder", toolName: "bash" });
  left.unmount();
  // Pushed while no hook is mounted. The text must be collected outside the component, or "read
  // it." would be missing after the return.
  host.push("onChannelEvent", { type: "agent_token", slug: "general", agentSlug: "coder", text: "read it." });
  unsent = [keptByHost(failed, { refused: true }), keptByHost(sending)];
  sendMessage.mockClear();

  const { result, rows, frame, wait } = openChannel();
  // Checked before any wait: these rows come from what the page itself remembers, not from the
  // host's answer.
  expect(rows()).toEqual([
    ["_opt_", "failed"],
    ["_opt_", "sending"],
  ]);
  await wait(0);
  // The host sends it by itself.
  expect([rows().length, sendMessage.mock.calls]).toEqual([2, []]);
  expect(result.current.streamingAgents.get("coder")?.text).toBe("I have read it.");
  expect(result.current.pendingPermissions.size).toBe(1);
  frame("command_ack", ack(sending));
  // A further mount sees the acknowledged message gone, so the remembered rows follow what happens
  // after the return too.
  expect(openChannel().rows()).toEqual([["_opt_", "failed"]]);
});

it("says again why a message was refused when the page is loaded anew, once", async () => {
  unsent = [keptByHost("k-1", { refused: true, refusal: "Ben has left." }), keptByHost("k-2")];
  const channel = openChannel();
  await channel.wait(0);
  // The reconnect has the host asked a second time, and it gives the refusal again. The note is
  // already among the messages and must not be added twice.
  await channel.connection(false);
  await channel.connection(true, true);
  channel.frame("replay_complete");
  await channel.wait(0);
  const texts = channel.result.current.messages.map(({ content }) => content);
  expect(texts).toEqual(["Hello", "\u26a0\ufe0f Ben has left.", "Hello"]);
});

it("has the host hand over a waiting picture once, however often the line breaks", async () => {
  const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, content: "data:,a", width: 1, height: 1 };
  unsent = [keptByHost("k-1", { pictures: [picture] })];
  const channel = openChannel();
  await channel.wait(0);
  // The first answer had to bring the picture. From here on the calls count in which the page
  // names k-1 as shown, so that the host leaves the picture out.
  getUnsentMessages.mockClear();
  await channel.connection(false);
  await channel.connection(true, true);
  channel.frame("replay_complete");
  await channel.wait(0);
  const answers = await Promise.all(getUnsentMessages.mock.results.map(({ value }) => value));
  // Without this check the next one would also pass if the host had not been asked at all.
  expect(answers.length).toBeGreaterThan(0);
  expect(answers.flat().flatMap(({ pictures }) => pictures)).toEqual([]);
  // The row keeps the picture from the first answer, although the later answer has none.
  expect(channel.result.current.messages).toMatchObject([{ attachments: [{ id: "data:,a" }] }]);
});

it("shows refused pictures as not sent when whoever sent them is gone, and else leaves them to them", async () => {
  const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, content: "data:,a", width: 1, height: 1 };
  const refuse = (channel: ReturnType<typeof openChannel>, key: string) =>
    channel.frame("pictures_refused", { clientRequestId: key, pictures: [0], keptAs: "k-left" });
  const left = keptByHost("k-left", { content: "", pictures: [picture], refused: true });

  // This message comes from the host, so nothing in this page waits to hear about its pictures.
  // The refused one, at index 0, therefore appears as a failed row of its own under "k-left", and
  // the host keeps it.
  unsent = [keptByHost("k-1", { pictures: [picture] })];
  const again = openChannel();
  await again.wait(0);
  unsent = [keptByHost("k-1"), left];
  refuse(again, "k-1");
  await again.wait(0);
  expect(again.result.current.messages).toMatchObject([
    { clientRequestId: "k-1", attachments: [], sendStatus: "sending" },
    { clientRequestId: "k-left", attachments: [{ id: "data:,a" }], sendStatus: "failed" },
  ]);
  expect(discardMessage).not.toHaveBeenCalled();

  // Wipes out the first half. Without clearing the remembered rows, the next mount would begin
  // with k-1 and k-left.
  again.unmount();
  lastUnsent.clear();
  unsent = [];
  const channel = openChannel();
  await channel.wait(0);
  const key = channel.send("Look", null, false, [picture]);
  // Now somebody asks about the pictures of this message, before the refusal arrives. They are
  // given index 0 and take care of the picture, so no row is added for "k-left" and the host is
  // told to discard it.
  const taken = refusedPictures(key);
  unsent = [keptByHost(key), left];
  refuse(channel, key);
  expect(await taken).toEqual([0]);
  await channel.wait(0);
  expect(channel.result.current.messages).toMatchObject([{ clientRequestId: key, attachments: [] }]);
  expect(discardMessage.mock.calls).toEqual([["general", "k-left"]]);
});

it("does not fail a message that was sent after the user had left", async () => {
  const left = openChannel();
  left.unmount();
  // Its images were still on their way.
  const key = left.send("Look [attachment:att_1]");
  // A second mount receives the acknowledgement and the stored form for a message that was sent
  // through the first. Settling there has to reach the state that both share; otherwise the timer
  // would fail the message after 30 seconds and the third mount would show it.
  const back = openChannel();
  back.frame("command_ack", ack(key));
  back.frame("message", stored("m1", { content: "Look [attachment:att_1]" }));
  back.unmount();
  await left.wait(30_000);
  expect(openChannel().rows()).toEqual([]);
});

describe("a coding agent that asks for a tool", () => {
  const ask = (requestId: unknown, agentSlug?: string) => ({ requestId, agentSlug, toolName: "bash", sessionId: "s1" });
  // The reason for a cancellation takes precedence over the status, so one word per request tells
  // how it ended.
  const states = ({ result }: ReturnType<typeof openChannel>) =>
    Array.from(result.current.pendingPermissions.values(), ({ status, cancelReason }) => cancelReason ?? status);

  it("is denied once after five minutes without an answer", async () => {
    const channel = openChannel();
    // A request id need not be a string. The map files this one under its JSON text, '{"n":1}',
    // while the answer must carry the original object.
    channel.frame("claude_permission_request", ask({ n: 1 }, "coder"));
    channel.frame("claude_permission_request", ask("two", "coder"));
    // Somebody else answers in time, so the five minutes bring no denial for this one.
    channel.frame("claude_permission_resolved", { requestId: "two", behavior: "allow", resolvedBy: "Ines" });
    await channel.wait(300_000);
    expect(states(channel)).toEqual(["rejected", "approved"]);
    expect(sentFrames("claude_permission_response")).toMatchObject([{ requestId: { n: 1 }, behavior: "deny" }]);
    expect(channel.result.current.pendingPermissions.get('{"n":1}')?.autoResolved).toBe(true);
  });

  it("is denied by the client of who set it to work, and by no bystander's", async () => {
    const channel = openChannel();
    // Both requests run out here, but just the user who started the agent answers for it.
    // Otherwise each client that has the channel open would send a denial.
    channel.frame("claude_permission_request", { ...ask("mine"), startedBy: "me" });
    channel.frame("claude_permission_request", { ...ask("theirs"), startedBy: "u2" });
    await channel.wait(300_000);
    expect(sentFrames("claude_permission_response")).toMatchObject([{ requestId: "mine" }]);
    expect(states(channel)).toEqual(["rejected", "pending"]);
  });

  it("no longer asks when its turn has ended", () => {
    const channel = openChannel();
    channel.frame("claude_permission_request", ask("a", "coder"));
    channel.frame("claude_permission_request", ask("b"));
    channel.frame("claude_permission_request", ask("c", "other"));
    // Ends the requests of "coder" and also "b", which names no agent. "c" belongs to another
    // agent and stays open.
    channel.frame("agent_complete", { agentSlug: "coder", parentId: null });
    expect(states(channel)).toEqual(["turn_ended", "turn_ended", "pending"]);
  });

  it("goes on asking when its session could not be cancelled", async () => {
    const channel = openChannel();
    channel.frame("claude_permission_request", ask("a", "coder"));
    // The first cancellation does not go out, so the session may still be running and its question
    // has to stay answerable. The second goes out, and the request is then marked as cancelled.
    sendWsEvent.mockResolvedValueOnce({ ok: true, sent: false });
    await act(() => channel.result.current.sessionCancel("s1"));
    expect(states(channel)).toEqual(["pending"]);
    await act(() => channel.result.current.sessionCancel("s1"));
    expect(states(channel)).toEqual(["cancelled"]);
  });
});

it("shows who types for three seconds, and a tool's result unless another call follows", async () => {
  const channel = openChannel();
  const names = () => Array.from(channel.result.current.typingUsers.values(), ({ name }) => name);
  channel.frame("typing", { userId: "u2", userName: "Ines" });
  // The user's own typing is not shown to them.
  channel.frame("typing", { userId: "me", userName: "Jonas" });
  channel.frame("agent_tool_result", { agentSlug: "almanac", toolName: "read", result: "4 °C" });
  channel.frame("agent_tool_result", { agentSlug: "dispatch", toolName: "send", result: "ok" });
  await channel.wait(2_000);
  // The repeat at 2 s does not prolong the display: the name is gone at 3 s, counted from the
  // first frame.
  channel.frame("typing", { userId: "u2", userName: "Ines" });
  // The next call comes before the result of "almanac" has run its time, so that entry stays,
  // while the one of "dispatch" goes.
  channel.frame("agent_tool_call", { agentSlug: "almanac", toolName: "compare" });
  expect(names()).toEqual(["Ines"]);
  await channel.wait(1_000);
  expect(names()).toEqual([]);
  expect([...channel.result.current.activeToolCalls.keys()]).toEqual(["almanac"]);
});

const drafts = () => listSavedDrafts(localStorage).map(({ key, text }) => [key, text]);

it("gives back the words for a message that somebody else deletes, and not for one that the user does", () => {
  const channel = openChannel();
  for (const id of ["m1", "m2"]) keepUnsentText(editName("general", id), `New words for ${id}`);
  // The user deletes m1 and so gives up the change to it. Nobody here asked for m2 to be deleted,
  // so its words move from the edit to the draft of the channel.
  void channel.result.current.deleteMessage("m1");
  for (const messageId of ["m1", "m2"]) channel.frame("message_deleted", { messageId });
  expect(drafts()).toEqual([["general", "New words for m2"]]);
  expect(unsentText(editName("general", "m2"))).toBeNull();

  // A started answer in the thread of a deleted message is saved likewise. It joins the draft that
  // is already there instead of replacing it.
  saveDraft(localStorage, threadDraftKey("general", "m3"), "An answer");
  channel.frame("message_deleted", { messageId: "m3" });
  expect(drafts()).toEqual([["general", "New words for m2 An answer"]]);
});

it.each([
  ["as the engine refuses it", ""],
  ["when its author comes back", "k1"],
])(
  "gives back a reply to a message that is deleted, %s; one that was refused otherwise stays in its thread",
  async (_, kept) => {
    // The deleted parent is the one that the engine answers with 404. Its reply moves to the
    // draft; the other reply was refused for a different reason and keeps its row in the thread.
    engine.answer(({ path }) => {
      if (path.endsWith("/m_gone")) return { status: 404 };
      return { json: { channel: { status: "active", is_member: 1 } } };
    });
    const refused = (key: string, parentId: string) => keptByHost(key, { content: parentId, parentId, refused: true });
    // With `kept` set, the host has both refused replies before the channel is opened. Otherwise
    // they are sent here and refused by an acknowledgement that says `applied: false`.
    if (kept) unsent = [refused("k1", "m_gone"), refused("k2", "m_there")];
    const channel = openChannel();
    if (!kept) {
      const [lost, other] = [channel.send("m_gone", "m_gone"), channel.send("m_there", "m_there")];
      unsent = [refused(lost, "m_gone"), refused(other, "m_there")];
      for (const key of [lost, other]) channel.frame("command_ack", { ...ack(key), applied: false });
    }
    await vi.waitFor(() => expect(drafts()).toEqual([["general", "m_gone"]]));
    await vi.waitFor(() => expect(channel.rows()).toEqual([["_opt_", "failed"]]));
    expect(channel.result.current.messages[0]?.parentId).toBe("m_there");
    // Just the reply that was given back is discarded at the host, or it would be offered again at
    // the next visit.
    expect(discardMessage.mock.calls).toEqual([["general", unsent[0]?.clientRequestId]]);
  },
);

it("tells who has gone to another channel that a change of theirs never arrived, and nobody whose change did", async () => {
  const channel = openChannel();
  for (const id of ["m1", "m2"]) {
    keepUnsentText(editName("general", id), `New text of ${id}`);
    void channel.result.current.editMessage(id, `New text of ${id}`);
  }
  await channel.wait(0);
  channel.unmount();
  // The confirmation for m1 arrives after the user has left and still counts. m2 gets none and
  // runs out of its 30 seconds.
  channel.frame("message_edited", { messageId: "m1", content: "New text of m1" });
  const toasts = render(createElement(ToastHost));
  await channel.wait(31_000);
  // The pattern covers the whole text of the page, so a second toast, for m1, would fail it.
  expect(toasts.container.ownerDocument.body.textContent).toMatch(
    /^Your change “New text of m2” may not have been saved\.Show$/,
  );
});

it("sends a picture whole when the host no longer has what it was told the name of", async () => {
  const channel = openChannel();
  sendMessage.mockResolvedValueOnce({ ok: false, queued: false });
  const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, width: 1, height: 1 };
  // `keptAs` is the host's name for a picture that it may still have. The first attempt sends that
  // name in place of the data; the host answers that it is not ok, and the second attempt carries
  // the data itself. The row stays "sending" throughout.
  channel.result.current.send("Look", null, false, [{ ...picture, content: "data:,a", keptAs: "picture:0" }]);
  await channel.wait(0);
  expect(sendMessage.mock.calls.map((call) => call[5])).toEqual([
    [{ ...picture, content: "picture:0" }],
    [{ ...picture, content: "data:,a" }],
  ]);
  expect(channel.rows()[0]?.[1]).toBe("sending");
});

it("gives back several such replies in the order of writing, whichever the engine answers first", async () => {
  // The engine delays its answer by a real timeout of 100 ms, which the fake clock would hold
  // back.
  vi.useRealTimers();
  engine.answer(({ path }) => {
    if (!path.endsWith("/m_gone")) return { json: { channel: { status: "active", is_member: 1 } } };
    // The first question about the parent is answered last. Giving the replies back as the answers
    // come in would put "Two" before "One".
    const isFirst = engine.requests.filter((request) => request.path === path).length === 1;
    return { status: 404, after: isFirst ? new Promise((late) => setTimeout(late, 100)) : undefined };
  });
  unsent = ["One", "Two"].map((key) => keptByHost(key, { content: key, parentId: "m_gone", refused: true }));
  openChannel();
  // "One Two" has seven characters, so this waits until both replies are in the draft, in whatever
  // order; the next line checks the order.
  await vi.waitFor(() => expect(drafts()[0]?.[1]).toHaveLength(7));
  expect(drafts()).toEqual([["general", "One Two"]]);
});

it("counts the replies that are left when one is deleted, and those that were missed once", () => {
  const channel = openChannel();
  const reply = (id: string, minute: number, authorName: string) =>
    stored(id, { parentId: "root", authorId: id, authorName, createdAt: `2026-03-02T08:0${minute}:00.000Z` });
  // The summary of the thread that the engine sends along with a deletion: what is left after it.
  const left = (replyCount: number, minute: number, ...replyAuthors: string[]) => ({
    thread: { id: "root", replyCount, lastReplyAt: `2026-03-02T08:0${minute}:00.000Z`, replyAuthors },
  });
  const root = () => channel.result.current.messages.find(({ id }) => id === "root");
  channel.frame("message", stored("root"));
  channel.frame("message", reply("r1", 1, "Ines"));
  channel.frame("message", reply("r2", 2, "Otto"));
  channel.frame("message_deleted", { messageId: "r2", ...left(1, 1, "Ines") });
  expect(root()).toMatchObject({ replyCount: 1, replyAuthors: ["Ines"] });

  const missed = { replayed: true };
  // r3 was not seen here, and its deletion is replayed twice, at first without a summary. The last
  // frame counts 2, for r1 and r4; adding the replayed r4 on top of that would give 3.
  channel.frame("message_deleted", { messageId: "r3", ...missed });
  channel.frame("message", { ...reply("r4", 4, "Otto"), ...missed });
  channel.frame("message_deleted", { messageId: "r3", ...left(2, 4, "Ines", "Otto"), ...missed });
  expect(root()).toMatchObject({ replyCount: 2, replyAuthors: ["Ines", "Otto"] });
});

it("shows a pin that was set in another window, and reads the pins anew when its message is deleted", () => {
  const channel = openChannel();
  channel.frame("message", stored("m1"));
  channel.frame("pins_changed", { messageId: "m1", isPinned: true });
  expect(channel.result.current).toMatchObject({ pinsVersion: 1, messages: [{ isPinned: true }] });
  // The deleted message was pinned, so the list of pins is out of date and the version rises from
  // 1 to 2.
  channel.frame("message_deleted", { messageId: "m1" });
  expect(channel.result.current.pinsVersion).toBe(2);
});

it("leaves frames of other channels alone and tells the user's own changes apart", () => {
  const onTaskCreated = vi.fn();
  const channel = openChannel({ onTaskCreated });
  channel.frame("message", { ...stored("m1"), slug: "other" });
  // The second argument of the callback tells whether the change is the user's own. A frame
  // without a userId counts as somebody else's.
  channel.frame("task_created", { task: 1, userId: "me" });
  channel.frame("task_created", { task: 2 });
  expect(channel.rows()).toEqual([]);
  expect(onTaskCreated.mock.calls).toEqual([
    [1, true],
    [2, false],
  ]);
});

it("knows who was online before the channel was opened", () => {
  openChannel().unmount();
  // Arrives while the channel is not on screen. The next mount must know the presence from it,
  // since no further "connected" frame follows.
  host.push("onChannelEvent", {
    type: "connected",
    slug: "general",
    connections: 2,
    presence: [{ userId: "u2", userName: "Ines" }],
  });
  const { result } = openChannel();
  expect(result.current).toMatchObject({ connectionCount: 2, onlineUsers: new Map([["u2", "Ines"]]) });
});

it("shows a question that was asked before the channel was opened, after one request", async () => {
  vi.useRealTimers();
  engine.answer([
    { json: { asks: [{ request_id: "ask1", channel_id: "ch_9", title: "Which slope?" }], approvals: [] } },
  ]);
  // A channel id of its own keeps the requests counted below apart from those of other tests.
  const channel = openChannel({ channelId: "ch_9" });
  await waitFor(() => expect(channel.result.current.pendingAskUsers.get("ask1")?.payload.title).toBe("Which slope?"));
  // The connection is a second reason to ask for what waits, and must not lead to a second
  // request.
  await channel.connection(true);
  expect(engine.requests.filter(({ path }) => path === "/api/user/pending?channel_id=ch_9")).toHaveLength(1);
});

it("shows a question that was missed right after what waits had been asked for", async () => {
  const asked = () => engine.requests.filter(({ path }) => path === "/api/user/pending?channel_id=ch_8");
  const question = { request_id: "ask2", channel_id: "ch_8", title: "Which row?" };
  // The first request finds nothing; from the second on the question is there, as if it had been
  // asked in between.
  engine.answer(() => ({ json: { asks: asked().length > 1 ? [question] : [], approvals: [] } }));
  const channel = openChannel({ channelId: "ch_8" });
  await vi.waitFor(() => expect(asked()).toHaveLength(1));
  // An expired cursor means that the question may have been missed. The page asks again, but not
  // right after the first request: there is still one after 3 seconds, and the second has gone out
  // by 5.
  channel.frame("cursor_expired", { streamSeq: 9 });
  await channel.wait(3_000);
  expect(asked()).toHaveLength(1);
  await channel.wait(2_000);
  await vi.waitFor(() => expect(channel.result.current.pendingAskUsers.has("ask2")).toBe(true));
});

it("is connected after a reload at once, before a slow engine has said who is there", async () => {
  // This promise stays open for good. The channel must take its state from what the host says
  // about its connections, without waiting for the refresh.
  refreshChannels.mockReturnValueOnce(new Promise(() => {}));
  const { result, wait } = openChannel();
  await wait(0);
  expect(refreshChannels).toHaveBeenCalledOnce();
  expect(result.current.connected).toBe(true);
});
