/*
 * Reads the comments on a task and the events of its history. Both parsers go through Fields and
 * give an empty text for an absent id. Optional lists stay undefined when the service sends none,
 * which differs from an empty list.
 */
import { Fields } from "./fields";

export type CrewlineComment = ReturnType<typeof parseCrewlineComment>;

export function parseCrewlineComment(value: unknown) {
  const comment = new Fields(value);
  return {
    id: comment.text("id") ?? "",
    authorName: comment.text("authorName"),
    /** "human", "agent" or "system". */
    authorType: comment.text("authorType"),
    authorId: comment.text("authorId") ?? null,
    content: comment.text("content", "body") ?? "",
    createdAt: comment.text("createdAt"),
    isEdited: comment.flag("isEdited"),
    /** The comment that a reply answers. */
    parentId: comment.text("parentId") ?? null,
    reactions: comment.list("reactions")?.flatMap((entry) => {
      const reaction = new Fields(entry);
      const [id, emoji] = [reaction.text("id"), reaction.text("emoji")];
      // A reaction needs both an id and an emoji; one that lacks either is dropped without
      // touching the rest.
      return id && emoji ? [{ id, emoji, userName: reaction.text("userName") }] : [];
    }),
    attachments: comment.list("attachments"),
    mentions: comment.list("mentions"),
  };
}

export type CrewlineHistoryEvent = ReturnType<typeof parseCrewlineHistoryEvent>;

/**
 * The kind may also come under the name "type"; with neither it is "event".
 */
export function parseCrewlineHistoryEvent(value: unknown) {
  const event = new Fields(value);
  return {
    id: event.text("id") ?? "",
    kind: event.text("kind", "type") ?? "event",
    reason: event.text("reason"),
    fromAgentId: event.text("fromAgentId"),
    toAgentId: event.text("toAgentId"),
    contextNote: event.text("contextNote"),
    createdBy: event.text("createdBy"),
    createdAt: event.text("createdAt"),
  };
}
