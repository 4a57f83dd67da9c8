/*
 * Follows a channel message through the record functions: from the engine's row to a record, into
 * the live list with its page, and on to the settling of the sender's own unsent row. Most cases
 * build small lists with the helpers below and compare the ids that come out, so the order of rows
 * is checked as well. An unsent row can meet its stored message by acknowledged id, by request key
 * or by equal text, and the cases set these ways against each other.
 */
import { describe, expect, it } from "vitest";
import {
  type ChannelMessage,
  type ChannelMessageRow,
  deletedMeanwhile,
  findOptimisticMatch,
  mergeMessageHistory,
  normaliseServerMessage,
  parseMessageHistory,
  parseMessageMetadata,
  reconcileCommandAck,
  selectTopLevelMessages,
  settleWaiting,
} from ".";
import { sampleMessage } from "./testing/sample-message";

/**
 * Padded to two digits because times are compared as text: minute 3 has to sort before minute 10.
 */
const at = (minute: number) => `2026-03-02T08:${String(minute).padStart(2, "0")}:00.000Z`;

/**
 * Without a time of their own, all messages share minute 10, so a case that depends on order or
 * age has to set createdAt.
 */
const message = (id: string, fields: Partial<ChannelMessage> = {}) =>
  sampleMessage(id, { createdAt: at(10), ...fields });

/**
 * The prefix is what makes the row count as unsent, and the key follows from the id: sending("1")
 * is _opt_1 with key-1. Fields come last, so a case can turn the row into a failed or acknowledged
 * one.
 */
const sending = (id: string, fields: Partial<ChannelMessage> = {}) =>
  message(`_opt_${id}`, { sendStatus: "sending", clientRequestId: `key-${id}`, ...fields });

const ids = (messages: ChannelMessage[] | undefined) => messages?.map(({ id }) => id);

describe("a row of the history", () => {
  const row: ChannelMessageRow = {
    id: "cmsg_1",
    author_id: "u1",
    author_type: "user",
    author_name: "Ines",
    content: "See [attachment:att_9]",
    created_at: at(1),
  };

  it("becomes a record with every empty field in its own form", () => {
    const record = normaliseServerMessage({
      ...row,
      parent_id: "",
      mentions: '[{"slug":"tomasz"},{"slug":"almanac"}]',
      reply_authors: "Tomasz||Leila",
      reply_count: null,
      attachments: [{ id: "att_9", file_name: "night.png", file_type: "image/png", file_size: 9 }],
      metadata: "not JSON",
    });
    expect(record).toMatchObject({
      parentId: null,
      mentions: ["tomasz", "almanac"],
      replyAuthors: ["Tomasz", "Leila"],
      replyCount: 0,
      attachments: [{ fileName: "night.png", fileSize: 9 }],
      metadata: undefined,
    });
  });

  it("fails the page when its mentions cannot be read", () => {
    // Unreadable mentions throw, unlike unreadable metadata, which the case above expects to be
    // dropped while the rest of the record stays.
    expect(() => normaliseServerMessage({ ...row, mentions: "{" })).toThrow();
  });

  // The last value is a well-formed object, but its text is longer than 65,536 characters, and it
  // too has to come out as undefined.
  it.each([
    [{ blocks: [] }, { blocks: [] }],
    ['{"trace_id":"t1"}', { trace_id: "t1" }],
    ["[1]", undefined],
    [[1], undefined],
    [7, undefined],
    ["", undefined],
    [`{"a":"${"x".repeat(65_536)}"}`, undefined],
  ])("takes only an object as metadata (%#)", (value, metadata) => {
    expect(parseMessageMetadata(value)).toEqual(metadata);
  });
});

describe("a page of history", () => {
  it("replaces what it holds, keeps what is not stored yet, and sorts by time", () => {
    const live = [
      message("a", { createdAt: at(3), content: "old", isBookmarked: true }),
      sending("acknowledged", { serverId: "b", sendStatus: "sent" }),
      sending("unsent", { createdAt: at(5), content: "b" }),
      message("_err_1", { createdAt: at(6) }),
    ];
    const page = [message("b", { createdAt: at(4) }), message("a", { createdAt: at(3), content: "new" })];
    const merged = mergeMessageHistory(live, page);
    // The acknowledged row goes because its serverId "b" is in the page. The unsent one stays
    // although its text is "b", since merging looks at ids and never at words.
    expect(ids(merged)).toEqual(["a", "b", "_opt_unsent", "_err_1"]);
    // The page's fields are spread over the live ones, so its content wins while a bookmark that
    // it doesn't mention survives.
    expect(merged[0]).toMatchObject({ content: "new", isBookmarked: true });
    expect(live).toHaveLength(4);
  });

  // The page spans minutes 5 to 8. An end that isn't reached is compared strictly, so a message of
  // the same minute as that end isn't reported. An end that is reached has no bound, and so the
  // message at minute 9 counts as deleted in the second case.
  it.each([
    ["between others", false, false, ["deleted"]],
    ["the newest", false, true, ["deleted", "after the page", "of the last's moment"]],
    ["the first", true, false, ["before the page", "of the first's moment", "deleted"]],
  ])("tells what was deleted while frames were missed, in a page of %s", (_, reachesStart, reachesEnd, expected) => {
    const messages = [message("first", { createdAt: at(5) }), message("last", { createdAt: at(8) })];
    const whenAsked = [
      message("before the page", { createdAt: at(4) }),
      message("of the first's moment", { createdAt: at(5) }),
      message("first", { createdAt: at(5) }),
      message("deleted", { createdAt: at(6) }),
      sending("unsent", { createdAt: at(7) }),
      message("_err_1", { createdAt: at(7) }),
      message("after the page", { createdAt: at(9) }),
      message("of the last's moment", { createdAt: at(8) }),
    ];
    expect(deletedMeanwhile(whenAsked, { messages, reachesStart, reachesEnd })).toEqual(expected);
  });
});

describe("a stored message finds the sender's own row", () => {
  const rows = [
    message("stored"),
    sending("1", { content: "Good  morning" }),
    sending("2", { content: "Good morning" }),
    sending("reply", { content: "Good morning", parentId: "stored" }),
    sending("acked", { content: "Else", serverId: "cmsg_7" }),
  ];

  it.each([
    ["by the acknowledged id first", { id: "cmsg_7", content: "Good morning" }, 4],
    ["else the first with the same text", { content: "Good morning\n[attachment:att_x-1]" }, 1],
    ["in the same thread", { content: "Good morning", parentId: "stored" }, 3],
    ["but none of another author", { content: "Good morning", authorId: "u2" }, -1],
    ["nor another text", { content: "Good night" }, -1],
  ])("%s", (_, fields, index) => {
    // The expected number is a position in rows. The acknowledged row at 4 wins although its text
    // is "Else". The second case finds 1, as tokens are removed and white space is collapsed
    // before texts are compared, and row 0 is passed over because it is stored already.
    expect(findOptimisticMatch(rows, message("cmsg_1", fields))).toBe(index);
  });
});

describe("a stored message that was loaded before its acknowledgement has come", () => {
  const row = sending("1", { content: "ok", createdAt: at(10) });

  // The row is from minute 10 and the clocks may differ by 60 seconds, so a stored message of
  // minute 9 still matches and one of minute 8 doesn't. Where only a picture is left, the whole
  // content is compared, token included: an empty row therefore doesn't match it.
  it.each<[string, Partial<ChannelMessage>, Partial<ChannelMessage>, boolean]>([
    ["takes the row's place", {}, { createdAt: at(12) }, true],
    ["does so though this clock is fast", {}, { createdAt: at(9) }, true],
    ["has a file's token, too", {}, { content: "ok [attachment:att_1]" }, true],
    [
      "has only a picture, whose token the row has",
      { content: "[attachment:att_1]" },
      { content: "[attachment:att_1]" },
      true,
    ],
    ["has only a picture, which may be another one", { content: "" }, { content: "[attachment:att_1]" }, false],
    ["was written long before the row", {}, { createdAt: at(8) }, false],
    ["belongs to another row", {}, { clientRequestId: "key-0" }, false],
    ["is somebody else's", {}, { authorId: "u2" }, false],
    ["stands in a thread", {}, { parentId: "root" }, false],
    ["is no answer to what was refused", { sendStatus: "failed" }, {}, false],
  ])("%s", (_, own, fields, isOne) => {
    const stored = message("cmsg_1", { content: "ok", ...fields });
    const shown = settleWaiting([stored, { ...row, ...own }]);
    expect(ids(shown)).toEqual(isOne ? ["cmsg_1"] : ["cmsg_1", "_opt_1"]);
    // By it the host's copy is known.
    if (isOne) expect(shown[0]?.clientRequestId).toBe("key-1");
  });

  it("is known by the key that the engine tells, whatever the words", () => {
    const page = parseMessageHistory({
      messages: [
        { id: "cmsg_0", client_request_id: "key-0", author_id: "u1", content: "ok", created_at: at(10) },
        { id: "cmsg_2", client_request_id: "key-2", author_id: "u1", content: "ok, changed", created_at: at(11) },
      ],
    });
    // This row has failed and its words differ, yet it goes, because key-2 is among the stored
    // keys. The other row has the same text as cmsg_0 but stays, as that message already bears
    // key-0.
    const late = sending("2", { content: "ok", createdAt: at(11), sendStatus: "failed" });
    expect(ids(settleWaiting(mergeMessageHistory([row, late], page)))).toEqual(["cmsg_0", "cmsg_2", "_opt_1"]);
  });

  it("stands for the first of two rows of the same text, and above the other", () => {
    // The first row hands key-1 to cmsg_1 and is taken out. A message with a key can't be matched
    // by text again, so the second row stays, and it moves below the stored message.
    const rows = [row, sending("2", { content: "ok" }), message("cmsg_1", { content: "ok", createdAt: at(12) })];
    expect(ids(settleWaiting(rows))).toEqual(["cmsg_1", "_opt_2"]);
  });
});

describe("an acknowledgement", () => {
  const ack = (fields: object) => ({
    clientRequestId: "key-1",
    applied: true,
    result: { messageId: "cmsg_1" },
    ...fields,
  });

  it.each([
    ["gives the row its stored id", {}, [], { id: "_opt_1", serverId: "cmsg_1", sendStatus: "sent" }],
    ["fails the row when it was not applied", { applied: false }, [], { id: "_opt_1", sendStatus: "failed" }],
    ["fails the row without a message", { result: null }, [], { id: "_opt_1", sendStatus: "failed" }],
    ["of a repeat settles the row", { deduplicated: true }, [], { id: "cmsg_1", sendStatus: undefined }],
  ])("%s", (_, fields, others, row) => {
    const outcome = reconcileCommandAck([sending("1"), ...others], ack(fields));
    // Even when the row has taken on its stored id, the outcome names the old one, under which its
    // send timer runs.
    expect(outcome?.tempId).toBe("_opt_1");
    expect(outcome?.next).toHaveLength(1);
    // Settling removes sendStatus from the row altogether, while toMatchObject wants an expected
    // undefined to be present as a property. The default in front supplies it.
    expect({ sendStatus: undefined, ...outcome?.next[0] }).toMatchObject(row);
  });

  it("removes the row when its stored message is there already", () => {
    // Giving the row its stored id here would leave two entries for cmsg_1.
    expect(ids(reconcileCommandAck([message("cmsg_1"), sending("1")], ack({}))?.next)).toEqual(["cmsg_1"]);
  });

  it("for a key that no row has changes nothing", () => {
    expect(reconcileCommandAck([sending("2")], ack({}))).toBeUndefined();
  });
});

it("shows broadcast replies among the channel's messages in the new look only", () => {
  const all = [
    message("root"),
    message("reply", { parentId: "root" }),
    message("both", { parentId: "root", broadcast: true }),
  ];
  // The two replies differ only in broadcast, so that flag alone brings "both" into the new look's
  // list.
  expect(ids(selectTopLevelMessages(all, "new"))).toEqual(["root", "both"]);
  expect(ids(selectTopLevelMessages(all, "classic"))).toEqual(["root"]);
});
