import { isRecord, type UnknownRecord } from "../../../shared/is-record";
import { textOr } from "../../egress/engine-requests";
import type { ChannelNotification } from "../../notifications/notification-manager";

export interface FrameEffect {
  /** It adds to the channel's unread count, unless the user is looking at the channel. */
  countsAsUnread: boolean;
  notification: ChannelNotification | null;
}

export interface FrameReader {
  userId(): string | null;
  isAgentDemoted(slug: string): boolean;
}

const NOTHING: FrameEffect = { countsAsUnread: false, notification: null };

/**
 * What a channel's frame means for somebody who is not looking. Frames that were missed while offline still count, but
 * stay quiet: a reconnect must not fire a burst of notifications. An agent that waits for an answer is heard all the same.
 */
export function effectOfFrame(frame: UnknownRecord, isDm: boolean, reader: FrameReader): FrameEffect {
  const notify = (notification: ChannelNotification): FrameEffect => ({ countsAsUnread: false, notification });
  const agent = textOr(frame.agentSlug, "");

  // The urgency comes from the frame's type alone, so neither a page nor an agent's words can claim it.
  if (frame.type === "ask_user") {
    const content = textOr(fieldOf(frame.payload, "title"), "An agent needs your input");
    return notify({ type: "ask_user", urgent: !reader.isAgentDemoted(agent), authorName: agent, content, isDm });
  }
  const isQuiet = frame.replayed === true;
  if (frame.type === "message") {
    if (frame.authorType === "system" || isBy(frame.authorId, reader.userId())) return NOTHING;
    return { countsAsUnread: true, notification: isQuiet ? null : messageNotification(frame, isDm) };
  }
  if (isQuiet) return NOTHING;

  const title = textOr(fieldOf(frame.task, "title"), "Untitled");
  switch (frame.type) {
    case "agent_complete":
      return notify({
        type: "agent_complete",
        authorName: agent,
        content: `Agent @${agent} finished responding`,
        messageId: textOrNull(frame.messageId),
        isDm,
      });
    case "task_created":
      return notify({ type: "task_created", content: `New task: ${title}`, isDm });
    case "task_updated":
      if (fieldOf(frame.task, "status") !== "completed") return NOTHING;
      return notify({ type: "task_completed", content: `Task completed: ${title}`, isDm });
    default:
      return NOTHING;
  }
}

function messageNotification(frame: UnknownRecord, isDm: boolean): ChannelNotification {
  return {
    type: "message",
    authorName: textOrNull(frame.authorName),
    authorType: textOrNull(frame.authorType),
    content: textOrNull(frame.content),
    mentions: Array.isArray(frame.mentions) ? frame.mentions.map(String) : [],
    messageId: textOrNull(frame.id),
    parentId: textOrNull(frame.parentId),
    isDm,
  };
}

const isBy = (authorId: unknown, userId: string | null) => userId !== null && String(authorId) === userId;
const fieldOf = (value: unknown, field: string) => (isRecord(value) ? value[field] : undefined);
const textOrNull = (value: unknown) => textOr(value, "") || null;
