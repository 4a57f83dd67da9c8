/*
 * Runs the plugin through Vite's own resolving of a configuration, without building anything. Each
 * test gets a fresh folder as root, whose env files are written before the build starts.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { resolveConfig } from "vite";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { refuseReservedPageEnv } from "./reserved-env-keys-build";

let root = "";
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "tamberlyn-pages-"));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true, force: true });
});

/**
 * `configFile: false` keeps a configuration file from adding to what the test sets.
 */
const startBuild = () =>
  resolveConfig({ root, configFile: false, plugins: [refuseReservedPageEnv()] }, "build", "production");

it("a credential in the file of the build's mode or in the process environment stops the build", async () => {
  // Neither file may stop the build: `ADMIN_TOKEN` lacks the prefix that shows it to pages, and
  // the development file isn't read in production mode.
  writeFileSync(join(root, ".env"), "VITE_DEV_PORT=5173\nADMIN_TOKEN=x\n");
  writeFileSync(join(root, ".env.development"), "VITE_JWT_SECRET=x\n");
  await expect(startBuild()).resolves.toBeDefined();

  writeFileSync(join(root, ".env.production"), "VITE_ADMIN_TOKEN=x\n");
  vi.stubEnv("vite_tunnel_token", "x");
  await expect(startBuild()).rejects.toThrow(/Reserved credential env key.*VITE_ADMIN_TOKEN, vite_tunnel_token/);
});
