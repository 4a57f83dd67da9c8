/*
 * Reads a channel's pins from the API and pins or unpins single messages. Answers are checked with
 * schemas, so one malformed pin costs only itself. Changing a pin reports failure as a value and
 * not as an exception, with a text ready to be shown.
 */
import { fetchWithTimeout, requestJson, safePath, sanitizeText } from "@core";
import { z } from "zod";

const MAX_ERROR = 160;
/**
 * Null and a missing value pass, and a value of another type becomes null instead of failing the
 * whole pin.
 */
const optionalText = z.string().nullish().catch(null);

const channelPin = z.object({
  /** That of the message. */
  id: z.string().min(1),
  content: z.string().catch(""),
  /** An object, or the JSON text of one. */
  metadata: z.unknown().optional(),
  author_name: z.string().catch(""),
  author_type: optionalText,
  created_at: z.string().catch(""),
  pinned_by_name: z.string().catch(""),
});

/** A message that somebody has pinned to its channel. */
export type ChannelPin = z.infer<typeof channelPin>;

export const parsePins = (answer: unknown): ChannelPin[] => {
  // An answer without a `pins` array gives an empty list.
  const pins = z.object({ pins: z.array(z.unknown()) }).safeParse(answer).data?.pins ?? [];
  // Only an unusable id drops an entry, as the other fields fall back to a default when they are
  // malformed.
  return pins.flatMap((pin) => channelPin.safeParse(pin).data ?? []);
};

export const fetchPins = (slug: string, signal?: AbortSignal): Promise<ChannelPin[]> =>
  requestJson(safePath`/api/channels/${slug}/pins`, { signal, parse: parsePins });

const refusal = z.object({ error: z.string() });

export type PinResult = { ok: true } | { ok: false; error: string };

export async function setMessagePinned(
  slug: string,
  messageId: string,
  pinned: boolean,
  fetcher: typeof fetchWithTimeout = fetchWithTimeout,
): Promise<PinResult> {
  const path = safePath`/api/channels/${slug}/messages/${messageId}/pin`;
  const failure = pinned ? "Could not pin message" : "Could not unpin message";
  try {
    const response = await fetcher(path, { method: pinned ? "POST" : "DELETE" });
    if (response.ok) return { ok: true };
    const reason = refusal.safeParse(await response.json()).data?.error;
    // A reason that is missing, or empty after cleaning, gives way to the general text. A body
    // that is not JSON ends in the catch with that same text.
    return { ok: false, error: sanitizeText(reason, MAX_ERROR) || failure };
  } catch {
    return { ok: false, error: failure };
  }
}
