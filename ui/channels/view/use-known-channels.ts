import { useLoaded } from "@core";
import { useMemo } from "react";
import { CHANNELS, type KnownChannel } from "../record";

const NONE: readonly KnownChannel[] = [];

/** The channels that text may refer to: the given ones, else all. Without a list, references stay plain text. */
export function useKnownChannels(given: KnownChannel[] | undefined) {
  const own = useLoaded(given ? null : "all", CHANNELS).value;
  const known = given ?? own ?? NONE;
  return useMemo(
    () => ({
      channels: known.map(({ name, slug, is_private }) => ({ name, slug, is_private })),
      slugs: new Set(known.map((channel) => channel.slug)),
    }),
    [known],
  );
}
