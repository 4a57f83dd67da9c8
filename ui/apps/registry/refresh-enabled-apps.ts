import { getUserToken, listOf, onUserAuthCleared, recordOf, requestJson, sharedQuery } from "@core";
import { type AppManifest, parseAppManifest } from "./app-manifest";
import { AppRegistry } from "./app-registry";
import { BUILT_IN_APPS } from "./built-in-apps";

const TIMEOUT_MS = 15_000;

export interface KnownApp {
  app: AppManifest;
  /** "update required": the catalogue has another manifest than the one that was agreed to. */
  status: "enabled" | "update required" | "disabled" | "revoked" | "uninstalled";
}

const loadCatalog = () =>
  requestJson("/api/user/apps/catalog", {
    timeout: TIMEOUT_MS,
    parse: (answer) => listOf(recordOf(answer)["apps"]).flatMap((app) => parseAppManifest(app) ?? []),
  });

const loadInstalls = () =>
  requestJson("/api/user/apps/enabled", {
    timeout: TIMEOUT_MS,
    parse(answer) {
      const { installs } = recordOf(answer);
      if (!Array.isArray(installs)) throw new Error("no installs");
      return installs.map(recordOf);
    },
  });

/** An app whose manifest is not the one that was agreed to: it is there, and brings nothing. */
const withoutContents = (manifest: AppManifest): AppManifest => ({
  ...manifest,
  agents: [],
  mcpServers: [],
  rail: [],
  commands: [],
  surface: null,
  blockTypes: [],
});

function manifestOf(install: Record<string, unknown>, catalog: readonly AppManifest[]): AppManifest[] {
  const { appId, status, manifestHash } = install;
  if (status !== "enabled") return [];
  const builtIn = BUILT_IN_APPS.find(({ id }) => id === appId);
  if (builtIn) return [builtIn];
  const found = catalog.find(({ id }) => id === appId);
  if (!found) return [];
  return [found.manifestHash === manifestHash ? found : withoutContents(found)];
}

function statusOf(app: AppManifest, install: Record<string, unknown> | undefined): KnownApp["status"] {
  const status = install?.["status"];
  if (status === "enabled" && app.source === "catalog" && install?.["manifestHash"] !== app.manifestHash) {
    return "update required";
  }
  return status === "enabled" || status === "disabled" || status === "revoked" ? status : "uninstalled";
}

/** Every app that there is, and how it stands in this workspace. */
export const KNOWN_APPS = sharedQuery("known apps", async (_: "all"): Promise<KnownApp[]> => {
  const [catalog, installs] = await Promise.all([loadCatalog(), loadInstalls()]);
  return [...BUILT_IN_APPS, ...catalog].map((app) => ({
    app,
    status: statusOf(
      app,
      installs.find(({ appId }) => appId === app.id),
    ),
  }));
});

let latest = 0;

/**
 * Fills the registry with the apps that the workspace has enabled. A newer call makes an older one stop; false, then.
 */
export async function loadEnabledApps(): Promise<boolean> {
  const call = ++latest;
  const [catalog, installs] = await Promise.all([loadCatalog(), loadInstalls()]);
  if (call !== latest) return false;
  AppRegistry.fill(installs.flatMap((install) => manifestOf(install, catalog)));
  return true;
}

/** True when the registry was filled from the engine's answer. Without one the apps are there that come with this program. */
export async function refreshEnabledApps(): Promise<boolean> {
  if (!getUserToken()) return false;
  try {
    return await loadEnabledApps();
  } catch {
    // What the engine said before holds until it says something else.
    if (getUserToken() && AppRegistry.list().length === 0) AppRegistry.fill(BUILT_IN_APPS);
    return false;
  }
}

onUserAuthCleared(() => {
  latest++;
  AppRegistry.forget();
});
