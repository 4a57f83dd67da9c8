/*
 * Gathers the screens that the shells show into one table, `VIEWS`, typed by `ShellViews` so that
 * a missing screen or one with unsuitable props fails to compile. Some entries are components
 * imported directly. The others go through `latePart` with a function that fetches the page's
 * module and picks the component from it, and with an empty, busy main element. The props
 * interfaces here are the contract between a shell and the screens that it fills.
 */
import { type AgentConfig, latePart } from "@core";
import type { ComponentType } from "react";
import {
  AgentConversation,
  AgentRightPanel,
  type AgentRightPanelProps,
  OssenSidebarSection,
  type OssenSidebarSectionProps,
  OssenView,
  type OssenViewProps,
} from "../../agents";
import { APP_PAGES } from "../../apps";
import type { Skin } from "../../channels";
import { ClassicProjectPage } from "../../code";
import { PERSONAL_PAGES } from "../../personal";
import { WORK_PAGES } from "../../work";
import type { ActivityTab, ChannelJump } from "./model/shell-view";
import type { AgenticMode, AgentPanelTab, ExecutionStep } from "./model/use-agent-panel";

export interface ActivityFeedProps {
  channelSlug: string;
  isPersonal: boolean;
  skin: Skin;
  initialTab?: ActivityTab;
  /**
   * `messageId` is null when the jump names a channel but no message in it. Of a jump's options
   * only the thread's root can be given.
   */
  onNavigate: (slug: string, messageId: string | null, options?: Pick<ChannelJump, "threadRootId">) => void;
}

export interface AgentConversationProps {
  config: AgentConfig;
  skin: Skin;
  projectId: string | null;
  conversationId: string | null;
  isAdopted?: boolean;
  /**
   * Read-only: a change to an agent is reported through `onAgentUpdated`, not written into this
   * list.
   */
  allAgents: readonly AgentConfig[];
  agenticMode: AgenticMode;
  onModeChange: (mode: AgenticMode) => void;
  onToggleRightPanel: (tab?: AgentPanelTab) => void;
  rightPanelOpen: boolean;
  onSlashCommand: (command: string) => void;
  onExecutionSteps: (steps: readonly ExecutionStep[]) => void;
  onAgentUpdated: (agent: AgentConfig) => void;
  /**
   * It answers later and may answer null, so whoever calls it has to cope with there being no
   * conversation.
   */
  findConversation?: () => Promise<string | null>;
  /** Absent where nobody keeps the id. */
  onConversationStarted?: (conversationId: string) => void;
}

/** The screens that the shells show and other groups bring, by the names that these give them. */
interface ShellViews {
  ActivityFeed: ComponentType<ActivityFeedProps>;
  AgentConversation: ComponentType<AgentConversationProps>;
  AgentRightPanel: ComponentType<AgentRightPanelProps>;
  OssenView: ComponentType<OssenViewProps>;
  OssenSidebarSection: ComponentType<OssenSidebarSectionProps>;
  /**
   * Takes its type from the component itself, so a change of its props reaches the shells without
   * an edit here.
   */
  ClassicProjectPage: typeof ClassicProjectPage;
  CrewlineTabs: ComponentType<{ skin: Skin }>;
  WorkflowsHost: ComponentType<{ skin: Skin }>;
  AppsScreen: ComponentType<{ onOpenApp: (appId: string) => void }>;
  /**
   * The slug may be undefined, so a shell must be able to open a chat without being told the
   * agent.
   */
  AppSurfacePage: ComponentType<{ appId: string; onOpenChat: (agentSlug: string | undefined) => void }>;
}

/**
 * A name on the left is what the shells use. The modules of the late entries export their
 * components by name, which is why each loader ends by picking one from the module.
 */
export const VIEWS: ShellViews = {
  ActivityFeed: latePart(
    () => PERSONAL_PAGES.activity().then((module) => module.ActivityFeed),
    <main className="screen" aria-busy />,
  ),
  AgentConversation,
  AgentRightPanel,
  OssenView,
  OssenSidebarSection,
  ClassicProjectPage,
  CrewlineTabs: latePart(
    () => WORK_PAGES.boards().then((module) => module.CrewlineTabs),
    <main className="screen" aria-busy />,
  ),
  WorkflowsHost: latePart(
    () => WORK_PAGES.workflows().then((module) => module.WorkflowsHost),
    <main className="screen" aria-busy />,
  ),
  AppsScreen: latePart(
    () => APP_PAGES.apps().then((module) => module.AppsScreen),
    <main className="screen" aria-busy />,
  ),
  AppSurfacePage: latePart(
    () => APP_PAGES.surface().then((module) => module.AppSurfacePage),
    <main className="screen" aria-busy />,
  ),
};
