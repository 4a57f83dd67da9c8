import { useLoaded } from "@core";
import { useEffect, useState } from "react";
import { viewContextForTask } from "../../../agents";
import {
  type CrewlineAgent,
  type CrewlineTask,
  markTaskWatchEventsRead,
  setOpenCrewlineTask,
  type TaskFields,
  updateCrewlineTask,
  watchCrewlineTask,
} from "../../../crewline";
import type { CommentSending } from "../comments/use-comment-sending";
import { useTaskDataSource } from "../source/task-data-source";
import type { Assignee } from "./assignee-menu";

/** The task as it stands now, whoever changes it, and the way to change it here. */
export function useInspectedTask(given: CrewlineTask, readOnly: boolean, attempt: CommentSending["attempt"]) {
  const source = useTaskDataSource();
  const loaded = useLoaded(given.id, source.getTask);
  const task = loaded.value ?? given;
  const { id, key, title, status } = task;
  /** Shown while the boards have not agreed yet. */
  const [assigning, setAssigning] = useState<Assignee | null>(null);

  useEffect(() => viewContextForTask({ id, key, title }), [id, key, title]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a task is followed from when it is opened
  useEffect(() => {
    if (readOnly) return;
    watchCrewlineTask({ id, taskKey: key, title, status });
    setOpenCrewlineTask(id);
    markTaskWatchEventsRead(id);
    return () => setOpenCrewlineTask(null);
  }, [id, readOnly]);

  const change = async (fields: TaskFields): Promise<void> => {
    const changed = await updateCrewlineTask(id, fields);
    loaded.change(() => changed);
    if (!loaded.value) await loaded.reload({ quiet: true });
  };

  return {
    task,
    reload: () => loaded.reload({ quiet: true }),
    assignee: assigning ?? { id: task.assignedAgentId, name: task.assigneeName },
    isAssigning: assigning !== null,
    async assign(agent: CrewlineAgent | null) {
      setAssigning({ id: agent?.id, name: agent?.name });
      await attempt("Assign failed", () => change({ assignedAgentId: agent?.id ?? null }));
      setAssigning(null);
    },
    async describe(description: string) {
      const before = { description: task.description };
      const isSaved = await attempt("Description save failed", () => change({ description, before }));
      // Somebody may have changed it while the line was away.
      if (!isSaved) void loaded.reload({ quiet: true });
      return isSaved;
    },
  };
}

export type InspectedTask = ReturnType<typeof useInspectedTask>;
