/** What a message needs to be drawn as one of several about the same task. */
export interface TaskGroupInfo {
  taskKey: string;
  /** The first or the last of those that stand together. */
  start: boolean;
  end: boolean;
  /** Of the whole conversation. */
  count: number;
}

export interface GroupedMessage {
  key: string;
  role: "user" | "assistant";
  text: string;
}

const TASK_KEY = /\bTASK-\d+\b/;

/** Finds the messages that speak about one task, by message. A question belongs to the task that its answer names. */
export function groupMessagesByTaskKey(messages: readonly GroupedMessage[]): Map<string, TaskGroupInfo> {
  const own = messages.map(({ text }) => TASK_KEY.exec(text)?.[0]);
  const keys = messages.map(({ role }, at) => {
    const isAsked = role === "user" && messages[at + 1]?.role === "assistant";
    return own[at] ?? (isAsked ? own[at + 1] : undefined);
  });
  const counts = new Map<string, number>();
  for (const key of keys) if (key) counts.set(key, (counts.get(key) ?? 0) + 1);

  const groups = new Map<string, TaskGroupInfo>();
  messages.forEach(({ key }, at) => {
    const taskKey = keys[at];
    const count = counts.get(taskKey ?? "") ?? 0;
    if (!taskKey || count < 2) return;
    groups.set(key, { taskKey, count, start: keys[at - 1] !== taskKey, end: keys[at + 1] !== taskKey });
  });
  return groups;
}
