/*
 * Checks the pure functions that build a thread's list: merging the loaded page with live news,
 * and joining pages into one run of replies without a hole. No engine or rendering is needed;
 * messages are made by hand and the results compared by id, text and order.
 */
import { expect, it } from "vitest";
import type { ChannelMessage } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import { mergeThreadReplies, withEarlierReplies, withNewestReplies } from "./thread-replies";

/**
 * The minute follows a fixed 0, so it must be a single digit.
 */
const reply = (id: string, minute: number, fields: Partial<ChannelMessage> = {}) =>
  sampleMessage(id, { createdAt: `2026-03-02T08:0${minute}:00.000Z`, parentId: "root", ...fields });

// Two replies drop out for different reasons: "deleted" is named in `deletedIds`, while "left the
// live list" was seen live and is there no longer. `_opt_1` is skipped because the page already
// has its stored id, "edited". `_opt_2` passes the merge and is dropped by `settleWaiting`.
it("lays what came live over the replies of the page", () => {
  const replies = mergeThreadReplies({
    rootId: "root",
    fetched: [
      reply("both", 1, { content: "old", isBookmarked: true }),
      reply("edited", 2),
      reply("deleted", 3),
      reply("left the live list", 4),
    ],
    live: [
      reply("new", 5),
      reply("both", 1, { content: "live" }),
      reply("elsewhere", 6, { parentId: "other" }),
      reply("_opt_1", 2, { sendStatus: "sent", serverId: "edited" }),
      reply("_opt_2", 2, { sendStatus: "sending", clientRequestId: "k2", content: "better" }),
    ],
    seenLive: new Set(["both", "left the live list"]),
    deletedIds: new Set(["deleted"]),
    editsByMessage: new Map([["edited", { content: "better", editedAt: "2026-03-02T09:00:00.000Z" }]]),
    reactionsByMessage: new Map([["edited", [{ emoji: "👀", count: 1, users: ["u2"] }]]]),
  });
  expect(replies.map(({ id, content }) => [id, content])).toEqual([
    ["both", "live"],
    ["edited", "better"],
    ["new", "new"],
  ]);
  // The live copy says nothing of the bookmark, so the page's value shows through.
  expect(replies[0]?.isBookmarked).toBe(true);
  expect(replies[1]?.reactions?.[0]?.emoji).toBe("👀");
});

it("shows the text that was changed last when changes were missed", () => {
  // Hour 2 gives the text "at 2", changed at 12:00. The times are compared as strings, which works
  // because they share one format.
  const changed = (id: string, hour: number) =>
    reply(id, 1, { content: `at ${hour}`, editedAt: `2026-03-02T1${hour}:00:00.000Z` });
  // For "missed" the page is newer than the live copy, for "heard" it is older, and for "missed
  // the second" it is newer than the edit that a frame told of. The later text wins each time.
  const replies = mergeThreadReplies({
    rootId: "root",
    fetched: [changed("missed", 2), changed("heard", 1), changed("missed the second", 2)],
    live: [changed("missed", 1), changed("heard", 2)],
    seenLive: new Set(["missed", "heard"]),
    deletedIds: new Set(),
    editsByMessage: new Map([["missed the second", { content: "at 1", editedAt: "2026-03-02T11:00:00.000Z" }]]),
    reactionsByMessage: new Map(),
  });
  expect(replies.map(({ content }) => content)).toEqual(["at 2", "at 2", "at 2"]);
});

it("knows whether replies are missing, whatever was loaded before", () => {
  const thread = Array.from({ length: 260 }, (_, index) => reply(`r${index}`, 0));
  // `newest(180)` is r80 to r179, and `around(80)` is r30 to r129.
  const newest = (count: number) => thread.slice(0, count).slice(-100);
  const around = (at: number) => thread.slice(Math.max(0, at - 50), at + 50);
  // Compares the replies with the same stretch of the thread, so a hole or a double fails, then
  // returns the first id, the last id and whether the start is reached.
  const placeOf = ({ replies, reachesStart }: ReturnType<typeof withNewestReplies>) => {
    // Without one missing between them.
    expect(replies).toEqual(thread.slice(thread.findIndex(({ id }) => id === replies[0]?.id)).slice(0, replies.length));
    return [replies[0]?.id, replies.at(-1)?.id, reachesStart];
  };
  const few = withNewestReplies({ replies: [], reachesStart: true }, newest(20));
  expect(placeOf(few)).toEqual(["r0", "r19", true]);
  // The page r10 to r109 meets the known r0 to r19 at r10, so r0 to r9 are kept before it.
  expect(placeOf(withNewestReplies(few, newest(110)))).toEqual(["r0", "r109", true]);
  // More came while the line was broken than one page holds.
  const many = withNewestReplies(few, newest(180));
  // r80 to r179 shares nothing with r0 to r19, so the old ones are given up.
  expect(placeOf(many)).toEqual(["r80", "r179", false]);
  const more = withEarlierReplies(many, around(80), "r80");
  expect(placeOf(more)).toEqual(["r30", "r179", false]);
  // The same page again adds nothing, and r80 stands at place 50 in it, so what was known is
  // returned unchanged.
  expect(placeOf(withEarlierReplies(more, around(80), "r80"))).toEqual(["r30", "r179", false]);
  expect(placeOf(withNewestReplies(more, newest(200)))).toEqual(["r30", "r199", false]);
  // Only 30 replies stand before r30 in its page, fewer than half a page, so the start is reached.
  expect(placeOf(withEarlierReplies(more, around(30), "r30"))).toEqual(["r0", "r179", true]);
});
