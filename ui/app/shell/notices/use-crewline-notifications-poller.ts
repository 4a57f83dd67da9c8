import { useEffect } from "react";
import { isCrewlineConfigured } from "../../../crewline";
import { pollForNotices } from "./poll-for-notices";
import { createTaskNoticePoll } from "./poll-task-notices";

const FIRST_MS = 4000;
const EVERY_MS = 30_000;

/** Tells the user what is new on the tasks that they follow. */
export function useCrewlineNotificationsPoller(): void {
  useEffect(() => {
    if (!isCrewlineConfigured()) return;
    return pollForNotices(createTaskNoticePoll, { firstMs: FIRST_MS, everyMs: EVERY_MS });
  }, []);
}
