/** How a list's values are shown and changed. */
export type { AiCellRun, AiRunState } from "./ai-cell-view";
export { ListCellEditor, type ListCellEditorProps } from "./list-cell-editor";
export { ByAgent, ListCellView, type ListCellViewProps } from "./list-cell-view";
