import { perUser } from "@core";
import type { CrewlineTask } from "../../crewline";

/**
 * Tasks that were made for a room but could not be linked to it, by the room's slug. Another try links the same task
 * instead of making a second one.
 */
export const unlinkedTasks = perUser(new Map<string, Pick<CrewlineTask, "id" | "key">>());
