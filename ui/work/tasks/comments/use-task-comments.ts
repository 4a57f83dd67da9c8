import { useLoaded } from "@core";
import { useState } from "react";
import type { CrewlineComment } from "../../../crewline";
import { useTaskDataSource } from "../source/task-data-source";

/** The one owner of a task's comments: refreshes, sends, edits and deletions all change the same list. */
export function useTaskComments(taskId: string) {
  const source = useTaskDataSource();
  /** How many reads in a row have failed. */
  const [failures, setFailures] = useState(0);
  const load = async (id: string): Promise<CrewlineComment[]> => {
    try {
      const comments = await source.listTaskComments(id);
      setFailures(0);
      return comments;
    } catch (error) {
      console.warn("[taskDetail] comments poll failed:", error instanceof Error ? error.message : error);
      setFailures((count) => count + 1);
      throw error;
    }
  };
  const loaded = useLoaded(taskId, load);
  return {
    ...loaded,
    failures,
    /** A refresh may have brought it before. */
    put(comment: CrewlineComment) {
      loaded.change((list) =>
        list.some(({ id }) => id === comment.id)
          ? list.map((known) => (known.id === comment.id ? comment : known))
          : [...list, comment],
      );
      if (!loaded.value) void loaded.reload({ quiet: true });
    },
    /** With its replies. */
    remove: (gone: string) =>
      loaded.change((list) => list.filter(({ id, parentId }) => id !== gone && parentId !== gone)),
  };
}

export type TaskComments = ReturnType<typeof useTaskComments>;
