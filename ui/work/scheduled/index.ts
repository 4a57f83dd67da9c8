export { ScheduledHost } from "./scheduled-host";
