import { expect, it } from "vitest";
import type { ChannelMessage } from "../record";
import { mergeThreadReplies } from "./thread-replies";

const reply = (id: string, minute: number, fields: Partial<ChannelMessage> = {}): ChannelMessage => ({
  id,
  authorId: "u1",
  authorType: "user",
  authorName: "Ines",
  content: id,
  mentions: [],
  createdAt: `2026-03-02T08:0${minute}:00.000Z`,
  parentId: "root",
  replyCount: 0,
  ...fields,
});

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
  expect(replies[0]?.isBookmarked).toBe(true);
  expect(replies[1]?.reactions?.[0]?.emoji).toBe("👀");
});
