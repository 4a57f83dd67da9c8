import { lazy, Suspense } from "react";
import type { AgentRightPanelProps } from "./agent-right-panel";

const LoadedPanel = lazy(async () => ({ default: (await import("./agent-right-panel")).AgentRightPanel }));

/** The panel beside an agent's chat. Its code comes when it first opens. */
export const AgentRightPanel = (props: AgentRightPanelProps) => (
  <Suspense fallback={<aside className="thread-panel" aria-busy="true" aria-label="Agent panel" />}>
    <LoadedPanel {...props} />
  </Suspense>
);

export type { AgentRightPanelProps, RightPanelTab } from "./agent-right-panel";
export type { AgentExecutionStep } from "./execution-steps";
