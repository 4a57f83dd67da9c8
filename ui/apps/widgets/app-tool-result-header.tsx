/*
 * A line above a tool's result that names its app, with one button to open the app and one to ask
 * its agent. The question goes out as a prompt that carries the cleaned app and tool names, whose
 * limits of 120 and 128 reappear as the caps of the block.
 */
import { Button, buildSafeChatPrompt, Icon, sanitizeText } from "@core";
import { handQuestionToAgent } from "../../channels";
import { openApp } from "../open-app";
import { appIcon } from "../registry/app-icons";
import type { AppManifest } from "../registry/app-manifest";
import { appAgentSlug } from "../registry/app-registry";
import "./widgets.css";

export interface AppToolResultHeaderProps {
  app: AppManifest;
  /** Its name in the manifest. */
  tool: string;
}

/** Says which app a tool's result comes from, and leads there. */
export function AppToolResultHeader({ app, tool }: AppToolResultHeaderProps) {
  const appName = sanitizeText(app.name, 120);
  const toolName = sanitizeText(tool, 128);
  // Only the first agent listed is asked. With an empty list this is undefined, the Ask agent
  // button is not drawn, and ask() returns early.
  const [agent] = app.agents;
  const ask = () => {
    if (!agent) return;
    const prompt = buildSafeChatPrompt({
      question: "I have a question about this app tool result.",
      blocks: [
        {
          label: `App tool result (from ${appName})`,
          fields: [
            ["App", appName],
            ["Tool", toolName],
          ],
          caps: { App: 120, Tool: 128 },
        },
      ],
      trailer: "My question: ",
    });
    handQuestionToAgent(appAgentSlug(app.id, agent.externalId), prompt, app.id);
  };
  return (
    <div className="app-result-head">
      <Icon icon={appIcon(app.rail[0]?.icon)} size="sm" />
      <span className="cut" title={`${toolName} · ${appName}`}>
        From {appName}
      </span>
      <Button kind="quiet" small onClick={() => openApp(app.id)}>
        Open in {appName}
      </Button>
      {agent && (
        <Button kind="quiet" small onClick={ask}>
          Ask agent
        </Button>
      )}
    </div>
  );
}
