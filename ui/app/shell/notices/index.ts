export { getOpenCrewlineTask, setOpenCrewlineTask } from "./open-task";
export { useCrewlineNotificationsPoller } from "./use-crewline-notifications-poller";
export {
  type CrewlineWatchEvent,
  markAllWatchEventsRead,
  markTaskWatchEventsRead,
  useUnreadWatchEventCount,
  useWatchEvents,
} from "./watch-events";
