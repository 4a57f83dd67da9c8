export { OpenedTask } from "./inspector/opened-task";
export { TaskInspector, type TaskInspectorProps } from "./inspector/task-inspector";
export { MarkdownDescriptionEditor } from "./parts/markdown-editor";
export { TASK_STATUS_TONES, TaskPriority, TaskStatusChip } from "./parts/status-chip";
export { PrChip, PrChips } from "./runs/pr-chips";
export { TaskRunList, type TaskRunListProps } from "./runs/run-list";
export { TaskRunMeta } from "./runs/run-meta";
export {
  CONSOLE_TASK_DATA_SOURCE,
  type TaskDataSource,
  TaskDataSourceContext,
  useTaskDataSource,
} from "./source/task-data-source";
