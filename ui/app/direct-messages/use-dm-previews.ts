import { listOf, recordOf, requestJson, safePath, textOf } from "@core";
import { useEffect, useRef, useState } from "react";
import { type DirectMessage, messageWords, withoutFormatting } from "../../channels";

/** The last message of a conversation. */
export interface DmPreview {
  text: string;
  /** The user wrote it. */
  mine: boolean;
}

const MOST_ROWS = 40;
const AT_ONCE = 4;
const LONGEST = 120;

/** Null without a message. */
const parsePreview = (userId: string | null) => (answer: unknown) => {
  const [message] = listOf(recordOf(answer)["messages"]);
  if (!message) return null;
  const { content, author_id } = recordOf(message);
  const text = withoutFormatting(messageWords(textOf(content) ?? "")).replace(/\s+/g, " ");
  return {
    text: text.length > LONGEST ? `${text.slice(0, LONGEST - 1)}…` : text,
    mine: userId !== null && author_id === userId,
  };
};

const fetchPreview = (slug: string, userId: string | null) =>
  requestJson(safePath`/api/channels/${slug}/messages?limit=1&sort=desc`, { parse: parsePreview(userId) });

/** The last messages of the first rows, by slug. Only what has changed since is asked for again. */
export function useDmPreviews(rows: readonly DirectMessage[], userId: string | null): ReadonlyMap<string, DmPreview> {
  const [previews, setPreviews] = useState<ReadonlyMap<string, DmPreview>>(new Map());
  /** For each slug the time of the message that was asked for. */
  const asked = useRef(new Map<string, string>());
  const first = rows.slice(0, MOST_ROWS);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows are new objects each time
  useEffect(() => {
    let left = false;
    const known = asked.current;
    const waiting = first.values();
    const work = async () => {
      for (const { slug, last_message_at: time } of waiting) {
        if (left) return;
        if (!time || known.get(slug) === time) continue;
        known.set(slug, time);
        try {
          const preview = await fetchPreview(slug, userId);
          if (preview && known.get(slug) === time) setPreviews((before) => new Map(before).set(slug, preview));
        } catch {
          // The next change of the list tries again.
          known.delete(slug);
        }
      }
    };
    for (let worker = 0; worker < AT_ONCE; worker++) void work();
    return () => {
      left = true;
    };
  }, [userId, JSON.stringify(first.map(({ slug, last_message_at }) => [slug, last_message_at]))]);

  return previews;
}
