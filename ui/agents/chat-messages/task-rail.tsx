/*
 * Wraps a message and marks it when it belongs to a task group. The message that starts a run also
 * gets a button with the task's key and its count over the whole conversation, which opens the
 * task.
 */
import { Button, mergeClassNames } from "@core";
import { type ReactNode, useContext } from "react";
import { ChatOpenTaskContext } from "./chat-contexts";
import type { TaskGroupInfo } from "./task-groups";

/** Joins the messages about one task; the first names it. */
export function TaskRail({ group, children }: { group: TaskGroupInfo | undefined; children: ReactNode }) {
  const openTask = useContext(ChatOpenTaskContext);
  // The wrapper stays without a group too, so the children keep their place and state when a group
  // appears later.
  return (
    <div className={mergeClassNames(group && "task-rail", group?.start && "start")}>
      {group?.start && (
        <Button
          kind="quiet"
          small
          disabled={!openTask}
          title={openTask ? "Open task" : "Crewline is not configured"}
          onClick={() => openTask?.(group.taskKey)}
        >
          <span>
            <span className="mono">{group.taskKey}</span>
            {` · ${group.count} messages`}
          </span>
        </Button>
      )}
      {children}
    </div>
  );
}
