import { takeAnswer, useLatest } from "@core";
import { useEffect, useState } from "react";
import {
  type Fetcher,
  fetchHomeConversationEvents,
  type HomeConversationEvent,
  hasWaitingSchedulerRun,
} from "./home-events";

const REFRESH_MS = 30_000;

interface Held {
  scope: string;
  events: readonly HomeConversationEvent[];
}

const NONE: readonly HomeConversationEvent[] = [];

/** What the agent told in the open conversation, when that is its home. While a run waits, it is asked for again. */
export function useHomeEvents(agent: string, conversationId: string | null, fetcher?: Fetcher) {
  const scope = `${agent}/${conversationId}`;
  const [held, setHeld] = useState<Held>({ scope, events: NONE });
  const [waits, setWaits] = useState(false);
  const [refresh, setRefresh] = useState(0);
  const latestFetcher = useLatest(fetcher);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each refresh asks again
  useEffect(() => {
    if (!agent || !conversationId) return setWaits(false);
    return takeAnswer(fetchHomeConversationEvents(agent, undefined, latestFetcher.current), (answer) => {
      const events = answer?.conversationId === conversationId ? answer.events : NONE;
      setHeld({ scope, events });
      // A run that nobody could ask about may still wait.
      if (answer) setWaits(hasWaitingSchedulerRun(events));
    });
  }, [agent, conversationId, scope, refresh]);

  useEffect(() => {
    if (!waits) return;
    const timer = setInterval(() => !document.hidden && setRefresh((count) => count + 1), REFRESH_MS);
    return () => clearInterval(timer);
  }, [waits]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation has runs of its own
  useEffect(() => setWaits(false), [scope]);

  return held.scope === scope ? held.events : NONE;
}
