import { pollWhileVisible, requestJson, useLatest, useNewest, wasAnswered } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import { type ChannelRealtime, countReply, giveBackMissedWords, useHistoryResync } from "../realtime";
import {
  type ChannelMessage,
  deletedMeanwhile,
  gapsWithStretch,
  type HistoryGaps,
  type HistoryStretch,
  historySupportsThreadBroadcast,
  isListed,
  isStoredId,
  mergeMessageHistory,
  parseMessageHistory,
  settleWaiting,
} from "../record";
import { useWhenBack } from "./use-when-back";

/** A channel that the user only reads has no live frames. */
export const READER_REFRESH_MS = 15_000;

/** What is known of messages at one moment. */
type Known = Pick<ChannelRealtime, "messages" | "editsByMessage" | "reactionsByMessage" | "pinsByMessage">;

type Realtime = Known &
  Pick<
    ChannelRealtime,
    | "deletedIds"
    | "noteDeleted"
    | "setMessages"
    | "forgetLiveState"
    | "connectionState"
    | "cursorReplay"
    | "historyResync"
  >;

const PAGE_LENGTH = 100;

interface HistoryPage {
  messages: ChannelMessage[];
  alsoSendSupported: boolean;
}

/** The newest messages, or those around one. An engine that can't do that gives the newest again. */
const loadPage = (slug: string, around?: string): Promise<HistoryPage> =>
  requestJson(
    `/api/channels/${encodeURIComponent(slug)}/messages?limit=${PAGE_LENGTH}${around ? `&around=${encodeURIComponent(around)}` : ""}`,
    {
      parse: (answer) => ({
        messages: parseMessageHistory(answer),
        alsoSendSupported: historySupportsThreadBroadcast(answer),
      }),
    },
  );

const newestStretch = (messages: ChannelMessage[]): HistoryStretch => ({
  messages,
  reachesStart: messages.length < PAGE_LENGTH,
  reachesEnd: true,
});

/** Half of the page stands before the message that was asked for; fewer are the first ones there are. */
function stretchAround(messages: ChannelMessage[], id: string): HistoryStretch | null {
  const at = messages.findIndex((message) => message.id === id);
  const half = PAGE_LENGTH / 2;
  return at < 0 ? null : { messages, reachesStart: at < half, reachesEnd: messages.length - at < half };
}

/** A page shows messages as they were when the engine read them: what frames have said since it was asked for is newer. */
function withNewsSince(whenAsked: Known, now: Known): (message: ChannelMessage) => ChannelMessage {
  const since = <T>(then: ReadonlyMap<string, T>, now: ReadonlyMap<string, T>, id: string) =>
    now.get(id) === then.get(id) ? undefined : now.get(id);
  return (message) => {
    const reactions = since(whenAsked.reactionsByMessage, now.reactionsByMessage, message.id);
    return {
      ...message,
      ...since(whenAsked.editsByMessage, now.editsByMessage, message.id),
      ...since(whenAsked.pinsByMessage, now.pinsByMessage, message.id),
      ...(reactions && { reactions }),
    };
  };
}

/** Loads the newest messages and lays them over the live ones, again whenever frames may have been missed. */
export function useChannelHistory(slug: string, isMember: boolean, realtime: Realtime) {
  const [state, setState] = useState({ loaded: false, failed: false, alsoSendSupported: false, reloads: 0 });
  const latest = useLatest({ ...realtime, isMember });
  const begin = useNewest();
  const [gaps, setGaps] = useState<HistoryGaps>([]);

  /** Lays a stretch over those that were here when it was asked for, and over what has come since. */
  const layOver = useCallback((whenAsked: Known, stretch: HistoryStretch) => {
    const { deletedIds, noteDeleted, setMessages, messages: known } = latest.current;
    setGaps((before) => gapsWithStretch(before, known, stretch));
    noteDeleted(deletedMeanwhile(whenAsked.messages.filter(isListed), stretch));
    const messages = stretch.messages
      .filter(({ id }) => !deletedIds.has(id))
      .map(withNewsSince(whenAsked, latest.current));
    setMessages((current) => {
      const counted = new Set(whenAsked.messages.map(({ id }) => id));
      const replies = current.filter(({ id, parentId }) => parentId && isStoredId(id) && !counted.has(id));
      const merged = mergeMessageHistory(current, messages);
      return settleWaiting(replies.reduce((all, reply) => countReply(all, reply, true), merged));
    });
  }, []);

  /** Loads what surrounds a message. Null when the engine doesn't have it in the channel's list. */
  const loadStretch = useCallback(
    async (id: string): Promise<HistoryStretch | null> => {
      const whenAsked = latest.current;
      const stretch = stretchAround((await loadPage(slug, id)).messages, id);
      if (stretch) layOver(whenAsked, stretch);
      return stretch;
    },
    [slug, layOver],
  );
  const loadAround = useCallback(
    async (id: string) => (await loadStretch(id)) !== null && !latest.current.deletedIds.has(id),
    [loadStretch],
  );

  /** What was loaded further up may have been changed or deleted, too, while frames were missed. */
  const renewOlder = useCallback(
    async (known: ChannelMessage[], newest: HistoryStretch, isNewest: () => boolean) => {
      let renewed = newest;
      for (const message of known.filter(isListed).toReversed()) {
        const first = renewed.messages[0];
        if (renewed.reachesStart || !first || message.createdAt > first.createdAt || message.id === first.id) continue;
        // One that is gone itself lies among those around the next.
        const next = await loadStretch(message.id).catch((failure) => (wasAnswered(failure) ? renewed : null));
        if (!next || !isNewest()) return;
        renewed = next;
      }
    },
    [loadStretch],
  );

  const load = useCallback(
    async (isReset: boolean) => {
      const isNewest = begin();
      const whenAsked = latest.current;
      const page = await loadPage(slug).catch(() => null);
      // Left, or asked again meanwhile.
      if (!isNewest()) return;
      if (!page) return setState((before) => ({ ...before, loaded: true, failed: before.failed || !before.loaded }));
      const stretch = newestStretch(page.messages);
      layOver(whenAsked, stretch);
      if (!isReset) latest.current.forgetLiveState();
      setState(({ reloads }) => ({
        loaded: true,
        failed: false,
        alsoSendSupported: page.alsoSendSupported,
        reloads: isReset ? reloads : reloads + 1,
      }));
      // Those who only read ask all the time.
      if (!latest.current.isMember) return;
      void giveBackMissedWords(slug, page.messages);
      await renewOlder(whenAsked.messages, stretch, isNewest);
    },
    [slug, begin, layOver, renewOlder],
  );
  const reload = useCallback(() => void load(false), [load]);

  useEffect(() => void load(true), [load]);

  const { connectionState, cursorReplay, historyResync } = realtime;
  useHistoryResync(connectionState, cursorReplay, historyResync, reload);
  useWhenBack(connectionState === "connected", state.failed, () => load(false));

  const wasMember = useRef(isMember);
  useEffect(() => {
    // Between the reader's last look and the first live frame somebody may have written.
    if (isMember && !wasMember.current) reload();
    wasMember.current = isMember;
    if (isMember) return;
    const stop = pollWhileVisible(reload, READER_REFRESH_MS, document);
    window.addEventListener("focus", reload);
    return () => {
      stop();
      window.removeEventListener("focus", reload);
    };
  }, [isMember, reload]);

  return { ...state, reload, gaps, loadAround };
}
