/** What the shell and the other groups show of the workspace's apps. */
export { appParts } from "./chat-parts";
export { hestomarAutoReconnect, watchHestomarTunnel } from "./hestomar/hestomar-connection";
export { appTokens } from "./installing/app-tokens";
export { migrateLegacyAppTokens } from "./installing/mcp-registration";
export { findAppRailItemForAgent, listAppCommands } from "./registry/app-registry";
export { refreshEnabledApps } from "./registry/refresh-enabled-apps";
export { appSearchParts } from "./surfaces/app-search";
export { TaskInspectorSurfaces } from "./surfaces/task-inspector-surfaces";

/** The pages themselves come when they are first opened. */
export const APP_PAGES = {
  builder: () => import("./building/app-builder-host"),
  chats: () => import("./tool-chats/chat-widget"),
  adding: () => import("./installing/adding-apps"),
  apps: () => import("./surfaces/apps-screen"),
  library: () => import("./library/library-host"),
  submissions: () => import("./submissions/submissions-list"),
  surface: () => import("./surfaces/app-surface-page"),
};
