import { requestJson, safePath, useLoaded } from "@core";
import { useEffect, useMemo, useRef } from "react";
import { type ChannelMessage, parseMessageHistory } from "../record";
import { liveReplies, type MessageNews, mergeThreadReplies } from "./thread-replies";

export interface ThreadRepliesOptions extends MessageNews {
  slug: string;
  rootId: string;
  live: ChannelMessage[];
  /** Another number loads the replies again, while those that are there stay. */
  version: number;
}

const loadReplies = ({ slug, rootId }: { slug: string; rootId: string }, signal: AbortSignal) =>
  requestJson(safePath`/api/channels/${slug}/messages?parentId=${rootId}&limit=500`, {
    signal,
    failure: "Could not load the replies.",
    parse: parseMessageHistory,
  });

const NO_REPLIES: ChannelMessage[] = [];

export function useThreadReplies({ slug, rootId, live, version, ...news }: ThreadRepliesOptions) {
  const { reactionsByMessage, editsByMessage, deletedIds } = news;
  const loaded = useLoaded({ slug, rootId }, loadReplies);
  const { value: fetched = NO_REPLIES, reload } = loaded;

  const knownVersion = useRef(version);
  useEffect(() => {
    if (knownVersion.current !== version) void reload({ quiet: true });
    knownVersion.current = version;
  }, [version, reload]);

  const seenLive = useRef(new Set<string>());
  useEffect(() => {
    for (const reply of liveReplies(live, rootId)) seenLive.current.add(reply.id);
  }, [live, rootId]);

  const replies = useMemo(
    () =>
      mergeThreadReplies({
        rootId,
        fetched,
        live,
        reactionsByMessage,
        editsByMessage,
        deletedIds,
        seenLive: seenLive.current,
      }),
    [rootId, fetched, live, reactionsByMessage, editsByMessage, deletedIds],
  );
  return { replies, loading: loaded.loading, error: loaded.error, reload };
}
