import { Banner, Button } from "@core";
import { Eye } from "lucide-react";
import { useState } from "react";
import { AgentChatHeader } from "../chat-header";
import { AgentChatThread } from "../chat-messages";
import { ChatThreadContext, type ThreadMessage } from "../chat-thread";
import { ViewContextOutcomeContext } from "../view-context";
import type { AgentConversationProps } from "./agent-conversation-props";
import { useChatPrefill } from "./use-chat-prefill";
import { useChatThreadTurns } from "./use-chat-thread-turns";

export interface AgentChatViewProps extends AgentConversationProps {
  initialMessages: readonly ThreadMessage[];
}

/** The chat with one agent in one conversation. */
export function AgentChatView({ initialMessages, ...props }: AgentChatViewProps) {
  const { config, allAgents, skin, agenticMode = "chat" } = props;
  const [model, setModel] = useState(config.model ?? "");
  const { thread, outcome, modes, conversationId } = useChatThreadTurns(props, initialMessages, model);
  const [planMode, showPlanMode] = useState(false);
  useChatPrefill(config.slug, thread);

  const setPlanMode = (on: boolean) => {
    modes.current.planMode = on;
    showPlanMode(on);
  };

  return (
    <ChatThreadContext value={thread}>
      <ViewContextOutcomeContext value={outcome}>
        <main className="screen grow">
          {!props.hideHeader && (
            <AgentChatHeader
              agent={config}
              onToggleRightPanel={props.onToggleRightPanel}
              rightPanelOpen={props.rightPanelOpen}
            />
          )}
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
          <AgentChatThread
            currentAgent={config}
            allAgents={allAgents}
            conversationId={conversationId}
            selectedModel={model}
            onModelChange={setModel}
            agenticMode={agenticMode}
            onModeChange={props.onModeChange}
            onSlashCommand={props.onSlashCommand}
            planMode={planMode}
            onPlanModeChange={setPlanMode}
            goalActive={false}
            onGoalChange={() => undefined}
            goalStatusText=""
            isOssen={skin === "ossen"}
          />
        </main>
      </ViewContextOutcomeContext>
    </ChatThreadContext>
  );
}
