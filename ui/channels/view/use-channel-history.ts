import { pollWhileVisible, requestJson, useLatest, useNewest } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import { type ChannelRealtime, useHistoryResync } from "../realtime";
import {
  type ChannelMessage,
  dropDeletedMeanwhile,
  gapsWithStretch,
  type HistoryGaps,
  type HistoryStretch,
  historySupportsThreadBroadcast,
  mergeMessageHistory,
  parseMessageHistory,
} from "../record";
import { useWhenBack } from "./use-when-back";

/** A channel that the user only reads has no live frames. */
export const READER_REFRESH_MS = 15_000;

type Realtime = Pick<
  ChannelRealtime,
  "messages" | "deletedIds" | "setMessages" | "forgetLiveState" | "connectionState" | "cursorReplay" | "historyResync"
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

/** Loads the newest messages and lays them over the live ones, again whenever frames may have been missed. */
export function useChannelHistory(slug: string, isMember: boolean, realtime: Realtime) {
  const [state, setState] = useState({ loaded: false, failed: false, alsoSendSupported: false, reloads: 0 });
  const latest = useLatest(realtime);
  const begin = useNewest();
  const [gaps, setGaps] = useState<HistoryGaps>([]);

  const load = useCallback(
    async (isReset: boolean) => {
      const isNewest = begin();
      const whenAsked = latest.current.messages;
      const page = await loadPage(slug).catch(() => null);
      // Left, or asked again meanwhile.
      if (!isNewest()) return;
      if (!page) return setState((before) => ({ ...before, loaded: true, failed: before.failed || !before.loaded }));
      const { deletedIds, setMessages, forgetLiveState } = latest.current;
      const messages = page.messages.filter((message) => !deletedIds.has(message.id));
      const known = latest.current.messages;
      const stretch = newestStretch(page.messages);
      setGaps((before) => gapsWithStretch(before, known, stretch));
      setMessages((current) =>
        mergeMessageHistory(isReset ? current : dropDeletedMeanwhile(current, whenAsked, stretch), messages),
      );
      if (!isReset) forgetLiveState();
      setState(({ reloads }) => ({
        loaded: true,
        failed: false,
        alsoSendSupported: page.alsoSendSupported,
        reloads: isReset ? reloads : reloads + 1,
      }));
    },
    [slug, begin],
  );
  const reload = useCallback(() => void load(false), [load]);

  /** Loads what surrounds a message. False when the engine doesn't have it in the channel's list. */
  const loadAround = useCallback(
    async (id: string): Promise<boolean> => {
      const { messages } = await loadPage(slug, id);
      const stretch = stretchAround(messages, id);
      const { deletedIds, setMessages, messages: known } = latest.current;
      if (!stretch) return false;
      setGaps((before) => gapsWithStretch(before, known, stretch));
      setMessages((current) =>
        mergeMessageHistory(
          current,
          messages.filter((message) => !deletedIds.has(message.id)),
        ),
      );
      return !deletedIds.has(id);
    },
    [slug],
  );

  useEffect(() => void load(true), [load]);

  const { connectionState, cursorReplay, historyResync } = realtime;
  useHistoryResync(connectionState, cursorReplay, historyResync, reload);
  useWhenBack(connectionState === "connected", state.failed, reload);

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
