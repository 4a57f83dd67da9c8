export { TaskInspector, type TaskInspectorProps } from "./inspector/task-inspector";
export { TaskInspectorHost } from "./inspector/task-inspector-host";
export { MarkdownDescriptionEditor } from "./parts/markdown-editor";
export { TASK_STATUS_TONES, TaskPriority, TaskStatusChip } from "./parts/status-chip";
export { TaskRunList, type TaskRunListProps } from "./runs/run-list";
export {
  CONSOLE_TASK_DATA_SOURCE,
  type TaskDataSource,
  TaskDataSourceContext,
  useTaskDataSource,
} from "./source/task-data-source";
