import { useCallback, useEffect, useState } from "react";
import type { AgentExecutionStep, RightPanelTab } from "../../../agents";

/** How an agent works on what it is told. */
export type AgenticMode = "chat" | "autonomous" | "plan_execute";

export type AgentPanelTab = RightPanelTab;

/** What an agent has done in the conversation, for the panel beside it. */
export type ExecutionStep = AgentExecutionStep;

/** The panel beside an agent's chat, and what the two share. `conversation` names what is on screen. */
export function useAgentPanel(agentSlug: string | undefined, conversation: string) {
  const [panel, setPanel] = useState<{ open: boolean; tab: AgentPanelTab }>({ open: false, tab: "tools" });
  const [mode, setMode] = useState<AgenticMode>("chat");
  const [steps, setSteps] = useState<readonly ExecutionStep[]>([]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation has steps of its own
  useEffect(() => setSteps([]), [agentSlug, conversation]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another agent is met without the panel
  useEffect(() => setPanel((before) => ({ ...before, open: false })), [agentSlug]);

  /** With a tab, a panel that is open on it closes. Without one, it opens where it was. */
  const togglePanel = useCallback((tab?: AgentPanelTab) => {
    setPanel((before) =>
      tab === undefined || tab === before.tab ? { ...before, open: !before.open } : { open: true, tab },
    );
  }, []);
  const closePanel = useCallback(() => setPanel((before) => ({ ...before, open: false })), []);
  const showTab = useCallback((tab: AgentPanelTab) => setPanel({ open: true, tab }), []);
  const changeMode = useCallback((next: AgenticMode) => {
    setMode(next);
    if (next !== "chat") setPanel({ open: true, tab: "execution" });
  }, []);

  return { panel, togglePanel, closePanel, showTab, mode, changeMode, steps, setSteps };
}
