import { requestJson } from "@core";
import { useCallback, useEffect, useState } from "react";
import { type ChannelMember, type ChannelMessage, isOptimisticId, type ReadMarker } from "../record";

/** Others have seldom read a message before this time has passed. */
const READ_MARKERS_DELAY_MS = 2_000;

interface DetailAnswer {
  members?: ChannelMember[];
  lastReadAt?: string | null;
}

const isRecord = (answer: unknown): answer is object => typeof answer === "object" && answer !== null;
const isDetail = (answer: unknown): answer is DetailAnswer =>
  isRecord(answer) && (!("members" in answer) || Array.isArray(answer.members));
const hasMarkers = (answer: unknown): answer is { markers: ReadMarker[] } =>
  isRecord(answer) && "markers" in answer && Array.isArray(answer.markers);

/** Who is in the channel, and how far they have read. Each request that fails leaves what is known. */
export function useChannelDetail(slug: string, isMember: boolean, messages: ChannelMessage[], userId: string) {
  const path = `/api/channels/${encodeURIComponent(slug)}`;
  const [members, setMembers] = useState<ChannelMember[]>([]);
  const [lastReadAt, setLastReadAt] = useState<string | null>(null);
  const [readMarkers, setReadMarkers] = useState<ReadMarker[]>([]);

  const loadMarkers = useCallback(
    async (signal?: AbortSignal) => {
      const answer = await requestJson(`${path}/read-markers`, { signal }).catch(() => null);
      if (hasMarkers(answer) && !signal?.aborted) setReadMarkers(answer.markers);
    },
    [path],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: somebody who joins sees more of the channel
  useEffect(() => {
    const leave = new AbortController();
    const { signal } = leave;
    void loadMarkers(signal);
    requestJson(path, { signal }).then(
      (answer) => {
        if (!isDetail(answer) || signal.aborted) return;
        setMembers(answer.members ?? []);
        setLastReadAt(answer.lastReadAt ?? null);
      },
      () => undefined,
    );
    return () => leave.abort();
  }, [path, isMember, loadMarkers]);

  const ownMessages = messages.filter((message) => message.authorId === userId && !isOptimisticId(message.id)).length;
  useEffect(() => {
    if (ownMessages === 0) return;
    const timer = setTimeout(loadMarkers, READ_MARKERS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [ownMessages, loadMarkers]);

  return { members, setMembers, lastReadAt, readMarkers };
}
