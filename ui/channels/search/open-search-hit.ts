import { fetchWithTimeout, openPlace, safePath } from "@core";
import { useEffect, useRef } from "react";
import type { MessageSearchHit } from "./search-hit";

const TIMEOUT_MS = 10_000;

export const MESSAGE_GONE_TEXT = "This message is no longer available.";

/** "error" when nobody can tell. */
export async function checkMessageAvailable(slug: string, messageId: string): Promise<"ok" | "gone" | "error"> {
  const path = safePath`/api/channels/${slug}/messages/${messageId}`;
  const response = await fetchWithTimeout(path, { timeout: TIMEOUT_MS }).catch(() => null);
  if (response?.ok) return "ok";
  return response?.status === 403 || response?.status === 404 ? "gone" : "error";
}

type HitPlace = Pick<MessageSearchHit, "channelSlug" | "messageId" | "threadRootId">;

/** "dropped" when the user has gone on before the engine answered. */
type HitOutcome = "opened" | "gone" | "dropped";

/** Opens a found message in its channel or thread, unless it was deleted or may no longer be read. */
export async function openSearchHit(
  { channelSlug, messageId, threadRootId }: HitPlace,
  signal?: AbortSignal,
): Promise<HitOutcome> {
  const available = await checkMessageAvailable(channelSlug, messageId);
  if (signal?.aborted) return "dropped";
  if (available === "gone") return "gone";
  openPlace({ kind: "channel", slug: channelSlug, messageId, threadRootId });
  return "opened";
}

/** For a list of found messages: only the last that was pressed opens, and none once the list is gone. */
export function useSearchHitOpener() {
  const latest = useRef<AbortController>(undefined);
  useEffect(() => () => latest.current?.abort(), []);
  return (hit: HitPlace): Promise<HitOutcome> => {
    latest.current?.abort();
    latest.current = new AbortController();
    return openSearchHit(hit, latest.current.signal);
  };
}
