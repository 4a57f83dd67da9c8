import type { ComponentType } from "react";

export interface SearchableApp {
  id: string;
  name: string;
}

/** What an app is asked to show for a search. */
export interface CommandSurfaceTarget {
  target: "command";
  app: SearchableApp;
  query: string;
}

export interface AppSearchParts {
  commandSurfaceTarget: (app: SearchableApp, query: string) => CommandSurfaceTarget;
  /** The active apps that can answer such a target. */
  appsWithNativeSurface: (targetOf: (app: SearchableApp) => CommandSurfaceTarget) => readonly SearchableApp[];
  NativeSurfaceSlot: ComponentType<{ app: SearchableApp; target: CommandSurfaceTarget }>;
}

/** Empty until the apps are loaded; they set their own parts here, so that the search need not know them. */
export const appSearchSlot: { parts?: AppSearchParts } = {};
