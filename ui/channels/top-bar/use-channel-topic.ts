import { useCallback, useEffect, useState } from "react";
import { saveChannelTopic } from "../details";

/** The topic as the bar shows it: a new one at once, and the one before when it could not be saved. */
export function useChannelTopic(slug: string, description: string): [string, (text: string) => Promise<void>] {
  const [topic, setTopic] = useState(description);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another channel may have the same topic
  useEffect(() => setTopic(description), [description, slug]);
  const save = useCallback(
    async (text: string) => {
      setTopic(text);
      try {
        await saveChannelTopic(slug, text);
      } catch (failure) {
        setTopic(topic);
        throw failure;
      }
    },
    [slug, topic],
  );
  return [topic, save];
}
