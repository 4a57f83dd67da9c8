import { execFileSync } from "node:child_process";
import { fileURLToPath } from "node:url";

/** The journeys drive the built program; without this, one run by itself could pass on yesterday's sources. */
export default function buildFirst(): void {
  // The test runner's mode would build the pages for development.
  const { NODE_ENV: _, ...env } = process.env;
  execFileSync(process.execPath, [fileURLToPath(new URL("../scripts/build.mjs", import.meta.url))], {
    env,
    stdio: "inherit",
  });
}
