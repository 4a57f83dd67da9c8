import type { ChannelMessage, MessageReaction } from "../record";

type Reacted = Pick<ChannelMessage, "reactions">;

/**
 * What the user has given and taken back since the engine last told of a message's reactions, by what it told: its next word
 * is another list. Without a connection that may take long.
 */
const since = new WeakMap<object, MessageReaction[]>();

export const shownReactions = (message: Reacted): MessageReaction[] =>
  since.get(message.reactions ?? message) ?? message.reactions ?? [];

export function showReaction(message: Reacted, emoji: string, userId: string, isGiven: boolean): void {
  const reactions = shownReactions(message);
  const known = reactions.find((reaction) => reaction.emoji === emoji) ?? { emoji, count: 0, users: [] };
  if (known.users.includes(userId) === isGiven) return;
  const users = isGiven ? [...known.users, userId] : known.users.filter((user) => user !== userId);
  const changed = { emoji, count: known.count + (isGiven ? 1 : -1), users };
  const next = reactions.includes(known)
    ? reactions.map((reaction) => (reaction === known ? changed : reaction))
    : [...reactions, changed];
  since.set(
    message.reactions ?? message,
    next.filter(({ count }) => count > 0),
  );
}
