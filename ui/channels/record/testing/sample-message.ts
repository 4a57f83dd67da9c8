import type { ChannelMessage } from "../message";

/** A message that says its own id, with whatever the test is about. */
export const sampleMessage = (id: string, fields: Partial<ChannelMessage> = {}): ChannelMessage => ({
  id,
  authorId: "u1",
  authorType: "user",
  authorName: "Ines",
  content: id,
  mentions: [],
  createdAt: "2026-03-02T08:00:00.000Z",
  parentId: null,
  replyCount: 0,
  ...fields,
});
