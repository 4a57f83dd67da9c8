import type { UiMode } from "@shared/bridge";
import { useState } from "react";
import { FlowEditorPage } from "./editor/page/flow-editor-page";
import { WorkflowsPage } from "./list/workflows-page";

/** The workflows in a shell: their list, and the one that is edited in its place. */
export function WorkflowsHost({ skin = "classic" }: { skin?: UiMode }) {
  const [flowId, setFlowId] = useState<string | null>(null);
  const [lastId, setLastId] = useState<string | null>(null);
  if (flowId === null) return <WorkflowsPage skin={skin} onOpen={setFlowId} lastId={lastId} />;
  const goBack = () => {
    setLastId(flowId);
    setFlowId(null);
  };
  return <FlowEditorPage skin={skin} flowId={flowId} onBack={goBack} />;
}
