/*
 * Renders the whole message list and checks what a reader sees and where the scroll position and
 * the focus end up. Most tests draw the list once and then rerender it with other props, as the
 * channel would when messages arrive, change or go. Parked approvals are the exception: they live
 * in a store outside the props, shared by the tests, so each test that fills it also clears it.
 * The viewer is "me", cannot moderate and by default sees messages by "u2".
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import {
  approvalRecordFromPermissionRequest,
  clearChannelParks,
  parkKey,
  questionParkKey,
  setParkedApproval,
} from "../../agents";
import { receiveMessage } from "../realtime/receive-message";
import { type ChannelMessage, mergeMessageHistory } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import { CHUNK_SIZE } from "./message-chunks";
import { MessageList, type MessageListProps } from "./message-list";

const message = (id: string, fields: Partial<ChannelMessage> = {}) =>
  sampleMessage(id, { authorId: "u2", content: `Text of ${id}`, ...fields });

/**
 * Gives the element and not a rendered page, so that a test can hand it to rerender and keep the
 * same mounted list. The defaults are a loaded, empty channel in which nothing goes on.
 */
const listOf = (props: Partial<MessageListProps>) => {
  const list: MessageListProps = {
    context: { skin: "new", currentUserId: "me", canModerate: false, channelSlug: "general", handlers: {} },
    messages: [],
    historyLoaded: true,
    historyFailed: false,
    onReloadHistory: vi.fn(),
    isDm: false,
    readMarkers: [],
    streamingAgents: new Map(),
    typingUsers: new Map(),
    activeToolCalls: new Map(),
    pendingAskUsers: new Map(),
    pendingPermissions: new Map(),
    workingTurns: [],
    ...props,
  };
  return <MessageList {...list} />;
};
const show = (props: Partial<MessageListProps>) => render(listOf(props));

it("does not call a channel empty whose history could not be loaded", async () => {
  const onReloadHistory = vi.fn();
  const { unmount } = show({ historyFailed: true, onReloadHistory });
  expect(screen.queryByText("No messages in this channel yet")).toBeNull();
  await userEvent.click(screen.getByRole("button", { name: "Retry" }));
  expect(onReloadHistory).toHaveBeenCalledOnce();
  // The first list has to go before the second is drawn, or both would be on the page at once.
  unmount();
  show({});
  screen.getByText("No messages in this channel yet");
});

it("shows what agents and people do in the channel, and leaves what belongs to threads to them", () => {
  // Each kind of activity has one entry with the parentId "m1", which must not appear here, next
  // to those of the channel itself.
  show({
    messages: [message("m1")],
    streamingAgents: new Map([
      ["almanac", { text: "Eleven stations", parentId: null }],
      ["dispatch", { text: "Texting growers", parentId: "m1" }],
    ]),
    activeToolCalls: new Map([
      ["almanac", { agentSlug: "almanac", toolName: "compare", parentId: null, timestamp: 0 }],
    ]),
    typingUsers: new Map([
      ["u2", { name: "Ines", parentId: null }],
      ["u3", { name: "Tomasz", parentId: null }],
      ["u4", { name: "Leila", parentId: "m1" }],
    ]),
  });
  screen.getByText("Eleven stations");
  screen.getByText("Calling compare...");
  screen.getByText("Ines, Tomasz is typing…");
  expect(screen.queryByText("Texting growers")).toBeNull();
});

it("draws at once the last of many messages that are full of blocks or references, and keeps what it drew", () => {
  const full = (index: number) =>
    message(`m${index}`, {
      content: `[block:form][input placeholder="${index}"]${"[select ]".repeat(49)}[/block]${"@ines ".repeat(400)}`,
    });
  // Each of the 20 has an input that carries its index as placeholder, 49 selects and 400
  // mentions, enough that they are not all drawn at once.
  const messages = Array.from({ length: 20 }, (_, index) => full(index));
  const { rerender, container } = show({ messages: [message("old"), ...messages] });
  const isDrawn = (index: number) => container.querySelector(`[placeholder="${index}"]`) !== null;
  // The oldest message is drawn although it stands furthest from the end, as its text is plain.
  screen.getByText("Text of old");
  // The lowest index whose input is on the page. The bounds below leave room for tuning: some of
  // the heavy messages must wait, and several of the last must not.
  const first = messages.findIndex((_, index) => isDrawn(index));
  expect(first).toBeGreaterThan(5);
  expect(first).toBeLessThan(15);
  // With one more at the end, the message that was the first one drawn must stay, and the newcomer
  // must be drawn at once too.
  rerender(listOf({ messages: [message("old"), ...messages, full(20)] }));
  expect([first, 19, 20].map(isDrawn)).toEqual([true, true, true]);
});

it("counts a reply as seen, which adds no row", () => {
  const onSeen = vi.fn();
  const { rerender } = show({ messages: [message("m1")], onSeen });
  // Drawing the list may have called it already; only calls caused by the reply are to count.
  onSeen.mockClear();
  rerender(listOf({ messages: [message("m1", { replyCount: 1 })], onSeen }));
  expect(onSeen).toHaveBeenCalledOnce();
});

it("stays where the reader is when others write, and goes to the end when they write themselves", () => {
  const { rerender, container } = show({ messages: [message("m1")] });
  const list = container.querySelector("[data-message-list]");
  if (!list) throw new Error("there is no list");
  // The page of the tests has no heights.
  Object.defineProperty(list, "scrollHeight", { value: 2000 });
  // Two events, since only the second is a move upwards, from 900 to 400. That is what tells the
  // list that the reader has left the end.
  for (const top of [900, 400]) fireEvent.scroll(list, { target: { scrollTop: top } });
  const [theirs, mine] = [message("m2"), message("_opt_1", { authorId: "me" })];
  rerender(listOf({ messages: [message("m1"), theirs] }));
  screen.getByText("1 new message");
  // The user's own message takes the list to the end, where the count of new messages has no more
  // use.
  rerender(listOf({ messages: [message("m1"), theirs, mine] }));
  expect(screen.queryByText(/new message/)).toBeNull();
});

it("calls nothing new that was missed long ago and loads as the reader goes up", () => {
  // The minute is shifted by 10 so that it has two digits: 1 becomes 10:11 and 41 becomes 10:51.
  // Values above 49 would give no valid time.
  const at = (minute: number) => message(`m${minute}`, { createdAt: `2026-03-01T10:${10 + minute}:00.000Z` });
  const { rerender, container } = show({ messages: [at(1)] });
  const list = container.querySelector("[data-message-list]");
  if (!list) throw new Error("there is no list");
  Object.defineProperty(list, "scrollHeight", { value: 2000 });
  // A gap is named by the time of the message below it. This one says that something is missing
  // between 1 and 40.
  rerender(listOf({ messages: [at(1), at(40)], gaps: [at(40).createdAt] }));
  for (const top of [900, 400]) fireEvent.scroll(list, { target: { scrollTop: top } });
  // 20 and 21 fill part of the gap, above a message that was there before the reader went up. They
  // add rows without being news.
  rerender(listOf({ messages: [at(1), at(20), at(21), at(40)], gaps: [at(20).createdAt] }));
  expect(screen.queryByText(/new message/)).toBeNull();
  // Of the messages since then only 41 stands below the last one known, so the count is 1 and not
  // 3.
  rerender(listOf({ messages: [at(1), at(20), at(21), at(40), at(41)], gaps: [] }));
  screen.getByText("1 new message");
});

it("counts all that was missed while the reader was further up, and says that more is to come", () => {
  const at = (minute: number) => message(`m${minute}`, { createdAt: `2026-03-01T10:${10 + minute}:00.000Z` });
  const read = [at(1), at(2)];
  const { rerender, container } = show({ messages: read });
  const list = container.querySelector("[data-message-list]");
  if (!list) throw new Error("there is no list");
  Object.defineProperty(list, "scrollHeight", { value: 2000 });
  // Here the reader goes up before the later messages arrive, so all that follows 2 is new to
  // them, unlike in the test above.
  for (const top of [900, 400]) fireEvent.scroll(list, { target: { scrollTop: top } });
  // Three have come, and the open gap before 40 means that there may be more, hence the plus.
  rerender(listOf({ messages: [...read, at(40), at(41), at(42)], gaps: [at(40).createdAt] }));
  screen.getByText("3+ new messages");
  // The gap is closed by 20, which now counts with the other three; the number is exact and loses
  // its plus.
  rerender(listOf({ messages: [...read, at(20), at(40), at(41), at(42)], gaps: [] }));
  screen.getByText("4 new messages");
});

it("leaves the focus on one's own message when the engine has stored it", () => {
  const own = message("_opt_1", { authorId: "me", clientRequestId: "key-1", sendStatus: "sending" });
  // These fill a whole chunk, so that the user's own message begins the next one.
  const above = Array.from({ length: CHUNK_SIZE }, (_, index) => message(`m${index}`));
  const { rerender } = show({ messages: [...above, own] });
  const row = screen.getByText("Text of _opt_1").closest("article");
  row?.focus();
  // The stored message has another id but the same words, by which the page can be checked for the
  // same row.
  const stored = { ...message("m-stored", { authorId: "me" }), content: own.content };
  const { next } = receiveMessage([...above, own], stored);
  // First the list as the engine's message leaves it, then the same after the history is merged
  // in. In both the row must be the same element, since a row that was mounted anew would have
  // lost the focus.
  for (const messages of [next, mergeMessageHistory(next, [stored])]) {
    rerender(listOf({ messages }));
    expect(document.activeElement).toBe(row);
  }
});

it.each([
  { what: "a reaction is taken back", pressed: /1 reaction/, left: ["m1", "m2"] },
  { what: "a message is deleted", pressed: "Add reaction", left: ["m1"] },
])("keeps the keyboard among the messages when $what", async ({ pressed, left }) => {
  const reactions = [{ emoji: "👍", count: 1, users: ["me"] }];
  const { rerender } = show({ messages: [message("m1"), message("m2", { reactions })] });
  // The last match belongs to m2, whose button is gone after the rerender: in one case with its
  // reaction, in the other with the whole message.
  screen.getAllByRole("button", { name: pressed }).at(-1)?.focus();
  // To the browser, the focus is then a keyboard's.
  await userEvent.keyboard("x");
  // The messages are built anew without reactions, which takes the reaction back in the first
  // case.
  rerender(listOf({ messages: left.map((id) => message(id)) }));
  // The focus goes to the row of the last message left: m2 itself when only its reaction went, m1
  // when m2 was deleted.
  expect(document.activeElement).toBe(screen.getByText(`Text of ${left.at(-1)}`).closest("article"));
});

it("answers a coding agent's request for a tool", async () => {
  const onRespondToClaudePermission = vi.fn();
  const record = approvalRecordFromPermissionRequest({
    rawRequestId: 7,
    toolName: "bash",
    agentSlug: "coder",
    sessionId: null,
  });
  // The map's key is the string "7" while the request's own id is a number; the answers below must
  // carry the key.
  show({ pendingPermissions: new Map([["7", record]]), onRespondToClaudePermission });
  screen.getByText("coder");
  await userEvent.click(screen.getByRole("button", { name: "Allow once" }));
  // The props do not change after the first answer, so the card is still there for the second.
  await userEvent.click(screen.getByRole("button", { name: "Deny" }));
  expect(onRespondToClaudePermission.mock.calls).toEqual([
    ["7", "allow"],
    ["7", "deny"],
  ]);
});

it.each([
  [parkKey("apr_1"), "awaiting an authorized approver"],
  ['"perm_1"', "waiting for your approval"],
])("tells a member who has to decide on %s", (key, words) => {
  // The turn begins at 0, so whatever is parked now counts as asked during it.
  const turn = { agentSlug: "almanac", channelSlug: "general", parentId: null, anchorAt: 0, lastSignalAt: 0 };
  setParkedApproval("general", key, true, "almanac");
  show({
    workingTurns: [{ ...turn, starting: false, connectionLost: false, activity: "thinking", log: [] }],
  });
  screen.getByText(words);
  // The list is still mounted and follows the store, so the clearing runs inside act.
  act(() => clearChannelParks("general"));
});

it("tells a member that an agent without a turn, such as a workflow's, waits for an administrator", () => {
  // No turn is passed here, so the line has to come from the parked approval alone.
  setParkedApproval("general", parkKey("apr_1"), true, "almanac");
  show({ messages: [message("m1")] });
  screen.getByText(/is waiting… · awaiting an authorized approver/);
  act(() => clearChannelParks("general"));
});

// A question counts for a turn if it was asked no more than 2 seconds before the turn began. One
// from 60 seconds before belongs to earlier work, one from 50 milliseconds before to this turn.
it.each([
  { what: "at work that has asked something before", asked: -60_000, words: /is working…/ },
  { what: "waiting that asked as soon as it began", asked: -50, words: "waiting for your answer" },
])("shows an agent $what", ({ asked, words }) => {
  const now = Date.now();
  // The page hears of it first, and only then when it was asked.
  setParkedApproval("general", questionParkKey("q1"), true, "almanac");
  // The same key again, now with a time: the later report must replace the time under which the
  // question was first parked.
  setParkedApproval("general", questionParkKey("q1"), true, "almanac", now + asked);
  const turn = { agentSlug: "almanac", channelSlug: "general", parentId: null, anchorAt: now, lastSignalAt: now };
  show({ workingTurns: [{ ...turn, starting: false, connectionLost: false, activity: "thinking", log: [] }] });
  screen.getByText(words);
  act(() => clearChannelParks("general"));
});

it("offers to end a mark whose message is older than the list, and one writes on", async () => {
  const onMarkAsRead = vi.fn();
  // The marked message is not in the list, so the line falls back to the first message by others
  // after unreadSince.
  const marked = { messages: [message("m1")], unreadFromId: "older", unreadSince: "2026-03-01T00:00:00.000Z" };
  render(
    <main>
      {listOf({ ...marked, onMarkAsRead })}
      <div className="composer">
        <textarea />
      </div>
    </main>,
  );
  screen.getByText("New messages");
  await userEvent.click(screen.getByRole("button", { name: "Mark as read" }));
  expect(onMarkAsRead).toHaveBeenCalledOnce();
  // The button would keep the focus after a click; it has to move on to the composer's textarea,
  // which is why the list is drawn inside a page with one.
  expect(document.activeElement?.tagName).toBe("TEXTAREA");
});
