import { listOf, recordOf, requestJson, useLoaded, useWindowEvents } from "@core";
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

const loadCount = (_: "in progress", signal: AbortSignal) =>
  requestJson("/api/me/saved-items?status=in_progress&limit=50", { signal, parse: parseCount }).catch(() => NONE);

/** Asks anew whenever the user saves a message or comes back to the window. */
export function useLaterInProgressCount(): LaterCount {
  const { value = NONE, reload } = useLoaded("in progress", loadCount);
  const lookAgain = () => void reload({ quiet: true });
  useWindowEvents({ focus: lookAgain, [SAVED_ITEMS_CHANGED_EVENT]: lookAgain });
  return value;
}
