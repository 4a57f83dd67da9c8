import { recordOf, safeLinkUrl, textOf } from "@core";
import { SafeLink } from "../../../agents";
import type { CrewlineComment } from "../../../crewline";

type Reaction = NonNullable<CrewlineComment["reactions"]>[number];

/** Those with the same emoji together, in the order in which the first of each came. */
function groupReactions(reactions: readonly Reaction[]): { emoji: string; names: string[]; count: number }[] {
  return [...new Set(reactions.map(({ emoji }) => emoji))].map((emoji) => {
    const same = reactions.filter((reaction) => reaction.emoji === emoji);
    return { emoji, count: same.length, names: same.flatMap(({ userName }) => userName ?? []) };
  });
}

export const CommentReactions = ({ reactions }: { reactions: readonly Reaction[] }) => (
  <div className="reactions">
    {groupReactions(reactions).map(({ emoji, names, count }) => (
      <span key={emoji} className="react" title={names.join(", ")}>
        {emoji}
        {count > 1 && <span>{count}</span>}
      </span>
    ))}
  </div>
);

/** Agents and outside systems name these: only what may be opened is a link. */
export function CommentAttachment({ attachment }: { attachment: unknown }) {
  const { url, name, title } = recordOf(attachment);
  const address = safeLinkUrl(url);
  const words = `📎 ${textOf(name) ?? textOf(title) ?? textOf(url) ?? "attachment"}`;
  return address ? (
    <SafeLink className="task-attached" href={address}>
      {words}
    </SafeLink>
  ) : (
    <span className="task-attached">{words}</span>
  );
}
