import { windowStore } from "@core";
import type { UiMode } from "@shared/bridge";
import { useState } from "react";
import { FlowEditorPage } from "./editor/page/flow-editor-page";
import { WorkflowsPage } from "./list/workflows-page";

const OPEN_FLOW = "qor:openFlow";

/** The workflows in a shell: their list, or the one that is edited, also after a look elsewhere and after F5. */
export function WorkflowsHost({ skin = "classic" }: { skin?: UiMode }) {
  const [flowId, setFlowId] = useState(() => windowStore.get(OPEN_FLOW));
  const [lastId, setLastId] = useState<string | null>(null);
  const open = (id: string | null) => {
    windowStore.set(OPEN_FLOW, id);
    setFlowId(id);
  };
  if (flowId === null) return <WorkflowsPage skin={skin} onOpen={open} lastId={lastId} />;
  const goBack = () => {
    setLastId(flowId);
    open(null);
  };
  return <FlowEditorPage skin={skin} flowId={flowId} onBack={goBack} />;
}
