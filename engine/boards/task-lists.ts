import type { Store } from "../core/store";

/** Which tasks a list holds besides the open ones. */
export interface WantedTasks {
  /** Without it those of all boards. */
  boardId?: string;
  /** How many closed ones of each column: those that were changed last. */
  closed?: number;
  /** None that were changed before. */
  since?: string;
  /** Nor those, unless they are due from this day on. */
  dueSince?: string;
}

/** How many closed tasks of a column and a status a list leaves out. */
export interface OlderTasks {
  columnId: string | null;
  status: string;
  count: number;
}

interface Place {
  id: string;
  position: string;
}

const closedOnes = `FROM records INDEXED BY closed_board_tasks
  WHERE kind = 'board_task' AND data ->> 'status' IN ('done', 'cancelled')`;
const openOnes = `FROM records INDEXED BY open_board_tasks
  WHERE kind = 'board_task' AND data ->> 'status' NOT IN ('done', 'cancelled')`;

const inOrder = (one: Place, other: Place) =>
  one.position < other.position || (one.position === other.position && one.id < other.id) ? -1 : 1;

/** A list's tasks by their ids, in the order in which they were made. After some years nearly all others are closed ones. */
export function findTasks(store: Store, { boardId, closed = 0, since = "", dueSince = "" }: WantedTasks) {
  const found = boardId
    ? store.all<Place>(`SELECT id, position ${openOnes} AND data ->> 'boardId' = ?`, boardId)
    : store.all<Place>(`SELECT id, position ${openOnes}`);
  const older: OlderTasks[] = [];
  const groups = closed
    ? store.all<OlderTasks & { boardId: string | null }>(
        `SELECT data ->> 'boardId' AS boardId, data ->> 'columnId' AS columnId, data ->> 'status' AS status, count(*) AS count
         ${closedOnes} GROUP BY data ->> 'boardId', data ->> 'columnId', data ->> 'status'`,
      )
    : [];
  for (const { count, ...group } of groups) {
    if (boardId && group.boardId !== boardId) continue;
    const newest = store.all<Place>(
      `SELECT id, position ${closedOnes} AND data ->> 'boardId' IS :boardId AND data ->> 'columnId' IS :columnId
         AND data ->> 'status' = :status AND (data ->> 'updatedAt' >= :since ${dueSince && "OR data ->> 'dueDate' >= :dueSince"})
       ORDER BY data ->> 'updatedAt' DESC LIMIT :closed`,
      { ...group, since, dueSince, closed },
    );
    found.push(...newest);
    const { columnId, status } = group;
    if (count > newest.length) older.push({ columnId, status, count: count - newest.length });
  }
  return { ids: found.sort(inOrder).map(({ id }) => id), older };
}
