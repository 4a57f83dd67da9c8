import { listOf, recordOf, requestJson } from "@core";
import { useEffect, useState } from "react";
import { SAVED_ITEMS_CHANGED_EVENT } from "../../../channels";

/** How many saved items wait to be done. */
export interface LaterCount {
  n: number;
  /** There are more than that. */
  more: boolean;
}

const NONE: LaterCount = { n: 0, more: false };

const parseCount = (answer: unknown): LaterCount => {
  const { items, nextCursor } = recordOf(answer);
  return { n: listOf(items).length, more: Boolean(nextCursor) };
};

/** Asks anew whenever the user saves a message or comes back to the window. */
export function useLaterInProgressCount(): LaterCount {
  const [count, setCount] = useState(NONE);
  useEffect(() => {
    const leave = new AbortController();
    const { signal } = leave;
    let asked = 0;
    const load = async () => {
      const question = ++asked;
      const path = "/api/me/saved-items?status=in_progress&limit=50";
      const answer = await requestJson(path, { signal, parse: parseCount }).catch(() => NONE);
      if (!signal.aborted && question === asked) setCount(answer);
    };
    void load();
    for (const event of ["focus", SAVED_ITEMS_CHANGED_EVENT]) {
      window.addEventListener(event, () => void load(), { signal });
    }
    return () => leave.abort();
  }, []);
  return count;
}
