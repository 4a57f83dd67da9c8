import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { standInEnvironment } from "../../../scripts/claude-stand-in/environment.mjs";
import { probeHostReadiness } from "./host-readiness";

const home = mkdtempSync(join(tmpdir(), "readiness-"));
afterAll(() => rmSync(home, { recursive: true }));
mkdirSync(join(home, "elsewhere"));
const { QOR_CLAUDE_BIN } = standInEnvironment(join(home, "signed-in"));
const { PATH } = process.env;
const broken = join(home, "broken");
// An exit code other than 0 gives no version, which the probe reports as not installed.
writeFileSync(broken, "#!/bin/sh\nexit 3\n", { mode: 0o755 });

it.each([
  ["ready", "linux", { CLAUDE_CONFIG_DIR: join(home, "signed-in") }],
  ["ready", "linux", { ANTHROPIC_API_KEY: "x" }],
  ["ready", "darwin", {}],
  ["needs-login", "linux", {}],
  ["needs-login", "linux", { CLAUDE_CONFIG_DIR: join(home, "elsewhere") }],
  ["not-installed", "linux", { QOR_CLAUDE_BIN: broken }],
  ["not-installed", "linux", { QOR_CLAUDE_BIN: "/no/such/program" }],
])("is %s on %s with %j", async (state, platform, more) => {
  const env = { PATH, QOR_CLAUDE_BIN, ...more };
  expect(await probeHostReadiness({ env, home, platform })).toMatchObject({ state });
});

it("hands the tool nothing of the host's own", async () => {
  const tool = join(home, "tells-its-environment");
  // What the tool prints becomes the version, so printing its environment makes that visible to
  // the test.
  writeFileSync(tool, "#!/bin/sh\nenv\n", { mode: 0o755 });
  const env = { PATH, QOR_CLAUDE_BIN: tool, QOR_ENGINE_URL: "u", GITHUB_TOKEN: "t", HOME: home };
  const { version } = await probeHostReadiness({ env, home });
  expect(version).toContain(`HOME=${home}`);
  expect(version).not.toMatch(/QOR_|GITHUB/);
});
