import { invalidate, readShared, requestJson, safePath, useLatest } from "@core";
import { isRecord } from "@shared/is-record";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { ChannelRealtime } from "../realtime";
import { type ChannelMember, isOptimisticId, type ReadMarker } from "../record";
import { EXTERNAL_AGENTS } from "../tools/external-agents/agents-client";
import { isExternalAgentMessage } from "../tools/external-agents/external-agent";
import { useWhenBack } from "./use-when-back";

/** Others have seldom read a message before this time has passed, and agents outside have seldom taken it. */
const HEARD_AFTER_MS = 2_000;

/** The list of members is as long as they are many, and all who look on load it when somebody comes or goes. */
const PAUSE_FOR_EACH_MS = 5;

interface DetailAnswer {
  channel?: { description?: unknown } | null;
  members?: ChannelMember[];
  lastReadAt?: string | null;
}

const isDetail = (answer: unknown): answer is DetailAnswer =>
  isRecord(answer) && (!("members" in answer) || Array.isArray(answer.members));
const hasMarkers = (answer: unknown): answer is { markers: ReadMarker[] } =>
  isRecord(answer) && "markers" in answer && Array.isArray(answer.markers);

export interface ChannelDetailOptions {
  slug: string;
  isMember: boolean;
  userId: string;
  realtime: Pick<ChannelRealtime, "messages" | "onlineUsers" | "topic" | "readers" | "membersVersion">;
  /** The engine answers, as far as this screen can tell. */
  isReachable: boolean;
}

/** What the channel is about, who is in it, and how far they have read. Each request that fails leaves what is known. */
export function useChannelDetail({ slug, isMember, userId, realtime, isReachable }: ChannelDetailOptions) {
  const { messages, onlineUsers, readers, membersVersion } = realtime;
  const path = safePath`/api/channels/${slug}`;
  const [members, setMembers] = useState<ChannelMember[]>([]);
  const [topic, setTopic] = useState<string>();
  const [lastReadAt, setLastReadAt] = useState<string | null>(null);
  const [readMarkers, setReadMarkers] = useState<ReadMarker[]>([]);
  const [failed, setFailed] = useState(false);

  const loadMarkers = useCallback(
    async (signal?: AbortSignal) => {
      const answer = await requestJson(`${path}/read-markers`, { signal }).catch(() => null);
      if (hasMarkers(answer) && !signal?.aborted) setReadMarkers(answer.markers);
    },
    [path],
  );
  const loadDetail = useCallback(
    async (signal?: AbortSignal) => {
      const answer = await requestJson(path, { signal }).catch(() => null);
      if (signal?.aborted) return null;
      const detail = isDetail(answer) ? answer : null;
      setFailed(detail === null);
      if (detail) setMembers(detail.members ?? []);
      const description = detail?.channel?.description;
      if (typeof description === "string") setTopic(description);
      return detail;
    },
    [path],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: somebody who joins sees more of the channel
  useEffect(() => {
    const leave = new AbortController();
    void loadMarkers(leave.signal);
    void loadDetail(leave.signal).then((detail) => detail && setLastReadAt(detail.lastReadAt ?? null));
    return () => leave.abort();
  }, [isMember, loadDetail, loadMarkers]);
  useWhenBack(isReachable, failed, () => loadDetail());

  const pause = useLatest(members.length * PAUSE_FOR_EACH_MS);
  const lookedAt = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => {
    if (membersVersion === 0) return undefined;
    const look = () => {
      lookedAt.current = performance.now();
      void loadDetail();
      invalidate(EXTERNAL_AGENTS, slug);
    };
    const timer = setTimeout(look, Math.max(0, lookedAt.current + pause.current - performance.now()));
    return () => clearTimeout(timer);
  }, [membersVersion, loadDetail, slug]);
  useEffect(() => {
    if (realtime.topic !== undefined) setTopic(realtime.topic);
  }, [realtime.topic]);
  const markers = useMemo(
    () => [...readMarkers.filter(({ userId: reader }) => !readers.has(reader)), ...readers.values()],
    [readMarkers, readers],
  );

  // Not every engine tells of people who join, but they are soon seen online.
  const asked = useRef(new Set<string>());
  useEffect(() => {
    const isNew = (id: string) => !asked.current.has(id) && members.every((member) => member.member_id !== id);
    const strangers = members.length ? [...onlineUsers.keys()].filter(isNew) : [];
    for (const id of strangers) asked.current.add(id);
    if (strangers.length) void loadDetail();
  }, [members, onlineUsers, loadDetail]);

  const ownMessages = messages.filter((message) => message.authorId === userId && !isOptimisticId(message.id)).length;
  useEffect(() => {
    if (ownMessages === 0) return;
    const timer = setTimeout(() => {
      void loadMarkers();
      if (readShared(EXTERNAL_AGENTS, slug)?.length) invalidate(EXTERNAL_AGENTS, slug);
    }, HEARD_AFTER_MS);
    return () => clearTimeout(timer);
  }, [ownMessages, loadMarkers, slug]);

  // An answer shows that its agent is connected.
  const outsideAnswers = messages.filter(({ metadata }) => isExternalAgentMessage(metadata)).length;
  useEffect(() => {
    if (outsideAnswers > 0) invalidate(EXTERNAL_AGENTS, slug);
  }, [outsideAnswers, slug]);

  return { topic, members, setMembers, lastReadAt, readMarkers: markers };
}
