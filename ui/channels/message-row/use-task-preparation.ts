/*
 * Loads agents and boards side by side and hands both to onReady. Each begin() outdates the run
 * before it, which is how cancel stops one.
 */
import { useNewest } from "@core";
import { useState } from "react";
import { type CrewlineAgent, type CrewlineBoard, listCrewlineAgents, listCrewlineBoards } from "../../crewline";

export interface TaskChoices {
  agents: CrewlineAgent[];
  boards: CrewlineBoard[];
}

/**
 * A list that fails to load counts as empty, so the dialog still opens with the other.
 */
const orNone = <T>(list: Promise<T[]>): Promise<T[]> => list.catch(() => []);

/** Loads what the task dialog offers to choose from. `onReady` is not called when it was called off meanwhile. */
export function useTaskPreparation(onReady: (choices: TaskChoices) => void) {
  const [isPreparing, setPreparing] = useState(false);
  const begin = useNewest();
  const cancel = () => {
    begin();
    setPreparing(false);
  };

  const prepare = async () => {
    if (isPreparing) return;
    const isNewest = begin();
    setPreparing(true);
    const [agents, boards] = await Promise.all([orNone(listCrewlineAgents()), orNone(listCrewlineBoards())]);
    // An outdated run leaves isPreparing alone, since a newer one may have set it.
    if (!isNewest()) return;
    setPreparing(false);
    onReady({ agents, boards });
  };
  return { isPreparing, prepare, cancel };
}
