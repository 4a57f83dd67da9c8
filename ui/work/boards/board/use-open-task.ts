import { usePlaceTaker } from "@core";
import { useRef, useState } from "react";
import { type CrewlineTask, getCrewlineTask } from "../../../crewline";
import { type BoardPage, useBoardLoad } from "../frame/use-board-page";

const isTask = (task: CrewlineTask, idOrKey: string | null) => task.id === idOrKey || task.key === idOrKey;

/** The task in the inspector: a card's, or one that another screen has opened and no card shows. */
export function useOpenTask(page: BoardPage, tasks: readonly CrewlineTask[]) {
  const [wanted, setWanted] = useState<string | null>(null);
  usePlaceTaker("task", page.isConnected ? ({ id }) => setWanted(id) : null);

  const listed = tasks.find((task) => isTask(task, wanted));
  const fetched = useBoardLoad(page, listed ? null : wanted, getCrewlineTask);
  const found = listed ?? fetched.value;
  // A task that leaves the list stays open until it is known where it went: somebody may be writing in it.
  const last = useRef<CrewlineTask>(undefined);
  last.current = found ?? (fetched.loading && last.current && isTask(last.current, wanted) ? last.current : undefined);

  return {
    task: last.current,
    error: fetched.error,
    open: setWanted,
    close: () => setWanted(null),
    /** Takes over a change of the task that no card shows. */
    show: (changed: CrewlineTask) => fetched.change((task) => (task.id === changed.id ? changed : task)),
  };
}
