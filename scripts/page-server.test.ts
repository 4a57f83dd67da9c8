/*
 * Resolves the project's own Vite configuration as for the development server and asks Vite's
 * check which paths it would give out, without starting a server.
 */
import { fileURLToPath } from "node:url";
import { isFileServingAllowed, resolveConfig } from "vite";
import { expect, test } from "vitest";

const at = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url));

test("the page server of development gives out the pages and no file of whoever runs it", async () => {
  const config = await resolveConfig({ configFile: at("vite.config.ts"), logLevel: "silent" }, "serve");
  const isGiven = (path: string) => isFileServingAllowed(config, `/@fs${at(path)}`);
  // The filter keeps what is given out: all three must remain here, and none below.
  expect(["ui/core/index.ts", "src/shared/bridge.ts", "node_modules/react/index.js"].filter(isGiven)).toHaveLength(3);
  expect([".tamberlyn/keyring", ".tamberlyn/engine/secrets.json", ".env", "package.json"].filter(isGiven)).toEqual([]);
});
