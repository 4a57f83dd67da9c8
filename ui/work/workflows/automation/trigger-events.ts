/** What can start a workflow, in the order in which it is offered. */
export const TRIGGER_EVENT_LABELS: ReadonlyMap<string, string> = new Map([
  ["post_message", "New message in channel"],
  ["on_task_created", "Task created"],
  ["on_task_completed", "Task completed"],
  ["on_task_failed", "Task failed"],
  ["on_agent_respond", "Agent responded"],
  ["on_idle", "Channel went idle"],
  ["on_record_change", "List/board record changed"],
]);

export const triggerEventLabel = (event: string): string => TRIGGER_EVENT_LABELS.get(event) ?? event;
