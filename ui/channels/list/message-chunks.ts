import { type ChannelMessage, rowKeyOf } from "../record";

export const CHUNK_SIZE = 10;

/** Messages that stand together and are drawn or left out as one. */
export interface MessageChunk {
  key: number;
  messages: ChannelMessage[];
  /** The message above the first. */
  before: ChannelMessage | undefined;
}

const hasSameMessages = (one: MessageChunk, other: MessageChunk) =>
  one.before === other.before &&
  one.messages.length === other.messages.length &&
  one.messages.every((message, index) => message === other.messages[index]);

/**
 * Parts a list into chunks. A message stays in the chunk that it had, whatever comes above or between, and a chunk in
 * which nothing has changed is the same record as before.
 */
export function chunkMessages(messages: ChannelMessage[], previous: readonly MessageChunk[]): MessageChunk[] {
  const homes = new Map(previous.flatMap(({ key, messages: held }) => held.map((message) => [rowKeyOf(message), key])));
  const known = new Map(previous.map((chunk) => [chunk.key, chunk]));
  let lastKey = Math.max(0, ...known.keys());
  const chunks = new Map<number, MessageChunk>();
  let current: MessageChunk | undefined;

  for (const [index, message] of messages.entries()) {
    const home = homes.get(rowKeyOf(message));
    const goesOn = home === undefined ? current && current.messages.length < CHUNK_SIZE : home === current?.key;
    if (!current || !goesOn) {
      // A chunk that was begun already has been torn apart by a new order.
      const key: number = home === undefined || chunks.has(home) ? ++lastKey : home;
      current = { key, messages: [], before: messages[index - 1] };
      chunks.set(key, current);
    }
    current.messages.push(message);
  }
  return Array.from(chunks.values(), (chunk) => {
    const before = known.get(chunk.key);
    return before && hasSameMessages(before, chunk) ? before : chunk;
  });
}
