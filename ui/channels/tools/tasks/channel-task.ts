/*
 * Reads and writes the tasks of one channel over its HTTP interface. What comes in is checked
 * leniently, field by field and task by task, so that one bad record doesn't cost the whole list.
 * The writing calls leave the answer unread as unknown, so callers must update or reload their
 * list themselves.
 */
import { requestJson, safePath } from "@core";
import { z } from "zod";

/**
 * A missing or wrongly typed value becomes an empty string instead of failing the task.
 */
const text = z.string().catch("");
const optional = z.string().nullish().catch(null);

/**
 * The id is the one field without a fallback, since later calls address the task by it.
 */
const channelTask = z.object({
  id: z.string(),
  title: text,
  description: optional,
  status: text,
  priority: text,
  /** A member's id. */
  assigned_to: optional,
  /** "agent"; anything else is a person. */
  assigned_type: optional,
  assigned_name: optional,
  due_at: optional,
  created_at: text,
  result: optional,
});
/** A channel's own small task; it has nothing to do with the task boards. */
export type ChannelTask = z.infer<typeof channelTask>;

const tasksPath = (slug: string) => safePath`/api/channels/${slug}/tasks`;
const taskPath = (slug: string, id: string) => safePath`/api/channels/${slug}/tasks/${id}`;

export const fetchChannelTasks = (slug: string, signal?: AbortSignal): Promise<ChannelTask[]> =>
  requestJson(`${tasksPath(slug)}?limit=100`, {
    signal,
    // Tasks are checked one at a time, and those that fail are dropped: of three with one lacking
    // its id, two remain. An answer without tasks gives an empty list, but tasks that are no array
    // make the parse throw.
    parse: (answer) =>
      z
        .object({ tasks: z.array(z.unknown()).default([]) })
        .parse(answer)
        .tasks.flatMap((value) => channelTask.safeParse(value).data ?? []),
  });

export interface NewChannelTask {
  title: string;
  description: string;
  priority: string;
  /** Absent while nobody is to do it. */
  assignee?: { member_id: string; member_type: string; name: string };
}

/**
 * Title and description are trimmed, and empty values become undefined instead of being sent as
 * empty strings. The title itself isn't checked for being empty; the caller has to do that.
 */
export const createChannelTask = (slug: string, task: NewChannelTask): Promise<unknown> => {
  const { title, description, priority, assignee } = task;
  return requestJson(tasksPath(slug), {
    method: "POST",
    makesOne: true,
    json: {
      title: title.trim(),
      description: description.trim() || undefined,
      priority,
      assignedTo: assignee?.member_id || undefined,
      assignedType: assignee?.member_type || undefined,
      assignedName: assignee?.name || undefined,
    },
  });
};

export const setChannelTaskStatus = (slug: string, id: string, status: string): Promise<unknown> =>
  requestJson(taskPath(slug, id), { method: "PUT", json: { status } });

export const cancelChannelTask = (slug: string, id: string): Promise<unknown> =>
  requestJson(taskPath(slug, id), { method: "DELETE" });
