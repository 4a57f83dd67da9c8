/** What the shell and the other groups show of the work that agents do by themselves. */

export type { CrewlineTab } from "./boards/tabs/crewline-tabs";
export { missionParts } from "./missions/mission-parts";
export { areMissionsAvailable } from "./missions/reading/missions-available";
export { useMissionsAvailable } from "./missions/reading/use-missions-available";
export { useScheduledAlerts } from "./scheduled/scheduled-alerts";

/** The pages themselves come when they are first opened. */
export const WORK_PAGES = {
  automation: () => import("./workflows/automation/automate-event-dialog"),
  boards: () => import("./boards"),
  missions: () => import("./missions/page"),
  runs: () => import("./runs"),
  scheduled: () => import("./scheduled"),
  taskRooms: () => import("./task-rooms"),
  tasks: () => import("./tasks"),
  workflows: () => import("./workflows"),
};
