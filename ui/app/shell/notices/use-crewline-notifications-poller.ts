import { useEffect } from "react";
import { isCrewlineConfigured } from "../../../crewline";
import { createTaskNoticePoll } from "./poll-task-notices";
import { runWhileVisible } from "./run-while-visible";

const FIRST_MS = 4000;
const EVERY_MS = 30_000;

/** Tells the user what is new on the tasks that they follow. */
export function useCrewlineNotificationsPoller(): void {
  useEffect(() => {
    if (!isCrewlineConfigured()) return;
    return runWhileVisible(createTaskNoticePoll, { firstMs: FIRST_MS, everyMs: EVERY_MS });
  }, []);
}
