import { requestJson } from "@core";
import { useEffect, useMemo, useState } from "react";
import type { KnownChannel } from "../record";

const isChannelList = (answer: unknown): answer is { channels: KnownChannel[] } =>
  typeof answer === "object" && answer !== null && "channels" in answer && Array.isArray(answer.channels);

/** The channels that text may refer to: the shell's list, else an own one. */
export function useKnownChannels(given: KnownChannel[] | undefined) {
  const [own, setOwn] = useState<KnownChannel[]>([]);
  const isGiven = given !== undefined;
  useEffect(() => {
    if (isGiven) return;
    const leave = new AbortController();
    requestJson("/api/channels?includePublic=1", { signal: leave.signal }).then(
      (answer) => {
        if (isChannelList(answer)) setOwn(answer.channels);
      },
      // Without the list, references to channels stay plain text.
      () => undefined,
    );
    return () => leave.abort();
  }, [isGiven]);

  const known = given ?? own;
  return useMemo(
    () => ({
      channels: known.map(({ name, slug, is_private }) => ({ name, slug, is_private })),
      slugs: new Set(known.map((channel) => channel.slug)),
    }),
    [known],
  );
}
