/*
 * Runs the token migration over three servers of one app, each with another outcome: saved now,
 * already held by the host, and refused.
 */
import { expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import { appStorage } from "./app-storage";
import { migrateLegacyAppTokens } from "./mcp-registration";

it("hands open tokens to the host, and lets go of none that the host could not keep", async () => {
  const appSecretSet = vi.fn(async (_appId: string, serverId: string) => ({ ok: serverId !== "refused" }) as const);
  // `known` loses its open copy without a second save, yet it counts as moved; with `fresh` that
  // makes 2.
  installFakeHost({ appSecretSet, appSecretHas: async (_appId, serverId) => serverId === "known" });
  const kept = appStorage("acme.crm");
  for (const server of ["fresh", "known", "refused"]) kept.set(`mcp.${server}.token`, `secret of ${server}`);
  kept.set("mcp.fresh.url", "https://crm.example/mcp");
  expect(await migrateLegacyAppTokens()).toEqual({ migrated: 2 });
  expect(appSecretSet.mock.calls.map(([, server]) => server)).toEqual(["fresh", "refused"]);
  expect(["fresh", "known", "refused"].map((server) => kept.get(`mcp.${server}.token`))).toEqual([
    null,
    null,
    "secret of refused",
  ]);
  // Its key starts like those of the tokens but ends in `.url`, so the migration passes it over.
  expect(kept.get("mcp.fresh.url")).toBe("https://crm.example/mcp");
});
