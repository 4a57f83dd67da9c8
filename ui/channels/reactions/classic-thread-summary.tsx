/*
 * Renders a button that sums up a thread and opens it: author tiles, the number of replies and the
 * age of the last one.
 */
import { formatReplyAge } from "@core";
import { replyCountText } from "../thread/thread-replies";
import { firstLetter } from "./first-letter";
import type { ThreadSummaryProps } from "./thread-summary";

/**
 * Further authors are left out without a sign; five authors show as three tiles.
 */
const MOST_TILES = 3;

export function ClassicThreadSummary({ message, onOpen }: Pick<ThreadSummaryProps, "message" | "onOpen">) {
  // A message without authors shows no tiles, and one without a last reply time shows no age.
  const { replyAuthors = [], replyCount, lastReplyAt } = message;
  return (
    <button type="button" className="thread-sum" onClick={onOpen}>
      {replyAuthors.length > 0 && (
        <span className="stack">
          {replyAuthors.slice(0, MOST_TILES).map((name, index) => (
            <span key={index} className="avatar sm" title={name}>
              {firstLetter(name)}
            </span>
          ))}
        </span>
      )}
      <b>{replyCountText(replyCount)}</b>
      {lastReplyAt && <span>{`Last reply ${formatReplyAge(lastReplyAt)}`}</span>}
    </button>
  );
}
