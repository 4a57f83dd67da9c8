/*
 * Builds what a search needs to show installed apps below its results: the target handed to an
 * app, the apps that accept that kind of target, and the slot that renders one.
 */
import { latePart, sanitizeText, stripControlChars } from "@core";
import { listActiveApps } from "../registry/app-registry";
import type { CommandSurfaceTarget } from "../widgets/mcp-app-bridge";

const McpAppSurface = latePart(() => import("../widgets/mcp-app-surface").then((module) => module.McpAppSurface));

const MAX_QUERY = 200;

type SearchableApp = CommandSurfaceTarget["app"];

/** What installed apps show below what a search finds. */
export const appSearchParts = {
  // The query is stripped and trimmed before it goes to sanitizeText, so blanks at its edges do
  // not use up the limit of 200.
  commandSurfaceTarget: ({ id, name }: SearchableApp, query: string): CommandSurfaceTarget => ({
    target: "command",
    app: { id, name },
    query: sanitizeText(stripControlChars(query).trim(), MAX_QUERY),
  }),
  appsWithNativeSurface: (targetOf: (app: SearchableApp) => CommandSurfaceTarget) =>
    listActiveApps().filter((app) => app.surface?.targets.includes(targetOf(app).target)),
  NativeSurfaceSlot: ({ app, target }: { app: SearchableApp; target: CommandSurfaceTarget }) => {
    // The surface comes from the registry by id and not from the app passed in; an app that is no
    // longer active draws nothing.
    const surface = listActiveApps().find(({ id }) => id === app.id)?.surface;
    return (
      surface && (
        <McpAppSurface appId={app.id} expectedResourceUri={surface.resourceUri} variant="inline" surface={target} />
      )
    );
  },
};
