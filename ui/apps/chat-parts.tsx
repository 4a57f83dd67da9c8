import { latePart } from "@core";
import type { AppParts } from "../agents";
import {
  AppRegistry,
  appsOwningAgent,
  findConversationResultSurface,
  findInlineWidget,
  useActiveApps,
} from "./registry/app-registry";
import { parseAppSuggestion } from "./suggestions/app-suggestion";

const AppSuggestionCard = latePart(() =>
  import("./suggestions/app-suggestion-card").then((module) => module.AppSuggestionCard),
);
const AppToolResultHeader = latePart(() =>
  import("./widgets/app-tool-result-header").then((module) => module.AppToolResultHeader),
);
const ToolResultWidget = latePart(() =>
  import("./widgets/tool-result-widget").then((module) => module.ToolResultWidget),
);

/** What chats show of apps. */
export const appParts: AppParts = {
  suggestionCard(toolName, result, agentName) {
    const suggestion = toolName === "suggest_app" ? parseAppSuggestion(result) : null;
    return suggestion && <AppSuggestionCard suggestion={suggestion} agentName={agentName} />;
  },
  ResultHeader({ toolName, agentSlug }) {
    // The apps may come after the conversation.
    useActiveApps();
    const found = findConversationResultSurface(toolName, agentSlug);
    return found && <AppToolResultHeader app={found.app} tool={found.tool} />;
  },
  ResultWidget({ toolName, agentSlug, result, args }) {
    useActiveApps();
    const found = findInlineWidget(toolName, agentSlug);
    return (
      found && <ToolResultWidget appId={found.app.id} resourceUri={found.resourceUri} result={result} args={args} />
    );
  },
  isAgentOf(agentSlug, appId) {
    const owners = appsOwningAgent(agentSlug);
    return owners.length === 1 && owners[0]?.id === appId;
  },
  bringsBlockType: AppRegistry.bringsBlockType,
};
