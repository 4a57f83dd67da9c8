import type { UiMode } from "@shared/bridge";
import { useState } from "react";
import { FlowEditorPage } from "./editor/page/flow-editor-page";
import { WorkflowsPage } from "./list/workflows-page";

/** The workflows in a shell: their list, and the one that is edited in its place. */
export function WorkflowsHost({ skin = "classic" }: { skin?: UiMode }) {
  const [flowId, setFlowId] = useState<string | null>(null);
  return flowId === null ? (
    <WorkflowsPage skin={skin} onOpen={setFlowId} />
  ) : (
    <FlowEditorPage skin={skin} flowId={flowId} onBack={() => setFlowId(null)} />
  );
}
