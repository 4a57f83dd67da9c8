/*
 * Answers users' requests for the app catalogue, the installs and the screen of one app, all read
 * from the store's records. The hash sent with a manifest is the one that must come back when the
 * app is prepared for installing, so both sides have to compute it with `hashOf`.
 */
import type { Api } from "../core/api";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import { appsIn, hashOf, sha256 } from "./apps";

/** Apps get no outside origin whatever. */
const closedPolicy = { connectDomains: [], resourceDomains: [], frameDomains: [], baseUriDomains: [] };

/** What the workspace's apps are, and the screens that they publish. */
export function registerApps(api: Api, { store }: Engine): void {
  const { catalog, installs, screens } = appsIn(store);

  api.user("GET /api/user/apps/catalog", () => ({
    apps: catalog.list().map((manifest) => ({ ...manifest, manifestHash: hashOf(manifest) })),
  }));

  api.user("GET /api/user/apps/enabled", () => ({
    installs: installs.list().map(({ id, ...install }) => ({
      appId: id,
      rolloutChannel: "stable",
      toolCounts: null,
      ...install,
    })),
  }));

  api.user("GET /api/user/apps/:app/ui-resource", ({ params }) => {
    const screen = screens.get(params.app);
    // An app that is disabled or revoked gets the same 404 as one without a screen.
    if (!screen || installs.get(params.app)?.status !== "enabled") throw notFound("screen");
    const { id: appId, ...rest } = screen;
    const mimeType = "text/html;profile=mcp-app";
    return { resource: { appId, ...rest, mimeType, sha256: sha256(screen.html), csp: closedPolicy } };
  });
}
