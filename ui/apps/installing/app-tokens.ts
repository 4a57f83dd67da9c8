import { listActiveApps } from "../registry/app-registry";
import { materializeApp } from "./install-app";
import {
  backfillMcpRegistered,
  hasAppSecret,
  isMcpMigrationDone,
  isMcpRegistrationCurrent,
  listPerInstallMcpIds,
  markMcpMigrationDone,
} from "./mcp-registration";

/** For the step at the start that registers what earlier versions had installed on this computer only. */
export const appTokens = {
  installed: listActiveApps,
  materialize: materializeApp,
  hasToken: hasAppSecret,
  legacyMigrated: isMcpMigrationDone,
  markLegacyMigrated: markMcpMigrationDone,
  listPerInstallMcpIds,
  isMcpRegistrationCurrent,
  backfillMcpRegistered,
};
