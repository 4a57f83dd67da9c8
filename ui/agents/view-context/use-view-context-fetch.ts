/*
 * Ties each chat response to the ids that went out with its turn. The caller reports the ids
 * through noteSent, then sends through fetchImpl, which reads the answer's header and sets the
 * outcome that the chip compares with the present context.
 */
import { createContext, useCallback, useRef, useState, useSyncExternalStore } from "react";
import { fetchTurn } from "./turn-fetch";
import { currentViewContext, subscribeViewContext, type ViewContextIds } from "./view-context";
import { VIEW_CONTEXT_HEADER, type ViewContextOutcome, viewContextOutcome } from "./view-context-outcome";

export const ViewContextOutcomeContext = createContext<ViewContextOutcome | null>(null);

export const useViewContext = () => useSyncExternalStore(subscribeViewContext, currentViewContext);

/** The fetch of a chat's turns, and whether the agent got what was shared with the last one. */
export function useViewContextFetch() {
  const [outcome, setOutcome] = useState<ViewContextOutcome | null>(null);
  const sent = useRef<ViewContextIds | null>(null);

  const noteSent = useCallback((ids: ViewContextIds | null) => {
    sent.current = ids;
  }, []);
  const fetchImpl = useCallback(async (url: string, init: RequestInit): Promise<Response> => {
    // Read before the await: a noteSent during the request must not change which ids this answer
    // is about.
    const ids = sent.current;
    const response = await fetchTurn(url, init);
    setOutcome(viewContextOutcome(ids, response.headers.get(VIEW_CONTEXT_HEADER)));
    return response;
  }, []);
  return { outcome, noteSent, fetchImpl };
}
