/*
 * Builds the tooltip sentence from user ids: duplicates go first, then ids become names, then a
 * long list is shortened.
 */
import { emojiShortcode } from "./emoji-shortcodes";

const MOST_NAMES = 3;

interface Reacting {
  currentUserId?: string;
  nameOf: (userId: string) => string | undefined;
}

function joined(names: string[]): string {
  const last = names.at(-1) ?? "Someone";
  return names.length > 1 ? `${names.slice(0, -1).join(", ")} and ${last}` : last;
}

/** Who reacted, in a sentence: "You, Ann and 3 others reacted with :+1:". */
export function reactionSummaryText(emoji: string, users: string[], { currentUserId, nameOf }: Reacting): string {
  const ids = new Set(users);
  // `delete` tells whether the user was among them and takes the id out, so that "You" isn't
  // followed by the user's own name.
  const isMine = currentUserId !== undefined && ids.delete(currentUserId);
  const names = [...(isMine ? ["You"] : []), ...Array.from(ids, (id) => nameOf(id) || "Someone")];
  // Four names become two and "2 others", so "1 others" cannot occur.
  const shown = names.length > MOST_NAMES ? [...names.slice(0, 2), `${names.length - 2} others`] : names;
  return `${joined(shown)} reacted with ${emojiShortcode(emoji)}`;
}
