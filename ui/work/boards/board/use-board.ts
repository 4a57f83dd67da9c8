import { failureText, useLatest, useReloadedState } from "@core";
import { MOST_CLOSED, USUALLY_CLOSED } from "@shared/closed-tasks";
import { useMemo, useState } from "react";
import {
  type CrewlineBoardColumn,
  type CrewlineTask,
  type CrewlineTaskList,
  createCrewlineBoard,
  createCrewlineTask,
  listCrewlineBoards,
  mergeAgentAssignees,
  type TaskFields,
  updateCrewlineTask,
} from "../../../crewline";
import { useTaskDataSource } from "../../tasks";
import { useBoardLoad, useBoardPage, useQuietRefresh } from "../frame/use-board-page";
import { applyTaskPatch, withReopen } from "./apply-task-patch";
import { taskChanges } from "./task-changes";
import { useOpenTask } from "./use-open-task";

type NewTask = Parameters<typeof createCrewlineTask>[0];

const NONE: CrewlineTaskList = { tasks: [], older: [] };

/** One board of the workspace, and what is done on it. `isWriting`: a dialog is open, and nothing may change below it. */
export function useBoard(isWriting: boolean) {
  const page = useBoardPage();
  const source = useTaskDataSource();
  // What was loaded is worth nothing once the service answers for somebody else.
  const { warning } = page;
  const boards = useBoardLoad(page, { warning }, listCrewlineBoards, { failure: "Failed to load boards" });
  const [chosenId, chooseBoard] = useReloadedState("qor:crewlineBoard", (kept) => kept ?? undefined);
  const boardId = (boards.value?.find(({ id }) => id === chosenId) ?? boards.value?.[0])?.id ?? null;

  const [more, setMore] = useState<{ boardId: string | null; closed: number }>();
  const closed = more?.boardId === boardId ? more.closed : undefined;
  const showOlder = () => setMore({ boardId, closed: Math.min(MOST_CLOSED, 4 * (closed ?? USUALLY_CLOSED)) });
  const choice = boards.value ? { boardId, warning, closed } : null;
  const tasks = useBoardLoad(page, choice, (chosen) => source.listTasks(chosen.boardId ?? undefined, chosen.closed), {
    failure: "Failed to load tasks",
    owner: { boardId, warning },
  });
  const list = tasks.value ?? NONE;
  const columns = useBoardLoad(page, boardId ? { boardId, warning } : null, (chosen) =>
    source.getBoardColumns(chosen.boardId),
  );
  const agents = useBoardLoad(page, { warning }, () => source.listAgents());
  const known = agents.value ?? [];
  // Shown before its columns are known, the board would be laid out twice.
  const isLaidOut = boards.value !== undefined && (boardId === null || columns.value !== undefined || !columns.loading);
  const shown = useMemo(() => mergeAgentAssignees(list.tasks, agents.value ?? []), [list.tasks, agents.value]);
  const opened = useOpenTask(page, shown);
  const loads = boards.value ? [tasks, columns, agents] : [boards];
  useQuietRefresh(page, loads, isWriting);

  const [error, setError] = useState<string | null>(null);
  /** Says why something did not work; until the next change, whatever is loaded meanwhile. */
  const attempt = async (otherwise: string, change: () => Promise<unknown>) => {
    setError(null);
    try {
      await change();
    } catch (failure) {
      setError(failureText(failure, otherwise));
      // Its column, its assignee or the task itself may be gone.
      for (const load of loads) void load.reload({ quiet: true });
    }
  };
  const refresh = () => {
    setError(null);
    for (const load of loads) void load.reload();
  };

  const latest = useLatest({ agents: known, tasks, opened });
  const [sendChange] = useState(() =>
    taskChanges({
      apply: (task, patch) => applyTaskPatch(task, patch, latest.current.agents),
      show: (changed) => {
        const put = (row: CrewlineTask) => (row.id === changed.id ? changed : row);
        latest.current.tasks.change((known) => ({ ...known, tasks: known.tasks.map(put) }));
        latest.current.opened.show(changed);
      },
      send: updateCrewlineTask,
    }),
  );
  const update = (task: CrewlineTask, patch: TaskFields) =>
    page.changes.run(() => sendChange(task, withReopen(task, patch)));
  const move = (task: CrewlineTask, patch: TaskFields) => attempt("Failed to move task", () => update(task, patch));

  return {
    page,
    boards,
    boardId,
    chooseBoard,
    /** What the page shows of its loads: the boards until they are known, then the tasks. */
    loaded: boards.value ? { ...tasks, value: isLaidOut ? tasks.value : undefined } : { ...boards, value: undefined },
    shown,
    older: list.older,
    showOlder: closed === MOST_CLOSED ? undefined : showOlder,
    columns: columns.value ?? [],
    agents: known,
    opened,
    error,
    refresh,
    update,
    move,
    change: (task: CrewlineTask, patch: TaskFields) => attempt("Failed to update task", () => update(task, patch)),
    /** In the lane whose button was pressed, unless the user has chosen another status. */
    async create(fields: NewTask, lane?: CrewlineBoardColumn) {
      const task = await page.changes.run(async () => {
        const made = await createCrewlineTask({ ...fields, boardId: boardId ?? undefined });
        tasks.change((known) => ({ ...known, tasks: [made, ...known.tasks] }));
        return made;
      });
      const isMeant = lane && fields.status === (lane.mapsToStatus ?? "todo");
      if (isMeant && task.columnId !== lane.id) void move(task, { columnId: lane.id });
    },
    async createBoard(name: string) {
      const board = await page.changes.run(() => createCrewlineBoard(name));
      boards.change((rows) => [...rows, board]);
      chooseBoard(board.id);
    },
  };
}
