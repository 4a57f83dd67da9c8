/*
 * Puts one agent's chat on screen around a thread that the caller owns. The thread goes into
 * useChatThreadTurns together with the chosen model and the plan mode, and out come the goal
 * runner, the host turn, the outcome of the view context and the conversation's id. The thread,
 * the outcome and the host turn reach the parts below through contexts, the rest through props.
 * Model, plan mode and open tab are state of this view, so they are gone when it unmounts. A
 * settings tab is drawn beside the chat column, which is then hidden but stays mounted.
 */
import { Banner, Button, canActAsAdmin, latePart, ORCHESTRATOR_SLUG } from "@core";
import { Eye } from "lucide-react";
import { lazy, Suspense, useRef, useState } from "react";
import { useStore } from "zustand";
import { AgentChatHeader, type AgentSettingsTab } from "../agent-header";
import { AgentChatThread, HostTurnContext } from "../chat-messages";
import { type ChatThread, ChatThreadContext } from "../chat-thread";
import { GoalBanner, goalStatusText } from "../goal";
import { HomeConversationFeed } from "../home-feed";
import { InstructionProposalCard } from "../instruction-proposals";
import { missionSlot } from "../mission-slot";
import { ExecutionStepsObserver } from "../right-panel/execution-steps";
import { ViewContextOutcomeContext } from "../view-context";
import { WorkspaceFramesReporter } from "../workspace-frames";
import { type AgentConversationProps, headerSkin } from "./agent-conversation-props";
import { useChatPrefill } from "./use-chat-prefill";
import { useChatThreadTurns } from "./use-chat-thread-turns";
import { useKeptDraft } from "./use-kept-draft";
import "./agent-chat.css";

const CloudBrowserLiveView = latePart(() => import("../cloud-browser").then((module) => module.CloudBrowserLiveView));

/**
 * React's lazy wants a module with a default export, so the named one is handed over under that
 * name. Its Suspense has no fallback: the place stays empty until the code is there.
 */
const AgentSettingsTabBody = lazy(async () => ({
  default: (await import("../agent-header/agent-settings-tab-body")).AgentSettingsTabBody,
}));

export interface AgentChatViewProps extends AgentConversationProps {
  thread: ChatThread;
}

/**
 * The slot is read at each drawing and may hold no parts yet; then just the browser view stands
 * here.
 */
function AboveThread({ conversationId }: { conversationId: string }) {
  const { MissionsStrip } = missionSlot.parts ?? {};
  return (
    <div className="chat-above scroll" data-testid="chat-above-thread">
      <CloudBrowserLiveView conversationId={conversationId} />
      {MissionsStrip && <MissionsStrip conversationId={conversationId} />}
    </div>
  );
}

/** The chat with one agent in one conversation. */
export function AgentChatView({ thread, ...props }: AgentChatViewProps) {
  const { config, skin, agenticMode = "chat" } = props;
  const [model, setModel] = useState(config.model ?? "");
  // Remembers which model the agent had at the last drawing, so that a change from outside can be
  // told from a choice made in this chat.
  const [agentModel, setAgentModel] = useState(config.model);
  if (agentModel !== config.model) {
    // Somebody has just given the agent another one.
    setAgentModel(config.model);
    // Setting state while drawing makes React draw again before children see the old value. If the
    // agent goes from "a" to "b", a "c" picked here gives way to "b"; without the comparison above
    // this would loop.
    setModel(config.model ?? "");
  }
  const [planMode, showPlanMode] = useState(false);
  // The same mode twice: the state draws the banner, the ref is what the turns get, so they can
  // read the present value without waiting for another drawing.
  const planModeNow = useRef(planMode);
  const { goal, outcome, hostTurn, conversationId } = useChatThreadTurns(thread, props, {
    model,
    planMode: planModeNow,
  });
  const [chosenTab, setTab] = useState<AgentSettingsTab>("chat");
  // With an administrator's session the tabs go, and nobody could leave the one that was open.
  const tab = canActAsAdmin() ? chosenTab : "chat";
  // Subscribes to the goal, whose changes would otherwise not redraw the composer's goal props
  // below.
  const goalState = useStore(goal.state);
  // Goes by the id that the turns gave back, which may differ from the one in the props.
  useKeptDraft(thread, config.slug, props.projectId, conversationId, props.isAdopted === true);
  useChatPrefill(config.slug, thread);

  // Both have to change together. The ref comes first and holds at once, while the state holds
  // from the next drawing on; use this instead of showPlanMode alone.
  const setPlanMode = (on: boolean) => {
    planModeNow.current = on;
    showPlanMode(on);
  };

  // The orchestrator does nothing by itself, and nobody changes its instructions from here.
  const hasHome = config.slug !== ORCHESTRATOR_SLUG;
  // Without a header of its own it stands inside another screen.
  const Place = props.hideHeader ? "div" : "main";
  // Two ids are in play below. The header and the thread take the one from the turns; the home
  // feed and the strip above the thread wait for the one in the props, so a chat that was opened
  // without an id shows neither.
  return (
    <ChatThreadContext value={thread}>
      <ViewContextOutcomeContext value={outcome}>
        <HostTurnContext value={hostTurn}>
          <Place className="screen grow">
            {props.onOssenFrames && <WorkspaceFramesReporter onReport={props.onOssenFrames} />}
            {props.onExecutionSteps && <ExecutionStepsObserver onSteps={props.onExecutionSteps} />}
            {!props.hideHeader && (
              <AgentChatHeader
                agent={config}
                onToggleRightPanel={props.onToggleRightPanel}
                rightPanelOpen={props.rightPanelOpen}
                skin={headerSkin(skin)}
                onAgentUpdated={props.onAgentUpdated}
                activeSettingsTab={tab}
                onSettingsTabChange={setTab}
                conversationId={conversationId}
              />
            )}
            {tab !== "chat" && (
              <Suspense>
                <AgentSettingsTabBody tab={tab} agent={config} onAgentUpdated={props.onAgentUpdated} />
              </Suspense>
            )}
            <div className="chat-column" hidden={tab !== "chat"}>
              <GoalBanner runner={goal} />
              {planMode && (
                <Banner
                  icon={Eye}
                  action={
                    <Button kind="quiet" small title="Exit plan mode (/plan off)" onClick={() => setPlanMode(false)}>
                      Exit
                    </Button>
                  }
                >
                  Plan mode · read-only (no changes will be made)
                </Banner>
              )}
              {hasHome && <InstructionProposalCard agent={config.slug} compact />}
              {hasHome && !props.projectId && props.conversationId && (
                <HomeConversationFeed agent={config.slug} conversationId={props.conversationId} />
              )}
              {hasHome && props.conversationId && skin !== "ossen" && (
                <AboveThread conversationId={props.conversationId} />
              )}
              <AgentChatThread
                currentAgent={config}
                allAgents={props.allAgents}
                conversationId={conversationId}
                selectedModel={model}
                onModelChange={setModel}
                agenticMode={agenticMode}
                onModeChange={props.onModeChange}
                onSlashCommand={props.onSlashCommand}
                planMode={planMode}
                onPlanModeChange={setPlanMode}
                goalActive={goalState.active}
                onGoalChange={(condition) => goal.setGoal(condition)}
                goalStatusText={goalStatusText(goalState)}
                isOssen={skin === "ossen"}
              />
            </div>
          </Place>
        </HostTurnContext>
      </ViewContextOutcomeContext>
    </ChatThreadContext>
  );
}
