import { cutText, listenerSet, openPlace, windowStore } from "@core";
import { useEffect } from "react";
import { z } from "zod";
import { useStableCallback } from "../list/use-stable-callback";

const PENDING_KEY = "qor:pendingSearchPane";
const OPEN_EVENT = "qor:open-search-pane";
const LIFETIME_MS = 30_000;
const MAX_QUERY = 200;

const searchPaneRequest = z.object({
  slug: z.string(),
  query: z.string(),
  /** When it was made, in milliseconds. */
  at: z.number(),
  /** Over all channels. */
  all: z.literal(true).optional().catch(undefined),
});

/** Asks the view of a channel to show what a search finds. */
export type SearchPaneRequest = z.infer<typeof searchPaneRequest>;

let activeChannel: string | null = null;
const activeChanges = listenerSet();

/** The channel on screen, when its view can show a search beside its messages. */
export const getActiveSearchChannel = (): string | null => activeChannel;

export function setActiveSearchChannel(slug: string | null): void {
  if (slug === activeChannel) return;
  activeChannel = slug;
  activeChanges.tell();
}

export const subscribeActiveSearchChannel = activeChanges.add;

/** Shows a search beside a channel's messages, and opens that channel first where it is not open. */
export function openSearchPane(slug: string, query: string, at = Date.now(), all = false): void {
  const request: SearchPaneRequest = { slug, query: cutText(query, MAX_QUERY), at, ...(all && { all }) };
  windowStore.set(PENDING_KEY, JSON.stringify(request));
  if (activeChannel !== slug) openPlace({ kind: "channel", slug });
  window.dispatchEvent(new CustomEvent(OPEN_EVENT, { detail: { slug } }));
}

function storedRequest(): SearchPaneRequest | null {
  try {
    return searchPaneRequest.safeParse(JSON.parse(windowStore.get(PENDING_KEY) ?? "")).data ?? null;
  } catch {
    return null;
  }
}

/** The request that waits for a channel, which only the first to ask gets. One for another channel stays. */
export function takePendingSearchPane(slug: string, now = Date.now()): SearchPaneRequest | null {
  const request = storedRequest();
  if (request?.slug !== slug) return null;
  windowStore.set(PENDING_KEY, null);
  const age = now - request.at;
  return age >= 0 && age <= LIFETIME_MS ? request : null;
}

/** For the view of a channel: takes the requests that are for it. */
export function useSearchPaneRequest(
  slug: string,
  enabled: boolean,
  onRequest: (query: string, all: boolean) => void,
): void {
  const answer = useStableCallback(onRequest);
  useEffect(() => {
    if (!enabled) return;
    const check = () => {
      const request = takePendingSearchPane(slug);
      if (request) answer(request.query, request.all === true);
    };
    setActiveSearchChannel(slug);
    check();
    window.addEventListener(OPEN_EVENT, check);
    return () => {
      window.removeEventListener(OPEN_EVENT, check);
      if (activeChannel === slug) setActiveSearchChannel(null);
    };
  }, [slug, enabled, answer]);
}
