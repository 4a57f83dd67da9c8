/*
 * Renders the scheduled tasks page inside the skinned host.
 */
import { SkinnedHost } from "@core";
import { ScheduledTasksPage } from "./scheduled-tasks-page";

export const ScheduledHost = () => (
  <SkinnedHost name="scheduled-host">
    <ScheduledTasksPage />
  </SkinnedHost>
);
