/*
 * Serves boards, tasks, members and runs over HTTP, and checks what comes in before it reaches
 * `engine.boards` or `engine.runs`. Tasks leave through `taskView` or `listedTasks` and runs
 * through `boardRun`, so their shape is settled in one place. The task lists and the members are
 * built by `inTurns` and registered with `onForAll`, so that these three reads share one
 * `OnceForAll`.
 */
import { z } from "zod";
import { MOST_CLOSED, USUALLY_CLOSED } from "../../src/shared/closed-tasks";
import type { Api, PersonCall } from "../core/api";
import { newId } from "../core/ids";
import { inTurns } from "../core/limits/in-turns";
import { OnceForAll } from "../core/limits/once-for-all";
import { nameUpTo, wordsUpTo } from "../core/names";
import { limit } from "../core/paging";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { boardRoutes, WithMeta } from "./board-api";
import { membersOf } from "./members";
import { type Board, longestDescription, longestTitle } from "./task";
import { boardRun, listedTasks, taskView } from "./task-view";

const optionalId = z.string().max(64).nullable().optional();

/**
 * Shared by making and changing a task; the change makes `title` optional. For the nullable fields
 * null and absence differ: null is passed on as a value, while an absent field is not among the
 * changes.
 */
const fields = {
  title: nameUpTo(longestTitle),
  description: wordsUpTo(longestDescription).optional(),
  status: z.string().min(1).max(64).optional(),
  priority: z.enum(["low", "medium", "high", "urgent"]).nullable().optional(),
  storyPoints: z.number().min(0).nullable().optional(),
  dueDate: z.iso.date().nullable().optional(),
  assignedAgentId: optionalId,
  ownerId: optionalId,
  boardId: optionalId,
  columnId: optionalId,
};

/** Of one person: they stay for good, and each look at the boards reads all. */
const mostBoards = 200;

/**
 * A new board gets these in this order. `mapsToStatus` ties a column to the status of its tasks;
 * no column here stands for "cancelled".
 */
const usualColumns: Omit<Board["columns"][number], "id" | "position">[] = [
  { name: "Next", mapsToStatus: "todo" },
  { name: "In work", color: "blue", mapsToStatus: "in_progress" },
  { name: "Waiting", color: "red", mapsToStatus: "blocked" },
  { name: "Review", color: "yellow", mapsToStatus: "review" },
  { name: "Done", color: "green", mapsToStatus: "done" },
];

export function registerBoards(api: Api, engine: Engine): void {
  const { boards, runs } = engine;
  const on = boardRoutes(api, engine.keys);
  /** At each change all who have a board open look at these again, in one moment. */
  const onForAll = boardRoutes(api, engine.keys, new OnceForAll(engine));
  const view = (task: Parameters<typeof taskView>[1]) => taskView(engine, task);

  on("GET /api/crewline/boards", () => boards.boards.list());

  on("POST /api/crewline/boards", ({ person, body }) => {
    const { name } = body({ name: nameUpTo(200) });
    // Counted before the new one is stored: with 199 boards one more is made, with 200 it is
    // refused.
    if (boards.boards.count(person.id) >= mostBoards)
      throw new Refusal(413, `Nobody can make more than ${mostBoards} boards.`);
    // The index becomes the position, so "Next" gets 0 and "Done" 4.
    const columns = usualColumns.map((column, position) => ({ id: newId("col"), position, ...column }));
    const board: Board = { id: newId("board"), name, columns };
    boards.boards.put(person.id, board);
    return board;
  });

  const findBoard = (id: string): Board => {
    const board = boards.boards.get(id);
    if (!board) throw notFound("board");
    return board;
  };

  on("GET /api/crewline/boards/:id", ({ params }) => findBoard(params.id));

  // There a new task stands at once on the board of whoever makes it, and must not jump when that looks again.
  const newestFirst = async ({ person, query }: PersonCall, boardId?: string) => {
    const { closed } = query({ closed: limit(USUALLY_CLOSED, MOST_CLOSED) });
    const { tasks, older } = await inTurns(engine, person.id, boards.list({ boardId, closed }));
    // `toReversed` copies, so the list that came from `boards` keeps its order. `older` travels
    // beside the tasks, not among them.
    return new WithMeta(listedTasks(engine, tasks.toReversed()), { older });
  };

  // `findBoard` runs first, so that an unknown board is refused as not found and not answered with
  // an empty list.
  onForAll("GET /api/crewline/boards/:id/tasks", (call) => newestFirst(call, findBoard(call.params.id).id));
  onForAll("GET /api/crewline/tasks", (call) => newestFirst(call));
  on("GET /api/crewline/tasks/key/:key", ({ params }) => view(boards.taskOrRefuse(params.key)));
  on("GET /api/crewline/tasks/:id", ({ params }) => view(boards.taskOrRefuse(params.id)));

  on("POST /api/crewline/tasks", ({ person, body }) => view(boards.create(body(fields), person)));

  on("PUT /api/crewline/tasks/:id", ({ person, params, body }) => {
    // `reopen` and `before` are taken out here, so that `changes` holds fields of the task alone.
    const { reopen, before, ...changes } = body({
      ...fields,
      title: fields.title.optional(),
      reopen: z.boolean().default(false),
      /** What its writer has seen there. */
      before: z.object({ title: z.string(), description: z.string() }).partial().default({}),
    });
    const stored = boards.taskOrRefuse(params.id);
    // Keeps one person from overwriting another's text. With `before` "A" and a change to "B", a
    // stored "A" passes, and so does a stored "B", so that a repeated request is not refused; a
    // stored "C" gives 409. Without `before` the stored text is compared with itself and passes.
    for (const name of ["title", "description"] as const)
      if (changes[name] !== undefined && ![before[name] ?? stored[name], changes[name]].includes(stored[name]))
        throw new Refusal(409, `Somebody has changed the ${name} meanwhile.`);
    return view(boards.change(params.id, changes, reopen, person));
  });

  on("GET /api/crewline/tasks/:id/history", ({ params, query }) =>
    boards.historyOf(boards.taskOrRefuse(params.id)).slice(0, query({ limit: limit(25, 200) }).limit),
  );

  on("POST /api/crewline/tasks/:id/watchers", ({ person, params }) =>
    boards.watch(boards.taskOrRefuse(params.id), person.id),
  );

  onForAll("GET /api/crewline/agents", ({ person }) => inTurns(engine, person.id, membersOf(engine)));

  on("GET /api/crewline/runs", ({ query }) => {
    const { taskId } = query({ taskId: z.string().optional() });
    return runs.ofTask(taskId).map((run) => boardRun(engine, run));
  });

  const findRun = (id: string) => {
    const run = runs.get(id);
    // A run that belongs to no task is reported like one that does not exist.
    if (!run?.task_id) throw notFound("run");
    return run;
  };

  on("GET /api/crewline/runs/:id", ({ params }) => boardRun(engine, findRun(params.id)));

  on("GET /api/crewline/runs/:id/steps", ({ params, query }) => {
    // `afterSeq` is the last step number that the caller has; missing or not a number, it becomes
    // 0.
    const { afterSeq, limit: count } = query({ afterSeq: z.coerce.number().catch(0), limit: limit(500, 500) });
    const steps = runs.steps(findRun(params.id).id);
    // A step that was served once is never read again, so none that can still change.
    const open = steps.findIndex(({ status }) => status === "running" || status === "awaiting_input");
    // Cuts at the first open step, even when later ones are finished. If step 4 of 5 is running, 1
    // to 3 are served; were 5 sent too, a caller going on with `afterSeq` 5 would never get step
    // 4.
    return (open < 0 ? steps : steps.slice(0, open))
      .filter(({ step_number }) => step_number > afterSeq)
      .slice(0, count)
      .map((step) => ({
        seq: step.step_number,
        stepType: step.step_type === "tool_call" ? "tool_call" : step.kind === "step" ? "message" : "checkpoint",
        status: step.status,
        toolName: step.tool_name ?? null,
        input: step.tool_args ?? null,
        textContent: step.output_text ?? null,
        truncated: false,
        durationMs: step.duration_ms ?? null,
        createdAt: step.at,
      }));
  });
}
