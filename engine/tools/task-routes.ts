/*
 * Stores a channel's small tasks and passes each change on to the hub, the activity list, the
 * channel's events and the agents' work. New and changed tasks both go through saveChannelTask,
 * which reads the stored status first to tell a new task from a changed one, and a real ending
 * from a repeated one. Work is begun or stopped only after that save. Deleting is a change of
 * status too, so the record stays.
 */
import { z } from "zod";
import { type Author, logActivity } from "../channels/activity-log";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import type { ChannelEventName } from "../channels/channel-events";
import type { Channel } from "../channels/channels";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { nameUpTo, wordsUpTo } from "../core/names";
import { makesOne } from "../core/once";
import { limit } from "../core/paging";
import { recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

const statuses = z.enum(["pending", "in_progress", "review", "completed", "blocked", "failed", "cancelled"]);

/** A small thing to do in a channel. It has nothing to do with the task boards. */
export interface ChannelTask {
  id: string;
  channel_id: string;
  title: string;
  description: string | null;
  status: z.infer<typeof statuses>;
  priority: "low" | "medium" | "high" | "urgent";
  /**
   * This, the type and the name are copied together from one channel member, or are all null when
   * no member matched.
   */
  assigned_to: string | null;
  assigned_type: "agent" | "user" | null;
  assigned_name: string | null;
  due_at: string | null;
  created_at: string;
  /**
   * Null from the start; the routes here never fill it in.
   */
  result: string | null;
}

export const channelTasks = (store: Store) => recordsOf<ChannelTask>(store, "channel_task");

/** The newest ones, of all channels. */
export const tasksInReview = (store: Store): ChannelTask[] =>
  store
    .all<{ data: string }>(
      `SELECT data FROM records WHERE kind = 'channel_task' AND data ->> 'status' = 'review'
       ORDER BY position DESC, id DESC LIMIT 200`,
    )
    .map(({ data }) => JSON.parse(data));

/**
 * Only these two statuses raise a channel event when a task changes. A cancelled or blocked one is
 * just published and logged.
 */
const endings: Partial<Record<ChannelTask["status"], ChannelEventName>> = {
  completed: "on_task_completed",
  failed: "on_task_failed",
};

/** Stores a new or changed task, with all that follows from it. */
export function saveChannelTask(engine: Engine, channel: Channel, task: ChannelTask, actor: Author): void {
  const { store, hub, channelEvents } = engine;
  const tasks = channelTasks(store);
  store.write(() => {
    // Must be read before put, which would make every task look known. Undefined means that the
    // task is new.
    const before = tasks.get(task.id)?.status;
    tasks.put(channel.id, task);
    hub.publish(channel.id, { type: before ? "task_updated" : "task_created", userId: actor.id, task });
    logActivity(engine, channel, {
      type: !before ? "task_created" : task.status === "completed" ? "task_completed" : "task_updated",
      actor,
      summary: task.title,
    });
    // A task that goes from pending to completed tells on_task_completed; saving it as completed
    // once more tells nothing, because the status is the same. For a new one before is undefined,
    // so on_task_created is told whatever its status.
    const name = before ? endings[task.status] : "on_task_created";
    if (name && before !== task.status)
      channelEvents.tell(channel, { name, id: newId("evt"), text: task.title, by: actor.type, data: task });
  });
}

export function addChannelTask(
  engine: Engine,
  channel: Channel,
  fields: Pick<ChannelTask, "title" | "description" | "priority"> & { assignedTo?: string | null },
  actor: Author,
): ChannelTask {
  // Taken out here so that the spread below doesn't store assignedTo in the record beside
  // assigned_to.
  const { assignedTo, ...given } = fields;
  // An id that belongs to no member of the channel gives an unassigned task, not an error.
  const member = engine.channels.members(channel.id).find(({ member_id }) => member_id === assignedTo);
  const task: ChannelTask = {
    ...given,
    id: newId("ctask"),
    channel_id: channel.id,
    status: "pending",
    assigned_to: member?.member_id ?? null,
    assigned_type: member?.member_type ?? null,
    assigned_name: member?.name ?? null,
    due_at: null,
    created_at: new Date().toISOString(),
    result: null,
  };
  // The task has to be stored before its work begins.
  saveChannelTask(engine, channel, task, actor);
  engine.channelTaskWork.begin(channel, task, actor);
  return task;
}

export function registerChannelTasks(api: Api, engine: Engine): void {
  const tasks = channelTasks(engine.store);

  // What a person sets decides about the agent's work: in_progress begins it, and each other
  // status, pending and review included, stops it.
  const save = (channel: Channel, task: ChannelTask, { id, name }: Person) => {
    const actor = { id, type: "user", name } as const;
    saveChannelTask(engine, channel, task, actor);
    if (task.status === "in_progress") engine.channelTaskWork.begin(channel, task, actor);
    else engine.channelTaskWork.stop(task);
  };
  const find = (channel: Channel, id: string): ChannelTask => {
    const task = tasks.get(id, channel.id);
    if (!task) throw notFound("task");
    return task;
  };

  api.user("GET /api/channels/:slug/tasks", ({ person, params, query }) => {
    // The IN in the query's ORDER BY yields 0 for open tasks and 1 for ended ones, so the limit
    // cuts off ended tasks before open ones.
    const channel = readableChannel(engine, person, params.slug);
    // The open ones first. A channel may have had any number of them.
    const rows = engine.store.all<{ data: string }>(
      `SELECT data FROM records WHERE kind = 'channel_task' AND scope = ?
       ORDER BY data ->> 'status' IN ('completed', 'failed', 'cancelled'), position DESC, id DESC LIMIT ?`,
      channel.id,
      query({ limit: limit(100, 500) }).limit,
    );
    return { tasks: rows.map(({ data }): ChannelTask => JSON.parse(data)) };
  });

  // makesOne keeps a repeated request under the same key from making a second task, and so from
  // beginning the work twice.
  api.user(
    "POST /api/channels/:slug/tasks",
    makesOne(engine.keys, ({ person, params, body }) => {
      const channel = joinedChannel(engine, person, params.slug);
      const wanted = body({
        title: nameUpTo(300),
        description: wordsUpTo(10_000).nullable().default(null),
        priority: z.enum(["low", "medium", "high", "urgent"]).default("medium"),
        assignedTo: z.string().nullish(),
      });
      const { id, name } = person;
      const task = addChannelTask(engine, channel, wanted, { id, type: "user", name });
      return { task };
    }),
  );

  api.user("PUT /api/channels/:slug/tasks/:id", ({ person, params, body }) => {
    const channel = joinedChannel(engine, person, params.slug);
    // Only the status is taken from the body; title, priority and assignee stay as stored. The
    // lookup runs first, so an unknown task is refused before the body is read.
    const task = { ...find(channel, params.id), ...body({ status: statuses }) };
    save(channel, task, person);
    return { task };
  });

  api.user("DELETE /api/channels/:slug/tasks/:id", ({ person, params }) => {
    const channel = joinedChannel(engine, person, params.slug);
    // Nothing is removed: the task is listed further on among the ended ones, and as its status
    // isn't in_progress, its agent's work is stopped.
    save(channel, { ...find(channel, params.id), status: "cancelled" }, person);
    return {};
  });
}
