/*
 * Draws the head of an agent's chat: who it is, its topic, marks for thinking and model, and the
 * buttons. Administrators also get a button for the settings dialog and, when the caller handles
 * tab changes, a strip of tabs below. The chosen tab and the state of the right panel belong to
 * the caller and come in as props; only whether the dialog is open is kept here. A change made in
 * the dialog goes back through the caller, which passes the new agent down.
 */
import {
  type AgentConfig,
  Button,
  beginningOf,
  canActAsAdmin,
  Icon,
  IconButton,
  modelDisplayName,
  placeLink,
  TabStrip,
  Tabs,
  useCopied,
} from "@core";
import { Brain, Check, Cpu, Link, PanelRight, Pencil, Wrench } from "lucide-react";
import { useState } from "react";
import { appSlot } from "../app-slot";
import { AgentSettingsDialog } from "../models/agent-settings-dialog";
import { AgentFace } from "../ossen/ossen-mark";
import "./agent-settings.css";
import { AGENT_SETTINGS_TABS, type AgentSettingsTab } from "./agent-settings-tabs";

export interface AgentChatHeaderProps {
  agent: AgentConfig;
  skin?: "classic" | "new";
  /** Without a tab, the panel opens or closes. */
  onToggleRightPanel?: (tab?: "tools") => void;
  rightPanelOpen?: boolean;
  onAgentUpdated?: (agent: AgentConfig) => void;
  /**
   * Counts as "chat" when absent.
   */
  activeSettingsTab?: AgentSettingsTab;
  /**
   * For administrators its presence brings the tab strip and takes away the Tools button; the
   * button that opens and closes the panel stays.
   */
  onSettingsTabChange?: (tab: AgentSettingsTab) => void;
  /** Null until the conversation has begun. */
  conversationId?: string | null;
}

/** Whom the chat is with, and for administrators how that agent is set up. */
export function AgentChatHeader(props: AgentChatHeaderProps) {
  const { agent, skin = "classic", onToggleRightPanel, rightPanelOpen = false, onSettingsTabChange } = props;
  const [editing, setEditing] = useState(false);
  const isAdmin = canActAsAdmin();
  const model = modelDisplayName(agent.model);
  // Read at each render and not on import, because the apps fill the slot only when the program
  // starts. While the slot is empty, the button is left out.
  const { OpenToolButton } = appSlot.parts ?? {};
  // Both are needed: a viewer who is no administrator gets no tabs even when the caller passes a
  // handler, and so keeps the Tools button.
  const hasTabs = isAdmin && onSettingsTabChange !== undefined;
  return (
    <>
      <header className="screen-head">
        <h1 className="head-title">
          <AgentFace agent={agent} />
          <span className="cut bot">{agent.name}</span>
        </h1>
        <span className="head-topic grow cut">{beginningOf(agent.description ?? "")}</span>
        {agent.thinkingEnabled && (
          <span className="state">
            <Icon icon={Brain} size="sm" />
            <span className="cut">Thinking</span>
          </span>
        )}
        {model && (
          <span className="state">
            <Icon icon={Cpu} size="sm" />
            <span className="cut">{model}</span>
          </span>
        )}
        <span className="head-tools">
          {OpenToolButton && <OpenToolButton agentSlug={agent.slug} />}
          {skin === "new" && <CopyConversationLink slug={agent.slug} conversationId={props.conversationId ?? null} />}
          {isAdmin && (
            <IconButton
              icon={Pencil}
              label={skin === "new" ? "Edit agent" : "Edit agent settings"}
              onClick={() => setEditing(true)}
            />
          )}
          {onToggleRightPanel && !hasTabs && (
            <Button
              kind="quiet"
              small
              icon={Wrench}
              title={skin === "new" ? "Tools & MCP" : "View tools & MCP servers"}
              aria-pressed={skin === "new" ? rightPanelOpen : undefined}
              onClick={() => onToggleRightPanel("tools")}
            >
              Tools
            </Button>
          )}
          {onToggleRightPanel && (
            <IconButton
              icon={PanelRight}
              label={rightPanelOpen ? "Close panel" : "Open panel"}
              aria-pressed={rightPanelOpen}
              onClick={() => onToggleRightPanel()}
            />
          )}
        </span>
      </header>
      {hasTabs && (
        <TabStrip count={AGENT_SETTINGS_TABS.length}>
          <Tabs
            label="Agent"
            tabs={AGENT_SETTINGS_TABS.map(({ value, label }) => ({ value, label }))}
            value={props.activeSettingsTab ?? "chat"}
            onChange={onSettingsTabChange}
          />
        </TabStrip>
      )}
      {editing && isAdmin && (
        <AgentSettingsDialog
          config={agent}
          onClose={() => setEditing(false)}
          onSaved={(saved) => props.onAgentUpdated?.(saved)}
        />
      )}
    </>
  );
}

/**
 * Without a conversation id the button stays focusable and only its tooltip tells what to do
 * first. aria-disabled does not stop clicks, so the click handler tests the id itself.
 */
function CopyConversationLink({ slug, conversationId }: { slug: string; conversationId: string | null }) {
  const { copied, copy } = useCopied<"link">();
  // A fresh copy wins over the other texts. The label stays the same throughout, so the button
  // keeps its name while the tooltip changes.
  const tooltip = copied ? "Copied" : conversationId ? "Copy conversation link" : "Send a message first";
  return (
    <IconButton
      icon={copied ? Check : Link}
      label="Copy conversation link"
      tooltip={tooltip}
      // A button that is switched off would not show why.
      aria-disabled={!conversationId}
      onClick={() => conversationId && copy("link", placeLink({ kind: "conversation", slug, conversationId }))}
    />
  );
}
