/*
 * Draws a side panel with tabs whose open tab is held by the caller: a choice is reported through
 * onTabChange and comes back as activeTab. Only the content of the active tab is mounted, so state
 * that lives inside a tab's component is lost on a change of tab. A new tab needs a value in
 * RightPanelTab, an entry in RIGHT_PANEL_TABS and a line in the panel.
 */
import { type AgentConfig, IconButton, TabPanel, Tabs } from "@core";
import { X } from "lucide-react";
import { useId } from "react";
import { TeammateTab } from "../routines/teammate-tab";
import { AgentToolsTab } from "./agent-tools-tab";
import type { AgentExecutionStep } from "./execution-steps";
import { ExecutionTimeline } from "./execution-timeline";
import { ProjectContextTab } from "./project-context-tab";
import "./right-panel.css";

export type RightPanelTab = "tools" | "execution" | "context" | "teammate";

/**
 * The order here is the order of the tabs on screen.
 */
export const RIGHT_PANEL_TABS: readonly { value: RightPanelTab; label: string }[] = [
  { value: "tools", label: "Tools" },
  { value: "execution", label: "Execution" },
  { value: "context", label: "Context" },
  { value: "teammate", label: "Teammate" },
];

export interface AgentRightPanelProps {
  agent: AgentConfig;
  projectId: string | null;
  activeTab: RightPanelTab;
  onTabChange: (tab: RightPanelTab) => void;
  onClose: () => void;
  executionSteps?: readonly AgentExecutionStep[];
  skin?: "classic" | "new";
}

/** What stands behind a conversation: the agent's tools, its steps, and the project. */
export function AgentRightPanel(props: AgentRightPanelProps) {
  const { agent, projectId, activeTab, onTabChange, onClose, executionSteps = [] } = props;
  // Tabs and TabPanel must get the same id to belong together; useId keeps it distinct if two
  // panels are open.
  const id = useId();
  // Copies the execution entry to add the number of steps, since the list is shared by all panels.
  // With no steps the tab has no count, not a 0.
  const tabs = RIGHT_PANEL_TABS.map((tab) =>
    tab.value === "execution" && executionSteps.length ? { ...tab, count: executionSteps.length } : tab,
  );
  return (
    <aside className="thread-panel panel" aria-label="Agent panel">
      <Tabs
        id={id}
        label="Agent panel"
        tabs={tabs}
        value={activeTab}
        onChange={onTabChange}
        after={<IconButton icon={X} label="Close panel" onClick={onClose} />}
      />
      <TabPanel id={id} value={activeTab} className="scroll">
        {activeTab === "tools" && <AgentToolsTab agent={agent} />}
        {activeTab === "execution" && <ExecutionTimeline steps={executionSteps} />}
        {activeTab === "context" && <ProjectContextTab projectId={projectId} />}
        {activeTab === "teammate" && <TeammateTab agent={agent} />}
      </TabPanel>
    </aside>
  );
}
