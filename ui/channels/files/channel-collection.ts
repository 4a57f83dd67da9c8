import { requestJson, safePath, useLoaded, useLooksAgain } from "@core";
import { z } from "zod";
import { type ChannelPin, parsePins } from "../pins/pin";

const text = z.string().catch("");

const channelBookmark = z.object({
  /** That of the message. */
  id: z.string(),
  content: text,
  author_name: text,
  author_type: text,
  created_at: text,
  bookmarked_at: text,
});

const channelFile = z.object({
  id: z.string(),
  file_name: text,
  /** A media type. */
  file_type: z.string().nullable().catch(null),
  /** Bytes. */
  file_size: z.number().nullable().catch(null),
  uploader_name: text,
  created_at: text,
});

/** A message that the user has saved. */
export type ChannelBookmark = z.infer<typeof channelBookmark>;
export type ChannelFile = z.infer<typeof channelFile>;

const listOf =
  <T>(key: string, entry: z.ZodType<T>) =>
  (answer: unknown): T[] => {
    const list = z.record(z.string(), z.unknown()).safeParse(answer).data?.[key];
    return Array.isArray(list) ? list.flatMap((value: unknown) => entry.safeParse(value).data ?? []) : [];
  };

export interface ChannelCollections {
  pins: ChannelPin;
  bookmarks: ChannelBookmark;
  files: ChannelFile;
}

const PARSERS: { [Kind in keyof ChannelCollections]: (answer: unknown) => ChannelCollections[Kind][] } = {
  pins: parsePins,
  bookmarks: listOf("bookmarks", channelBookmark),
  files: listOf("files", channelFile),
};

/** What a channel has collected. Another `version` reads the list again and leaves it on screen meanwhile. */
export const useChannelCollection = <Kind extends keyof ChannelCollections>(slug: string, kind: Kind, version = 0) => {
  const loaded = useLoaded(
    { slug, kind, version },
    (_, signal) =>
      requestJson(safePath`/api/channels/${slug}/${kind}`, {
        signal,
        failure: `Couldn't load ${kind}. Check your connection and try again.`,
        parse: PARSERS[kind],
      }),
    { owner: { slug, kind } },
  );
  // Nothing tells of a bookmark that its user has set in another window.
  useLooksAgain(() => void loaded.reload({ quiet: true }));
  return loaded;
};
