import { type AppRailEntry, listAppRailItems, listenerSet, setAppRailItems } from "@core";
import { useSyncExternalStore } from "react";
import { appIcon } from "./app-icons";
import type { AppCommand, AppManifest, AppRailItem } from "./app-manifest";

/** A tool result that an app has a way of its own to show. */
export interface ConversationResult {
  app: AppManifest;
  resourceUri: string;
  /** Its name in the manifest. */
  tool: string;
}

let apps: readonly AppManifest[] = [];
let version = 0;
let isKnown = false;
const changes = listenerSet();

const byOrder = (one: AppRailItem, other: AppRailItem) =>
  (one.order ?? 0) - (other.order ?? 0) || one.title.localeCompare(other.title);

const railEntry = ({ id, path, title, icon, badge, section }: AppRailItem): AppRailEntry => ({
  id,
  appId: path.slice("/apps/".length),
  title,
  Icon: appIcon(icon),
  ...(badge && { badge }),
  ...(section && { section }),
});

function hold(active: readonly AppManifest[]): void {
  apps = active;
  version++;
  setAppRailItems([...AppRegistry.rail()].sort(byOrder).map(railEntry));
  changes.tell();
}

/** The apps that are at work in this workspace. */
export const AppRegistry = {
  list: (): readonly AppManifest[] => apps,
  rail: (): readonly AppRailItem[] => apps.flatMap(({ rail }) => rail),
  commands: (): readonly AppCommand[] => apps.flatMap(({ commands }) => commands),
  getVersion: (): number => version,
  /** Whether it is known which apps the user has. */
  isKnown: (): boolean => isKnown,
  subscribe: changes.add,
  /** Takes the place of all that were there. */
  fill(active: readonly AppManifest[]): void {
    // Each sync brings the same apps again: whoever shows them need not be drawn anew.
    if (isKnown && JSON.stringify(active) === JSON.stringify(apps)) return;
    isKnown = true;
    hold(active);
  },
  /** The next user may have others. */
  forget(): void {
    isKnown = false;
    hold([]);
  },
  bringsBlockType: (type: string): boolean => apps.some(({ blockTypes }) => blockTypes.includes(type)),
};

export const listActiveApps = AppRegistry.list;

/** The active apps; draws again when they change. */
export const useActiveApps = (): readonly AppManifest[] => useSyncExternalStore(AppRegistry.subscribe, listActiveApps);

/** The slug of the agent that the engine makes for an app. */
export const appAgentSlug = (appId: string, externalId: string): string =>
  `app-${appId}-${externalId}`
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, 100);

export const appsOwningAgent = (slug: string, among = apps): readonly AppManifest[] =>
  among.filter(({ id, agents }) => agents.some(({ externalId }) => appAgentSlug(id, externalId) === slug));

/** The first entry, in the order of the shell, whose app owns the agent. */
export function findAppRailItemForAgent(slug: string): AppRailEntry | null {
  const owners = new Set(appsOwningAgent(slug).map(({ id }) => id));
  return listAppRailItems().find(({ appId }) => owners.has(appId)) ?? null;
}

/** What the engine calls an app's tool. */
export const appToolName = (tool: string): string => `mcp_${tool.replace(/[^A-Za-z0-9_-]/g, "_")}`.slice(0, 128);

/** The app that shows results of this tool of this agent; null when none does, or more than one could. */
export function findConversationResultSurface(toolName: string, agentSlug: string): ConversationResult | null {
  if (!toolName.startsWith("mcp_") || !agentSlug) return null;
  const [app, another] = appsOwningAgent(agentSlug);
  if (!app?.surface || another) return null;
  const { resourceUri, conversationResults } = app.surface;
  const tool = conversationResults.find((name) => appToolName(name) === toolName);
  return tool === undefined ? null : { app, resourceUri, tool };
}

/** Only what comes with this program may draw inside a conversation; any other app keeps to its own page. */
export function findInlineWidget(toolName: string, agentSlug: string): ConversationResult | null {
  const found = findConversationResultSurface(toolName, agentSlug);
  if (!found) return null;
  const { source, publisher } = found.app;
  const isOurs =
    source === "builtin" && publisher.id === "tamberlyn" && publisher.verificationSource === "host-builtin";
  return isOurs ? found : null;
}

/** For the command palette. */
export const listAppCommands = () =>
  AppRegistry.commands().flatMap(({ id, title, path, hint }) =>
    path ? [{ id: `appcmd:${id}`, label: title, path, ...(hint && { hint }) }] : [],
  );
