/*
 * Runs the take-over of old app tokens against a made-up registry whose apps each meet a different
 * outcome. The tests then vary one condition, the earlier migration or the role, and compare the
 * tallies.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { type AppTokenDeps, type InstalledApp, materializeLegacyAppTokens } from "./legacy-app-tokens";

const app = (id: string, kind = "remote", perInstall = true): InstalledApp => ({
  id,
  connection: { kind },
  mcpServers: [{ perInstall }],
});

/** Servers are named after what is wrong with their app. */
function registry(overrides: Partial<AppTokenDeps> = {}) {
  // Changes during a run: the backfill adds to it, so the second look at the registration finds
  // "unregistered" current. Each registry gets its own set.
  const current = new Set(["good", "refused"]);
  const deps = {
    admin: () => true,
    installed: () => [
      app("good"),
      app("tunnel", "local-tunnel"),
      app("shared", "remote", false),
      app("no-token"),
      app("unregistered"),
      app("moved"),
      app("refused"),
    ],
    materialize: vi.fn(async ({ id }: InstalledApp) => {
      if (id === "refused") throw new Error("no");
      return { ok: true };
    }),
    hasToken: async (appId: string) => appId !== "no-token",
    legacyMigrated: () => false,
    markLegacyMigrated: vi.fn(),
    listPerInstallMcpIds: () => ["server"],
    isMcpRegistrationCurrent: (appId: string) => current.has(appId),
    // Set.add returns the set, which is truthy, so this both registers "unregistered" and names
    // its server. "moved" gets an empty list and stays drifted.
    backfillMcpRegistered: (appId: string) => (appId === "unregistered" && current.add(appId) ? ["server"] : []),
    ...overrides,
  } satisfies AppTokenDeps;
  return deps;
}

describe("materializeLegacyAppTokens", () => {
  // Without this member on the host the function returns empty tallies before it looks at any app.
  beforeEach(() => void installFakeHost({ appMaterialize: async () => ({ ok: true }) }));

  it("tells apart what could be taken over", async () => {
    const deps = registry();
    expect(await materializeLegacyAppTokens(deps)).toEqual({
      materialized: ["good", "unregistered"],
      backfilled: ["unregistered"],
      drifted: ["moved"],
      failed: ["refused"],
    });
    expect(deps.markLegacyMigrated).toHaveBeenCalledOnce();
  });

  it("registers no address anew once that was done", async () => {
    const tallies = await materializeLegacyAppTokens(registry({ legacyMigrated: () => true }));
    expect(tallies.drifted).toEqual(["unregistered", "moved"]);
  });

  it("leaves everything to an administrator", async () => {
    const deps = registry({ admin: () => false });
    expect((await materializeLegacyAppTokens(deps)).materialized).toEqual([]);
    expect(deps.markLegacyMigrated).not.toHaveBeenCalled();
  });
});
