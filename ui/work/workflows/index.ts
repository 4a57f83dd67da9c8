export { FlowEditorPage } from "./editor/page/flow-editor-page";
export { WorkflowsPage } from "./list/workflows-page";
export { WorkflowsHost } from "./workflows-host";
