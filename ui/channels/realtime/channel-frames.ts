/*
 * Turns the untyped events of a channel's stream into typed frames, or into null where one can't
 * be used. An event's type picks its schema from one union, and small field schemas decide how
 * strict each field is. A misfit in a field without a fallback rejects the whole frame, while a
 * field with one is replaced and the rest survives. The frame types are inferred from the schemas,
 * so a change to a schema reaches the code that switches on its frames.
 */
import { z } from "zod";
import type { AskUserPayload } from "../../agents";
import { withEmoji } from "../record";
import type { AgentSession, AgentSessionStep } from "./channel-socket-state";

const text = z.string();
const anything = z.unknown().optional();
/**
 * A value of the wrong type counts as absent: a numeric editedAt gives undefined and the edit
 * still goes through.
 */
const optionalText = z.string().optional().catch(undefined);
/**
 * Missing, null and empty ids all come out as null, so readers have one form to test for. A number
 * has no fallback here and rejects the frame.
 */
const parentId = z
  .string()
  .nullish()
  .transform((id) => id || null);
const count = z.number().catch(0);
/**
 * One entry without a string userId makes the whole list undefined rather than shorter; a bad name
 * just becomes empty.
 */
const presence = z
  .array(z.object({ userId: text, userName: text.catch("") }))
  .optional()
  .catch(undefined);
const reactions = z
  .array(z.object({ emoji: text, count: z.number(), users: z.array(text).catch([]) }))
  .transform(withEmoji);
/**
 * Width and height may be missing or null, but a width of "640" fails the attachment, and the
 * message then loses its whole attachments list.
 */
const attachment = z.object({
  id: text,
  fileName: text.catch(""),
  fileType: text.catch(""),
  fileSize: count,
  width: z.number().nullish(),
  height: z.number().nullish(),
});
const thread = z
  .object({ id: text, replyCount: z.number(), lastReplyAt: text.nullable(), replyAuthors: z.array(text) })
  .optional()
  .catch(undefined);
// The cards that show these take them as they come.
const askPayload = z.custom<AskUserPayload>((value) => typeof value === "object" && value !== null);
/**
 * Object() turns null into an empty object, so the test of the id fails instead of throwing. The
 * other fields of AgentSession go unchecked, whatever the type says.
 */
const session = z.custom<AgentSession>((value) => text.safeParse(Object(value).id).success);
const sessionStep = z.custom<AgentSessionStep>((value) => text.safeParse(Object(value).id).success);
/** The user whose request made the change; absent when an agent or the engine did. */
const userId = optionalText;

/**
 * Keys that aren't named in fields are stripped, so a new field stays invisible to readers until
 * it is listed. The literal type is what the union selects by.
 */
const frame = <Type extends string, Fields extends z.core.$ZodLooseShape>(type: Type, fields: Fields) =>
  z.object({ type: z.literal(type), ...fields });

/**
 * Without a string id, content or createdAt the message is dropped. An authorType outside these
 * three becomes "user".
 */
const messageFrame = frame("message", {
  id: text,
  authorId: text.catch(""),
  authorType: z.enum(["user", "agent", "system"]).catch("user"),
  authorName: text.catch(""),
  content: text,
  mentions: z.array(text).optional().catch(undefined),
  createdAt: text,
  parentId,
  broadcast: anything,
  attachments: z.array(attachment).optional().catch(undefined),
  metadata: anything,
  guest: anything,
  replayed: anything,
});

/**
 * Loose, unlike the frames above: keys beyond type and userId are kept, unchecked. One schema
 * serves all six types.
 */
const listFrame = z.looseObject({
  type: z.enum([
    "list_created",
    "list_updated",
    "list_deleted",
    "list_item_created",
    "list_item_updated",
    "list_item_deleted",
  ]),
  userId,
});
export type ChannelListFrame = z.infer<typeof listFrame>;

/** Every frame of a channel's stream that its screen reacts to. */
const channelFrame = z.discriminatedUnion("type", [
  frame("connected", {
    resumeSince: anything,
    streamSeq: anything,
    connections: count,
    reachabilityEnabled: anything,
    presence,
    pendingApprovals: z.array(z.unknown()).optional().catch(undefined),
  }),
  frame("replay_complete", {}),
  frame("cursor_expired", {}),
  frame("command_ack", {
    clientRequestId: anything,
    commandType: anything,
    applied: anything,
    deduplicated: anything,
    result: anything,
  }),
  /** The host's own: by their places among the message's pictures. It keeps them as another message until they are taken. */
  frame("pictures_refused", { clientRequestId: text, pictures: z.array(z.number()), keptAs: text }),
  frame("error", { error: anything, code: anything, clientRequestId: anything }),

  messageFrame,
  frame("message_edited", { messageId: text, content: text, editedAt: optionalText }),
  /** Not every engine tells what is left of the thread that it was a reply in. */
  frame("message_deleted", { messageId: text, thread }),
  frame("reaction_update", { messageId: text, reactions }),
  frame("pins_changed", { messageId: text, isPinned: z.boolean() }),
  frame("typing", { userId: text, userName: text.catch(""), parentId }),
  frame("presence", { connections: count, presence }),
  frame("read_marker", { userId: text, userName: text.catch(""), lastReadAt: text }),
  frame("channel_updated", { description: text }),
  frame("members_changed", {}),

  frame("agent_token", { agentSlug: text, text: text.catch(""), parentId }),
  frame("agent_tool_call", { agentSlug: text, toolName: text.catch(""), args: anything, parentId }),
  frame("agent_tool_result", {
    agentSlug: text,
    toolName: text.catch(""),
    result: anything,
    isError: anything,
    parentId,
  }),
  frame("agent_complete", { agentSlug: text }),

  frame("ask_user", { requestId: text, agentSlug: text.catch(""), payload: askPayload }),
  frame("ask_user_resolved", {
    requestId: text,
    resolvedBy: optionalText,
    value: optionalText,
    skipped: anything,
    answers: z.record(text, text.nullable()).optional().catch(undefined),
  }),
  frame("approval_pending", { approvalId: anything, agentSlug: anything }),
  frame("approval_resolved", { approvalId: anything }),
  frame("claude_permission_request", {
    requestId: anything,
    agentSlug: optionalText,
    toolName: optionalText,
    description: optionalText,
    startedBy: anything,
    sessionId: optionalText,
    session_id: optionalText,
  }),
  frame("claude_permission_resolved", { requestId: anything, behavior: anything, resolvedBy: optionalText }),
  frame("claude_permission_cancelled", { requestId: anything }),

  frame("session_created", { session }),
  frame("session_updated", { session }),
  frame("session_step", { sessionId: text, step: sessionStep }),
  frame("session_complete", { sessionId: text, result: optionalText, session: session.optional().catch(undefined) }),
  frame("session_deleted", { sessionId: text }),

  frame("task_created", { task: anything, userId }),
  frame("task_updated", { task: anything, userId }),
  frame("memory_updated", { entry: anything, userId }),
  frame("tool_changed", { tool: text }),
  frame("config_updated", { fileName: text, version: anything, userId }),
  frame("activity", { activity: anything, userId }),
  listFrame,
  frame("search_results", { query: text, results: z.array(z.unknown()), total: count }),
  frame("digest_generated", { digest: anything }),
]);

export type ChannelLiveFrame = z.infer<typeof channelFrame>;
/**
 * The six list types share one member of the union, so asking for "list_created" alone gives
 * never; use ChannelListFrame for those.
 */
export type LiveFrameOf<Type extends ChannelLiveFrame["type"]> = Extract<ChannelLiveFrame, { type: Type }>;

/** Null for a frame that no screen of the channel knows, or that lacks what its type needs. */
export function parseChannelFrame(event: unknown): ChannelLiveFrame | null {
  // safeParse doesn't throw: an unknown type or a failed field leaves data undefined, which
  // becomes null here.
  return channelFrame.safeParse(event).data ?? null;
}

/**
 * The id must be 1 to 128 of these characters, or the reference is refused. A missing, empty or
 * wrong agentSlug becomes null and the id is still usable.
 */
const approvalRef = z.object({
  approvalId: z.string().regex(/^[A-Za-z0-9_:-]{1,128}$/),
  agentSlug: z.string().min(1).nullable().catch(null),
});

export const parsePendingApprovalRef = (value: unknown): z.infer<typeof approvalRef> | null =>
  approvalRef.safeParse(value).data ?? null;
