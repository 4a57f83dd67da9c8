import { messageById } from "../channels/messages";
import { longestMessage, postMessage } from "../channels/post-message";
import { unitsIn } from "../core/limits/person-allowances";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Place } from "./channel-stage";

/** Marks the reply of a turn that failed or was stopped: whatever waits for an answer has none yet. */
export const unfinished = { is_unfinished: true };

/** What more an agent writes nobody would read; one letter too many tells that its end is missing. */
export const stillFitting = (written: string, text: string): string =>
  text.slice(0, Math.max(0, longestMessage + 1 - written.length));

const cutNote = "(This answer is too long for one message: its end is missing.)\n\n";
const longestOfMany = 4000;

/**
 * What no message can hold is better read in part than not at all. Long answers count for whoever wanted them, as what they
 * write themselves: a short question to many agents may bring a book of each.
 */
export function fitting({ sending }: Engine, startedBy: string | null, text: string): string {
  const units = unitsIn(text.length);
  const worker = `agents of ${startedBy ?? "nobody"}`;
  const longest = sending.waitOf(worker, units) ? longestOfMany : longestMessage;
  const fit = text.length > longest ? `${cutNote}${text}`.slice(0, longest) : text;
  sending.take(worker, unitsIn(fit.length));
  return fit;
}

interface Reply extends Place {
  text: string;
  metadata?: Record<string, unknown>;
}

/** Puts into the channel what an agent has written, and gives the message's id; null where there is none. */
export function postReply(
  engine: Engine,
  { channel, agent, parentId, startedBy, text, metadata }: Reply,
): string | null {
  if (!text.trim()) return null;
  try {
    return postMessage(engine, {
      channel,
      author: { id: agent.id, type: "agent", name: agent.name },
      content: fitting(engine, startedBy, text),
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
