import { useMemo } from "react";
import { useSpentBefore } from "../../agents";
import type { ChannelMessage } from "../record";

/** What is drawn as a thing of its own: parts of blocks, mentions, references. */
const OBJECTS = /\[(?:card|button|input|select|option|row)\s|[@#]\w|TASK-|artifact:|qor:\/\//g;
/** A message with fewer costs little, even where all are like it. */
const MANY_OBJECTS = 50;

/** With each new message all others are asked again. */
const known = new WeakMap<ChannelMessage, boolean>();

function holdsMany(message: ChannelMessage): boolean {
  const answer = known.get(message) ?? (message.content.match(OBJECTS)?.length ?? 0) > MANY_OBJECTS;
  known.set(message, answer);
  return answer;
}

/**
 * The messages that wait until they come near, in a list that opens at its end: so many things stand in those below them as
 * may be drawn at once.
 */
export function useLateMessages(messages: readonly ChannelMessage[]): ReadonlySet<ChannelMessage> {
  const spent = useSpentBefore(useMemo(() => messages.filter(holdsMany).toReversed(), [messages]));
  return useMemo(() => new Set([...spent].flatMap(([message, cost]) => (cost < 1 ? [] : message))), [spent]);
}
