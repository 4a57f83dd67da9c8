import { messageById } from "../channels/messages";
import { longestMessage, postMessage } from "../channels/post-message";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Place } from "./channel-stage";

/** Marks the reply of a turn that failed or was stopped: whatever waits for an answer has none yet. */
export const unfinished = { is_unfinished: true };

const cutNote = "(This answer is too long for one message: its end is missing.)\n\n";

/** What no message can hold is better read in part than not at all. */
const fitting = (text: string): string =>
  text.length > longestMessage ? `${cutNote}${text}`.slice(0, longestMessage) : text;

interface Reply extends Omit<Place, "startedBy"> {
  text: string;
  metadata?: Record<string, unknown>;
}

/** Puts into the channel what an agent has written, and gives the message's id; null where there is none. */
export function postReply(engine: Engine, { channel, agent, parentId, text, metadata }: Reply): string | null {
  if (!text.trim()) return null;
  try {
    return postMessage(engine, {
      channel,
      author: { id: agent.id, type: "agent", name: agent.name },
      content: fitting(text),
      parentId: parentId && messageById(engine.store, parentId) ? parentId : null,
      metadata,
      guest: !engine.channels.member(channel.id, agent.id),
    }).id;
  } catch (error) {
    // The channel was archived while the agent worked.
    if (error instanceof Refusal) return null;
    throw error;
  }
}
