import { fetchShared, fewAtATime, sharedQuery } from "@core";
import { getCrewlineTaskByKey } from "../operations";

const withFetchSlot = fewAtATime();

/** Tasks by their key in capitals, as messages name them: a message may name thousands. */
export const TASKS_BY_KEY = sharedQuery(
  "tasks by key",
  (key: string, signal) => withFetchSlot(() => getCrewlineTaskByKey(key), signal),
  { freshMs: Number.POSITIVE_INFINITY },
);

export const lookupTaskByKey = (key: string) => fetchShared(TASKS_BY_KEY, key.toUpperCase()).catch(() => null);
