/*
 * Shows one app's screen and, with it, the dialog for connecting the app when another place asks
 * for that. AppSurfacePage keeps the address asked for. AppScreen chooses between bones while the
 * registry is not yet known, the app's own panel, an embedded tool, and a widget surface with an
 * empty state to fall back on. An id without an active app ends in a notice.
 */
import { Bones, Button, EmptyState, latePart, ScreenHead, usePlaceTaker } from "@core";
import { MessageSquare, Puzzle } from "lucide-react";
import { useState } from "react";
import { appIcon } from "../registry/app-icons";
import { AppRegistry, appAgentSlug, useActiveApps } from "../registry/app-registry";
import { hasChat } from "../tool-chats/tool-chats";
import { surfaceForApp } from "../tools/surface-for-app";
import { ToolPanel } from "../tools/tool-panel";
import { McpAppSurface } from "../widgets/mcp-app-surface";

const ConnectAppDialog = latePart(() =>
  import("../installing/connect-app-dialog").then((module) => module.ConnectAppDialog),
);

export interface AppSurfacePageProps {
  appId: string;
  /** Opens the chat with the app's agent. */
  onOpenChat: (agentSlug: string | undefined) => void;
}

/** An installed app's own screen. */
export function AppSurfacePage(props: AppSurfacePageProps) {
  const app = useActiveApps().find(({ id }) => id === props.appId);
  const [asked, setAsked] = useState<string | null>(null);
  // The apps come after the page.
  usePlaceTaker("app-connection", ({ appId, url }) => (app?.id === appId ? setAsked(url) : false), app?.id);
  return (
    <>
      <AppScreen {...props} />
      {app && asked && <ConnectAppDialog app={app} url={asked} onClose={() => setAsked(null)} />}
    </>
  );
}

function AppScreen({ appId, onOpenChat }: AppSurfacePageProps) {
  const app = useActiveApps().find(({ id }) => id === appId);
  // Absence counts only once the registry is known; before that, saying that the app is not
  // enabled could be untrue.
  if (!app && !AppRegistry.isKnown()) {
    return (
      <main className="screen">
        <Bones />
      </main>
    );
  }
  const [agent] = app?.agents ?? [];
  // surfaceForApp knows ids whether or not they are active, so the app is asked for first;
  // otherwise the panel of an app that is not enabled would open.
  const tool = app && surfaceForApp(appId);
  const icon = app ? appIcon(app.rail[0]?.icon) : Puzzle;
  const askAgent = app && agent && (
    <Button kind="quiet" small icon={MessageSquare} onClick={() => onOpenChat(appAgentSlug(app.id, agent.externalId))}>
      Ask agent
    </Button>
  );
  // Only a surface with its own component has Panel; the others are embedded tools. The key by app
  // id makes a new instance for another app, so no state passes from one to the next.
  if (tool && "Panel" in tool) {
    return (
      <tool.Panel key={appId} icon={icon}>
        {askAgent}
      </tool.Panel>
    );
  }
  // A tool with a chat of its own goes without the Ask agent button; of the embedded tools only
  // the wiki has no such chat.
  if (tool) {
    return (
      <ToolPanel key={appId} surface={tool} icon={icon}>
        {!hasChat(tool.tool) && askAgent}
      </ToolPanel>
    );
  }
  return (
    <main className="screen">
      <ScreenHead icon={icon} title={app?.name ?? "App"}>
        {askAgent}
      </ScreenHead>
      {app ? (
        <McpAppSurface
          key={appId}
          appId={appId}
          expectedResourceUri={app.surface?.resourceUri}
          fallbackOnNotFound
          fallback={
            <EmptyState title="No screen of its own">
              {`${app.name} works through its agent${agent ? ": ask it in a chat" : ""}.`}
            </EmptyState>
          }
        />
      ) : (
        <EmptyState title="This app is not enabled">An administrator can add it to the workspace.</EmptyState>
      )}
    </main>
  );
}
