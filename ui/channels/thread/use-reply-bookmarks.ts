/*
 * Keeps the user's presses in a map by reply id and lays them over the replies it is given, which
 * are not changed themselves.
 */
import { useBrief } from "@core";
import { useCallback, useMemo, useState } from "react";
import { BOOKMARK_FAILED_TEXT, setMessageBookmarked } from "../realtime";
import type { ChannelMessage } from "../record";

/** Saved replies as the user sees them: each press shows at once, and goes back when the engine refuses it. */
export function useReplyBookmarks(slug: string, replies: ChannelMessage[]) {
  // A reply without an entry shows its own flag. An entry stays after the engine has accepted it.
  const [chosen, setChosen] = useState<ReadonlyMap<string, boolean>>(new Map());
  const [error, showError] = useBrief<string>(3_500);

  const set = useCallback(
    async (messageId: string, bookmarked: boolean) => {
      // Copies the latest map, so presses on two replies under way at once don't undo each other.
      const choose = (value: boolean) => setChosen((before) => new Map(before).set(messageId, value));
      choose(bookmarked);
      if (await setMessageBookmarked(slug, messageId, bookmarked)) return;
      choose(!bookmarked);
      showError(BOOKMARK_FAILED_TEXT);
    },
    [slug, showError],
  );
  const onBookmark = useCallback((messageId: string) => void set(messageId, true), [set]);
  const onUnbookmark = useCallback((messageId: string) => void set(messageId, false), [set]);
  const marked = useMemo(
    () =>
      replies.map((reply) => {
        // False is a choice too, so only undefined leaves the reply alone, as the same object,
        // which lets memoised rows skip rendering.
        const isBookmarked = chosen.get(reply.id);
        return isBookmarked === undefined ? reply : { ...reply, isBookmarked };
      }),
    [replies, chosen],
  );
  return { replies: marked, onBookmark, onUnbookmark, error };
}
