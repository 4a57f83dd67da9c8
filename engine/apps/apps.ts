import { createHash } from "node:crypto";
import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";

/** What an app says of itself, and which agents, entries and screens it brings. */
export interface AppManifest {
  /** The app's own. */
  id: string;
  name: string;
  version: string;
  description: string;
  publisher: { id: string; verified: boolean };
  agents: { externalId: string; name?: string; description?: string }[];
  rail: { id: string; title: string; path: string; icon?: string; section?: string; order?: number }[];
  commands: { id: string; title: string; path?: string; hint?: string }[];
  surface?: { kind: "mcp-app"; resourceUri: string; conversationResults: string[]; targets?: string[] };
}

/** An app in this workspace. */
export interface AppInstall {
  /** The app's own. */
  id: string;
  version: string;
  manifestHash?: string;
  status: "enabled" | "disabled" | "revoked";
  updatedAt: string;
}

/** The document of an app's screen, which the client runs apart from everything. */
export interface AppScreen {
  /** The app's own. */
  id: string;
  appName: string;
  appVersion: string;
  publisherId: string;
  resourceUri: string;
  html: string;
  prefersBorder?: boolean;
}

export const appsIn = (
  store: Store,
): { catalog: Records<AppManifest>; installs: Records<AppInstall>; screens: Records<AppScreen> } => ({
  catalog: recordsOf(store, "app_manifest"),
  installs: recordsOf(store, "app_install"),
  screens: recordsOf(store, "app_screen"),
});

export const sha256 = (text: string): string => createHash("sha256").update(text, "utf8").digest("hex");
export const hashOf = (manifest: AppManifest): string => sha256(JSON.stringify(manifest));

/** The slug of the agent that an app brings. */
export const appAgentSlug = (appId: string, externalId: string): string =>
  `app-${appId}-${externalId}`
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, 100);
