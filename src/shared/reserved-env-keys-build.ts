import { loadEnv, type Plugin } from "vite";
import { findReservedPageEnvKeys } from "./reserved-env-keys.ts";

/** Fails a page build whose environment, files included, would put a credential into the pages' code. */
export function refuseReservedPageEnv(): Plugin {
  return {
    name: "refuse-reserved-page-env",
    configResolved({ mode, envDir }) {
      const keys = findReservedPageEnvKeys(envDir ? loadEnv(mode, envDir, "") : process.env);
      if (keys.length > 0) throw new Error(`Reserved credential env key visible to the pages: ${keys.join(", ")}`);
    },
  };
}
