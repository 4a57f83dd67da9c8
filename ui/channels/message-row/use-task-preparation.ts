import { useEffect, useRef, useState } from "react";
import { type CrewlineAgent, type CrewlineBoard, listCrewlineAgents, listCrewlineBoards } from "../../crewline";

export interface TaskChoices {
  agents: CrewlineAgent[];
  boards: CrewlineBoard[];
}

const orNone = <T>(list: Promise<T[]>): Promise<T[]> => list.catch(() => []);

/** Loads what the task dialog offers to choose from. `onReady` is not called when it was called off meanwhile. */
export function useTaskPreparation(onReady: (choices: TaskChoices) => void) {
  const [isPreparing, setPreparing] = useState(false);
  const generation = useRef(0);
  const cancel = () => {
    generation.current += 1;
    setPreparing(false);
  };
  useEffect(
    () => () => {
      generation.current += 1;
    },
    [],
  );

  const prepare = async () => {
    if (isPreparing) return;
    generation.current += 1;
    const mine = generation.current;
    setPreparing(true);
    const [agents, boards] = await Promise.all([orNone(listCrewlineAgents()), orNone(listCrewlineBoards())]);
    if (generation.current !== mine) return;
    setPreparing(false);
    onReady({ agents, boards });
  };
  return { isPreparing, prepare, cancel };
}
