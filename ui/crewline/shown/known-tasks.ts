import { fetchShared, sharedQuery } from "@core";
import { getCrewlineTaskByKey } from "../operations";

/** Tasks by their key in capitals, as messages name them. */
export const TASKS_BY_KEY = sharedQuery("tasks by key", getCrewlineTaskByKey, { freshMs: Number.POSITIVE_INFINITY });

export const lookupTaskByKey = (key: string) => fetchShared(TASKS_BY_KEY, key.toUpperCase()).catch(() => null);
