/*
 * Goes through the installed apps one after the other and hands those with a stored token to the
 * engine, noting what became of each. All access to the registry comes in through the deps, so the
 * loop itself keeps nothing but the tallies.
 */
import { bridge, canActAsAdmin } from "@core";

export interface InstalledApp {
  id: string;
  connection: { kind: string };
  mcpServers: readonly { perInstall?: boolean }[];
}

/** What the app registry gives for this step. */
export interface AppTokenDeps {
  admin?: () => boolean;
  installed: () => readonly InstalledApp[];
  materialize: (app: InstalledApp) => Promise<{ ok: boolean }>;
  hasToken: (appId: string, serverId: string) => Promise<boolean>;
  legacyMigrated: () => boolean;
  markLegacyMigrated: () => void;
  /** The app's servers that have a stored address. */
  listPerInstallMcpIds: (appId: string) => string[];
  isMcpRegistrationCurrent: (appId: string) => boolean;
  backfillMcpRegistered: (appId: string) => string[];
}

/** App ids by what became of them. */
export interface AppTokenTallies {
  materialized: string[];
  backfilled: string[];
  drifted: string[];
  failed: string[];
}

async function hasStoredToken(appId: string, deps: AppTokenDeps): Promise<boolean> {
  for (const serverId of deps.listPerInstallMcpIds(appId)) {
    if (await deps.hasToken(appId, serverId)) return true;
  }
  return false;
}

/** Registers with the engine what earlier versions had installed on this machine only. */
export async function materializeLegacyAppTokens(deps: AppTokenDeps): Promise<AppTokenTallies> {
  const tallies: AppTokenTallies = { materialized: [], backfilled: [], drifted: [], failed: [] };
  // Returning here leaves the migration unmarked, so a later run by an administrator can still
  // backfill.
  if (!bridge()?.appMaterialize || !(deps.admin ?? canActAsAdmin)()) return tallies;
  const migrated = deps.legacyMigrated();
  for (const app of deps.installed()) {
    if (app.connection.kind === "local-tunnel" || !app.mcpServers.some((server) => server.perInstall)) continue;
    if (!(await hasStoredToken(app.id, deps))) continue;
    // Only before the first completed run may an app without a current registration get one. The
    // check below asks again, so a backfilled app goes on to be materialized and stands in two
    // tallies.
    if (!migrated && !deps.isMcpRegistrationCurrent(app.id) && deps.backfillMcpRegistered(app.id).length > 0) {
      tallies.backfilled.push(app.id);
    }
    if (!deps.isMcpRegistrationCurrent(app.id)) {
      tallies.drifted.push(app.id);
      continue;
    }
    // A rejection counts as a failure of this app alone, and the loop goes on.
    const answer = await deps.materialize(app).catch(() => ({ ok: false }));
    (answer.ok ? tallies.materialized : tallies.failed).push(app.id);
  }
  if (!migrated) deps.markLegacyMigrated();
  return tallies;
}
