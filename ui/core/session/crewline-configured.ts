import { localStore } from "./page-storage";

/** Whether the task boards are reached through the engine, which is how they are unless somebody has switched it off. */
export const isCrewlineConfigured = (): boolean => localStore.get("qor.crewline.useProxy") !== "0";
