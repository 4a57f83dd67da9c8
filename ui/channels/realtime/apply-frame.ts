/*
 * Turns one live frame into the fields of the channel's state that it changes; the caller merges
 * them, and fields left out stay as they were. Edits, pins and reactions are written twice, into
 * the loaded message and into a map by message id, so that they are on record even when the
 * message is not in the list. A frame with nothing to change here gives back the state itself.
 */
import type { ChannelMessage } from "../record";
import type { ChannelLiveFrame } from "./channel-frames";
import { type AgentSession, type ChannelSocketState, withEntry, withoutEntry } from "./channel-socket-state";

type Change = Partial<ChannelSocketState>;

function changeMessage(
  messages: ChannelMessage[],
  id: string,
  change: (message: ChannelMessage) => ChannelMessage,
): ChannelMessage[] {
  // An unknown id gives -1, and `messages[-1]` is undefined, so the same array comes back. Calling
  // `with` unchecked would replace the last message, since it counts -1 from the end.
  const index = messages.findIndex((message) => message.id === id);
  const message = messages[index];
  return message ? messages.with(index, change(message)) : messages;
}

function withSession(state: ChannelSocketState, id: string, change: (known: AgentSession) => AgentSession): Change {
  // Steps and completions of an unknown session are dropped, as there is no record to build them
  // on.
  const known = state.sessions.get(id);
  return known ? { sessions: withEntry(state.sessions, id, change(known)) } : state;
}

/** Null when all stay, so that nothing is drawn again. */
function without<T>(entries: ReadonlyMap<string, T>, isSettled: (entry: T) => boolean): Map<string, T> | null {
  const left = [...entries].filter(([, entry]) => !isSettled(entry));
  // Entries are only taken out here, so a smaller number is enough to tell that something changed.
  return left.length < entries.size ? new Map(left) : null;
}

/** What was answered or decided has had its time once people write on. */
function withoutSettled({ pendingAskUsers, pendingPermissions }: ChannelSocketState): Change {
  // Spreading null adds no key: a map with nothing settled is missing from the change and keeps
  // its identity.
  const asks = without(pendingAskUsers, (ask) => ask.resolved === true);
  const permissions = without(pendingPermissions, (prompt) => prompt.status !== "pending");
  return { ...(asks && { pendingAskUsers: asks }), ...(permissions && { pendingPermissions: permissions }) };
}

/**
 * Matches by `serverId` where a message has one, otherwise by `id`. The ids join `deletedIds` even
 * when no loaded message bears them.
 */
export const withoutMessages = ({ messages, deletedIds }: ChannelSocketState, ids: readonly string[]): Change => ({
  messages: messages.filter(({ id, serverId = id }) => !ids.includes(serverId)),
  deletedIds: new Set([...deletedIds, ...ids]),
});

/** What a frame changes in the channel's state by itself. Timers, sends and prompts belong to their own modules. */
export function applyFrame(state: ChannelSocketState, frame: ChannelLiveFrame, now = Date.now()): Change {
  switch (frame.type) {
    // A missing list empties `onlineUsers` here, whereas "connected" keeps the earlier map when
    // its list is missing or empty.
    case "presence":
      return {
        connectionCount: frame.connections,
        onlineUsers: new Map(frame.presence?.map(({ userId, userName }) => [userId, userName])),
      };
    case "connected":
      return {
        connected: true,
        connectionCount: frame.connections,
        reachabilityEnabled: Boolean(frame.reachabilityEnabled),
        ...(frame.presence?.length && {
          onlineUsers: new Map(frame.presence.map(({ userId, userName }) => [userId, userName])),
        }),
      };

    case "read_marker": {
      const { userId, userName, lastReadAt } = frame;
      return { readers: withEntry(state.readers, userId, { userId, userName, lastReadAt }) };
    }
    case "pins_changed": {
      const { messageId, isPinned } = frame;
      return {
        messages: changeMessage(state.messages, messageId, (message) => ({ ...message, isPinned })),
        pinsByMessage: withEntry(state.pinsByMessage, messageId, { isPinned }),
        pinsVersion: state.pinsVersion + 1,
      };
    }
    case "channel_updated":
      return { topic: frame.description };
    case "members_changed":
      return { membersVersion: state.membersVersion + 1 };

    case "message":
      // The message itself is not added here. Only a user's message outside a thread clears what
      // is settled; replies and agents' messages leave it standing.
      return frame.authorType === "user" && !frame.parentId ? withoutSettled(state) : state;
    case "message_edited": {
      // A frame without a time gets `now`, and the message and the map share that one value.
      const { messageId, content, editedAt = new Date(now).toISOString() } = frame;
      return {
        messages: changeMessage(state.messages, messageId, (message) => ({
          ...message,
          content,
          editedAt,
          editCount: (message.editCount ?? 0) + 1,
        })),
        editsByMessage: withEntry(state.editsByMessage, messageId, { content, editedAt }),
      };
    }
    case "message_deleted": {
      const { thread } = frame;
      const messages = thread
        ? changeMessage(state.messages, thread.id, (root) => ({ ...root, ...thread }))
        : state.messages;
      // Searched in the state from before the removal, because its `isPinned` decides below
      // whether the pins have to be counted as changed.
      const deleted = state.messages.find(({ id, serverId = id }) => serverId === frame.messageId);
      return {
        ...withoutMessages({ ...state, messages }, [frame.messageId]),
        // An older message may have been pinned, too.
        ...((!deleted || deleted.isPinned) && { pinsVersion: state.pinsVersion + 1 }),
      };
    }
    case "reaction_update": {
      const { messageId, reactions } = frame;
      return {
        messages: changeMessage(state.messages, messageId, (message) => ({ ...message, reactions })),
        reactionsByMessage: withEntry(state.reactionsByMessage, messageId, reactions),
      };
    }

    case "agent_token": {
      const { agentSlug, text, parentId } = frame;
      // Tokens add up: "Hel" and then "lo" give "Hello". A token that names no parent keeps the
      // one known from earlier.
      const earlier = state.streamingAgents.get(agentSlug);
      return {
        streamingAgents: withEntry(state.streamingAgents, agentSlug, {
          text: (earlier?.text ?? "") + text,
          parentId: parentId ?? earlier?.parentId ?? null,
        }),
      };
    }
    case "agent_tool_call":
    case "agent_tool_result": {
      const { agentSlug, toolName, parentId } = frame;
      const progress =
        frame.type === "agent_tool_call"
          ? { args: frame.args }
          : { result: frame.result, isError: frame.isError === true };
      // There is one entry per agent, built afresh each time: a result takes the place of the
      // call, whose `args` are not carried over.
      const call = { agentSlug, toolName, parentId, timestamp: now, ...progress };
      return { activeToolCalls: withEntry(state.activeToolCalls, agentSlug, call) };
    }
    case "agent_complete":
      return {
        streamingAgents: withoutEntry(state.streamingAgents, frame.agentSlug),
        activeToolCalls: withoutEntry(state.activeToolCalls, frame.agentSlug),
      };

    case "ask_user": {
      const { requestId, agentSlug, payload } = frame;
      return { pendingAskUsers: withEntry(state.pendingAskUsers, requestId, { requestId, agentSlug, payload }) };
    }
    case "ask_user_resolved": {
      const asked = state.pendingAskUsers.get(frame.requestId);
      if (!asked) return state;
      // The answered question stays in the map, marked as resolved, until `withoutSettled` drops
      // it.
      const answered = {
        ...asked,
        resolved: true,
        resolvedBy: frame.resolvedBy,
        resolvedValue: frame.value,
        resolvedSkipped: frame.skipped === true,
        resolvedAnswers: frame.answers,
      };
      return { pendingAskUsers: withEntry(state.pendingAskUsers, frame.requestId, answered) };
    }

    case "session_created":
      return { sessions: withEntry(state.sessions, frame.session.id, frame.session) };
    case "session_updated": {
      const { session } = frame;
      // Unlike a step or a completion, an update for an unknown session adds it, with just the
      // fields of the frame.
      return { sessions: withEntry(state.sessions, session.id, { ...state.sessions.get(session.id), ...session }) };
    }
    case "session_step":
      // Merges into the step with the same id; a step that the session does not list is not added.
      return withSession(state, frame.sessionId, (session) => ({
        ...session,
        steps: session.steps?.map((step) => (step.id === frame.step.id ? { ...step, ...frame.step } : step)),
      }));
    case "session_complete":
      // `frame.session` is spread last, so a status or result in it wins over the two set here.
      return withSession(state, frame.sessionId, (session) => ({
        ...session,
        status: "completed",
        result: frame.result,
        ...frame.session,
      }));
    case "session_deleted":
      return { sessions: withoutEntry(state.sessions, frame.sessionId) };

    default:
      return state;
  }
}
