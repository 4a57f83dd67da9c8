import { Busy, OverlayLayer, onPlaceLeft, takeAnswer } from "@core";
import { useEffect, useState } from "react";
import {
  type CrewlineTask,
  getCrewlineTask,
  getCrewlineTaskByKey,
  hideTask,
  isCrewlineTaskKey,
} from "../../../crewline";
import { TaskInspector } from "./task-inspector";

const ERROR_MS = 3500;
const UNAVAILABLE = "Could not open task — Crewline is unavailable";

/** The task, or why it cannot be shown. */
async function find(task: string): Promise<CrewlineTask | string> {
  const isKey = isCrewlineTaskKey(task);
  try {
    const found = await (isKey ? getCrewlineTaskByKey(task) : getCrewlineTask(task));
    return found ?? `Could not find ${task.toUpperCase()} in Crewline`;
  } catch {
    return UNAVAILABLE;
  }
}

/** A task that is known by its key or its id only, over whatever is on screen. */
export function OpenedTask({ task }: { task: string }) {
  // Whoever opens another place, such as by a notification, wants to see that.
  useEffect(() => onPlaceLeft(hideTask), []);

  const [found, setFound] = useState<CrewlineTask | string | null>(null);
  useEffect(() => takeAnswer(find(task), setFound), [task]);

  const hasFailed = typeof found === "string";
  useEffect(() => {
    if (!hasFailed) return;
    const timer = setTimeout(hideTask, ERROR_MS);
    return () => clearTimeout(timer);
  }, [hasFailed]);

  if (found && !hasFailed) return <TaskInspector task={found} onClose={hideTask} />;
  return (
    <OverlayLayer kind="modal" label="Task" onClose={hideTask} className="task-opening">
      <p role="status">
        {!found && <Busy />}
        {found ?? "Opening task…"}
      </p>
    </OverlayLayer>
  );
}
