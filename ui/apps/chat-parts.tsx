import { Button, Icon, latePart, openPlace } from "@core";
import { ArrowUpRight } from "lucide-react";
import type { AppParts } from "../agents";
import {
  AppRegistry,
  appsOwningAgent,
  findAppRailItemForAgent,
  findConversationResultSurface,
  findInlineWidget,
  useActiveApps,
} from "./registry/app-registry";
import { parseAppSuggestion } from "./suggestions/app-suggestion";
import { surfaceForApp } from "./tools/surface-for-app";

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
  OpenToolButton({ agentSlug }) {
    useActiveApps();
    const entry = findAppRailItemForAgent(agentSlug);
    if (!entry || !surfaceForApp(entry.appId)) return null;
    const label = `Open ${entry.title}`;
    return (
      <Button
        kind="quiet"
        small
        icon={entry.Icon}
        title={label}
        onClick={() => openPlace({ kind: "app", appId: entry.appId })}
      >
        {label}
        <Icon icon={ArrowUpRight} size="sm" />
      </Button>
    );
  },
  isAgentOf(agentSlug, appId) {
    const owners = appsOwningAgent(agentSlug);
    return owners.length === 1 && owners[0]?.id === appId;
  },
  bringsBlockType: AppRegistry.bringsBlockType,
};
