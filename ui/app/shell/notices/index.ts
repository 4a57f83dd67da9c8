export { useCrewlineNotificationsPoller } from "./use-crewline-notifications-poller";
