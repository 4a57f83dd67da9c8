import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { hasEnded } from "../missions/mission";
import {
  type Board,
  type Comment,
  type HistoryEvent,
  isClosed,
  longestListed,
  type Notification,
  placeTask,
  type ReviewRequest,
  type Task,
} from "./task";
import { findTasks, type OlderTasks, type WantedTasks } from "./task-lists";

/** Who does something; null is the engine itself. */
export type Actor = { id: string; name: string } | null;

export type TaskFields = Partial<
  Pick<
    Task,
    | "title"
    | "description"
    | "status"
    | "priority"
    | "assignedAgentId"
    | "ownerId"
    | "boardId"
    | "columnId"
    | "storyPoints"
    | "dueDate"
  >
>;

/** As the index has it. */
const numberOfTask = "CAST(substr(data ->> 'taskKey', 6) AS INTEGER)";
/** One letter more than lists show: they say when there is more to read. */
const longestBeginning = longestListed + 1;

/** How far back people can look at what they were told, and at what became of a task. */
const mostTold = 1000;

/** Bytes up to which people can comment on a task, which whoever has it open reads again and again. */
const mostCommented = 2 * 1024 * 1024;

/** What else than notifications can tell of. */
export type BoardEvent = "create" | "status" | "comment";

function withNote(task: Task, note?: string): Task {
  const request = task.provenance?.reviewRequest;
  return request ? { ...task, provenance: { reviewRequest: { ...request, note } } } : task;
}

/** The task boards of the workspace, and who is told of what happens there. */
export class Boards {
  readonly boards: Records<Board>;
  readonly comments: Records<Comment>;
  readonly notifications: Records<Notification>;
  readonly listeners = new Set<(task: Task, event: BoardEvent, text: string) => void>();
  /** Of a long description only the beginning: whoever looks at all tasks would else read every word of them. */
  private readonly tasks: Records<Task>;
  /** What lists leave out of a task: how a long description goes on, and what somebody asks a review with. */
  private readonly endings: Records<{ id: string; text: string; note?: string }>;
  private readonly history: Records<HistoryEvent>;
  private readonly watchers: Records<{ id: string; userId: string }>;

  constructor(private readonly engine: Engine) {
    const { store } = engine;
    this.boards = recordsOf(store, "board");
    this.tasks = recordsOf(store, "board_task");
    this.endings = recordsOf(store, "board_task_ending");
    this.comments = recordsOf(store, "board_comment");
    this.history = recordsOf(store, "board_history");
    this.notifications = recordsOf(store, "board_notification");
    this.watchers = recordsOf(store, "board_watcher");
  }

  /** By its id or its key, in any letter case. */
  task(idOrKey: string): Task | undefined {
    const [, number] = /^TASK-(\d+)$/i.exec(idOrKey) ?? [];
    const task = number
      ? this.tasks.find("board_tasks_by_number", `${numberOfTask} = CAST(? AS INTEGER)`, number)[0]
      : this.tasks.get(idOrKey);
    const ending = task && this.endings.get(task.id);
    if (!ending) return task;
    const { text, note } = ending;
    const whole = { ...task, description: task.description + text };
    return note ? withNote(whole, note) : whole;
  }

  private keep(task: Task, position?: string): void {
    const { id, description } = task;
    const text = description.slice(longestBeginning);
    const note = task.provenance?.reviewRequest?.note;
    this.engine.store.write(() => {
      this.tasks.put("", withNote({ ...task, description: description.slice(0, longestBeginning) }), position);
      if (text || note) this.endings.put("", { id, text, note });
      else this.endings.remove(id);
    });
  }

  taskOrRefuse(idOrKey: string): Task {
    const task = this.task(idOrKey);
    if (!task) throw notFound("task");
    return task;
  }

  /** In the order in which they were made, with the beginnings of long descriptions and no notes to reviewers. */
  *list(wanted: WantedTasks = {}): Generator<void, { tasks: Task[]; older: OlderTasks[] }> {
    const { ids, older } = findTasks(this.engine.store, wanted);
    return { tasks: yield* this.tasks.each(ids), older };
  }

  /** Also closed ones. */
  hasTasks(memberId: string): boolean {
    const theirs =
      "FROM records INDEXED BY board_tasks_of_member WHERE kind = 'board_task' AND data ->> 'assignedAgentId' = ?";
    return this.engine.store.get(`SELECT 1 ${theirs} LIMIT 1`, memberId) !== undefined;
  }

  /** A person or an agent, by the id under which they are a member of the boards. */
  memberName(id: string | null): string | null {
    if (!id) return null;
    return this.engine.people.byId(id)?.name ?? this.engine.agents.find(id)?.name ?? null;
  }

  private nextKey(): string {
    const last = this.engine.store.get<{ number: number | null }>(
      `SELECT max(${numberOfTask}) AS number FROM records INDEXED BY board_tasks_by_number WHERE kind = 'board_task'`,
    );
    return `TASK-${(last?.number ?? 0) + 1}`;
  }

  create(fields: TaskFields & { title: string }, by: Actor, given: Partial<Task> = {}): Task {
    this.refuseUnknown(fields);
    const isAgent = fields.assignedAgentId && !this.engine.people.byId(fields.assignedAgentId);
    if (isAgent && !fields.ownerId) throw new Refusal(400, "A task that an AI agent does needs an owner.");
    const now = new Date().toISOString();
    const boardId = fields.boardId ?? this.boards.list()[0]?.id ?? null;
    const task: Task = {
      id: newId("task"),
      taskKey: given.taskKey ?? this.nextKey(),
      title: fields.title,
      description: fields.description ?? "",
      status: fields.status ?? "todo",
      priority: fields.priority ?? "medium",
      assignedAgentId: fields.assignedAgentId ?? null,
      ownerId: fields.ownerId ?? (fields.assignedAgentId ? null : (by?.id ?? null)),
      boardId,
      columnId: fields.columnId ?? null,
      labels: [],
      storyPoints: fields.storyPoints ?? null,
      dueDate: fields.dueDate ?? null,
      createdBy: by?.id ?? null,
      createdAt: now,
      updatedAt: now,
      ...given,
    };
    const placed = placeTask(task, fields, this.columnsOf(boardId));
    return this.engine.store.write(() => {
      this.keep(placed, placed.createdAt);
      this.note(placed, "created", by, undefined, placed.createdAt);
      if (placed.assignedAgentId) this.notify(placed, by, "assigned", this.givenTo(placed, by));
      this.tellOfChange(placed);
      this.hear(placed, "create", `New task, by ${by?.name ?? "Crewline"}.`);
      return placed;
    });
  }

  /** A mission's agents work in the name of whoever began it: with what they may read, and what was allowed to them. */
  private refuseForeignWords(task: Task, { title, description }: TaskFields, personId: string): void {
    const isSame = (title ?? task.title) === task.title && (description ?? task.description) === task.description;
    const mission = !isSame && task.missionId ? this.engine.missions.get(task.missionId) : undefined;
    if (mission && !hasEnded(mission) && mission.owner_id !== personId)
      throw new Refusal(403, "Only whoever began its mission can change what this task says.");
  }

  change(id: string, fields: TaskFields, reopen: boolean, by: Actor): Task {
    this.refuseUnknown(fields);
    const task = this.taskOrRefuse(id);
    if (by) this.refuseForeignWords(task, fields, by.id);
    const { status, columnId, ...others } = fields;
    const isMoved = columnId !== undefined && columnId !== null;
    if (isClosed(task.status) && status && !isClosed(status) && !reopen && !isMoved)
      throw new Refusal(409, `${task.taskKey} is closed. Reopen it first.`);
    const changed = {
      ...placeTask({ ...task, ...others }, { status, columnId }, this.columnsOf(fields.boardId ?? task.boardId)),
      updatedAt: new Date().toISOString(),
    };
    return this.engine.store.write(() => {
      this.keep(changed);
      if (changed.status !== task.status) {
        this.note(changed, "status_changed", by, `${task.status} → ${changed.status}`);
        this.notify(changed, by, "status_change", `${by?.name ?? "Crewline"} moved it.`, { to: changed.status });
        this.hear(changed, "status", `${by?.name ?? "Crewline"} moved it: ${task.status} → ${changed.status}`);
      }
      if (changed.assignedAgentId !== task.assignedAgentId) {
        const name = this.memberName(changed.assignedAgentId);
        this.note(changed, "assigned", by, name ? `to ${name}` : "to nobody");
        if (name) this.notify(changed, by, "assigned", this.givenTo(changed, by));
      }
      this.tellOfChange(changed);
      return changed;
    });
  }

  keepPullRequests(id: string, prLinks: NonNullable<Task["prLinks"]>): void {
    this.keep({ ...this.taskOrRefuse(id), prLinks });
  }

  private columnsOf(boardId: string | null) {
    return (boardId && this.boards.get(boardId)?.columns) || [];
  }

  private refuseUnknown({ boardId, assignedAgentId, ownerId }: TaskFields): void {
    if (boardId && !this.boards.get(boardId)) throw new Refusal(400, "There is no such board.");
    for (const id of [assignedAgentId, ownerId])
      if (id && this.memberName(id) === null) throw new Refusal(400, "There is no such member.");
  }

  comment(task: Task, comment: Omit<Comment, "id" | "taskId" | "createdAt" | "isEdited">, createdAt?: string): Comment {
    const stored = {
      id: newId("cmt"),
      taskId: task.id,
      createdAt: createdAt ?? new Date().toISOString(),
      isEdited: false,
      ...comment,
    };
    return this.engine.store.write(() => {
      if (createdAt) this.comments.put(task.id, stored, createdAt);
      else this.keepComment(stored);
      const by = comment.authorId ? { id: comment.authorId, name: comment.authorName } : null;
      if (!createdAt) {
        this.notify(task, by, "comment", `${comment.authorName} wrote a comment.`, { commentId: stored.id });
        this.tellOfChange(task);
        this.hear(task, "comment", `${comment.authorName}: ${comment.content.slice(0, 500)}`);
      }
      return stored;
    });
  }

  keepComment(comment: Comment): void {
    // Whatever people have written, agents can still tell what they did, and people can answer however long that is.
    if (comment.authorType === "human")
      this.comments.putBounded(comment.taskId, comment, mostCommented, "data ->> 'authorType' = 'human'");
    else this.comments.putBounded(comment.taskId, comment);
  }

  historyOf(task: Task): HistoryEvent[] {
    return this.history.newest(task.id, mostTold);
  }

  requestReview(id: string, reviewRequest: ReviewRequest, by: Actor): Task {
    const task = { ...this.taskOrRefuse(id), provenance: { reviewRequest }, updatedAt: new Date().toISOString() };
    return this.engine.store.write(() => {
      this.keep(task);
      this.note(task, "review_requested", by, `from ${this.memberName(reviewRequest.reviewerAgentId)}`);
      this.watch(task, reviewRequest.reviewerAgentId);
      this.notify(task, by, "approval_request", `${by?.name ?? "Somebody"} asks for a review.`);
      this.tellOfChange(task);
      return task;
    });
  }

  resolveReview(id: string, resolution: string, by: Actor): Task {
    const { provenance: reviewed, ...task } = this.taskOrRefuse(id);
    if (!reviewed?.reviewRequest) throw new Refusal(409, "Nobody is asked for a review of this task any more.");
    const changed = { ...task, updatedAt: new Date().toISOString() };
    return this.engine.store.write(() => {
      this.keep(changed);
      this.note(changed, `review_${resolution}`, by);
      this.notify(changed, by, "review", `${by?.name ?? "Somebody"}: review ${resolution}.`);
      this.tellOfChange(changed);
      return changed;
    });
  }

  note(task: Task, kind: string, by: Actor, reason?: string, at = new Date().toISOString()): void {
    const id = newId("hist");
    this.history.put(task.id, { id, kind, reason, createdBy: by?.name ?? "Crewline", createdAt: at }, at);
  }

  watch(task: Task, userId: string): void {
    this.watchers.put(task.id, { id: `${task.id}.${userId}`, userId });
  }

  private givenTo({ assignedAgentId }: Task, by: Actor): string {
    const name = this.memberName(assignedAgentId);
    return by?.id === assignedAgentId ? `${name} took it.` : `${by?.name ?? "Crewline"} gave it to ${name}.`;
  }

  /** Tells who follows a task, does it or answers for it, but not who acted. */
  notify(task: Task, by: Actor, type: string, message: string, metadata: Notification["metadata"] = {}): void {
    const concerned = new Set([task.assignedAgentId, task.ownerId]);
    for (const { userId } of this.watchers.list(task.id)) concerned.add(userId);
    for (const userId of concerned) {
      if (!userId || userId === by?.id || !this.engine.people.byId(userId)) continue;
      // Pages take what is dated before the last one for old, and the time of day may have been set back.
      const before = Date.parse(this.notifications.last(userId)?.createdAt ?? "");
      this.notifications.put(userId, {
        id: newId("note"),
        type,
        title: task.title,
        message,
        taskId: task.id,
        isRead: false,
        createdAt: new Date(Math.max(Date.now(), before + 1 || 0)).toISOString(),
        metadata,
      });
      this.notifications.keepNewest(userId, mostTold);
    }
  }

  private hear(task: Task, event: BoardEvent, text: string): void {
    for (const listener of this.listeners) listener(task, event, text);
  }

  /** Tells every page of what is new on a task. Cards know it by its id or by its key. */
  tellOfChange(task: Task): void {
    const version = Date.parse(task.updatedAt);
    for (const id of [task.id, task.taskKey])
      this.engine.hub.tellPeople(() => true, { type: "work_object.invalidate", entity_type: "task", id, version });
  }
}
