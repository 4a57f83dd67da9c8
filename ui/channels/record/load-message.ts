import { requestJson, safePath } from "@core";
import type { ChannelMessage } from "./message";
import { parseMessageAnswer } from "./server-message";

/** One message of a channel, wherever it stands; null when it is gone or may not be read. */
export const loadMessage = (slug: string, id: string, signal?: AbortSignal): Promise<ChannelMessage | null> =>
  requestJson(safePath`/api/channels/${slug}/messages/${id}`, {
    signal,
    parse: parseMessageAnswer,
  }).catch(() => null);
