import { describe, expect, it } from "vitest";
import { spawnSyncSanitized } from "./egress";
import { buildSpawnEnv } from "./egress-spawn-env";

const inherited = {
  PATH: process.env.PATH,
  TUNNEL_TOKEN: "inherited",
  tunnel_token: "forged",
  "TUNNEL_TOKEN=forged": "x",
  QOR_ADMIN_TOKEN: "admin",
  QOR_AGENT_IDENTITY_CREDENTIAL: "inherited",
  qor_agent_identity_credential: "forged",
};

describe("the environment of a child", () => {
  it("holds a granted credential once and no inherited one, as the child itself sees it", () => {
    const run = spawnSyncSanitized(process.execPath, ["-p", "JSON.stringify(process.env)"], {
      env: inherited,
      extraEnv: { TUNNEL_TOKEN: "granted" },
      allowExtraEnvKeys: "hestomar-tunnel",
      encoding: "utf8",
    });
    const seen = Object.entries(JSON.parse(String(run.stdout))).filter(([key]) => /token|credential/i.test(key));
    expect(seen).toEqual([["TUNNEL_TOKEN", "granted"]]);
  });

  it("is the host's own, cleaned, when none is given, and empty when an empty one is", () => {
    expect(buildSpawnEnv().PATH).toBe(process.env.PATH);
    expect(buildSpawnEnv({})).toEqual({});
    expect(buildSpawnEnv({ A: "1" }, {}, "no such capability")).toEqual({ A: "1" });
  });

  it("takes a launch setting as it comes, replacing the inherited one", () => {
    const extra = { QOR_AGENT_IDENTITY_CREDENTIAL: "minted", QOR_ENGINE_URL: "" };
    expect(buildSpawnEnv({ QOR_ENGINE_URL: "old", QOR_AGENT_ID: "a" }, extra, "agent-launch")).toEqual({
      ...extra,
      QOR_AGENT_ID: "a",
    });
  });

  it.each<[Record<string, string | undefined>, unknown, string]>([
    [{ TUNNEL_TOKEN: "x" }, undefined, "unknown or missing capability undefined — refused"],
    [{ TUNNEL_TOKEN: "x" }, ["TUNNEL_TOKEN"], 'unknown or missing capability ["TUNNEL_TOKEN"] — refused'],
    [{ TUNNEL_TOKEN: "x" }, "code-session", 'unknown or missing capability "code-session" — refused'],
    [{ TUNNEL_TOKEN: "x" }, "toString", 'unknown or missing capability "toString" — refused'],
    [{ "TUNNEL_TOKEN=forged": "x" }, "hestomar-tunnel", 'forged/invalid key "TUNNEL_TOKEN=forged" refused'],
    [
      { TUNNEL_TOKEN: "x", QOR_ADMIN_TOKEN: "y" },
      "hestomar-tunnel",
      'key "QOR_ADMIN_TOKEN" is not granted to capability "hestomar-tunnel" — refused',
    ],
    [{ tunnel_token: "x" }, "hestomar-tunnel", 'key "tunnel_token" is not granted'],
    [{ ...process.env, TUNNEL_TOKEN: "x" }, "hestomar-tunnel", "is not granted"],
    [{ TUNNEL_TOKEN: "" }, "hestomar-tunnel", 'reserved credential "TUNNEL_TOKEN" is empty — refused'],
    [{ QOR_AGENT_IDENTITY_CREDENTIAL: "  " }, "agent-launch", "is empty — refused"],
    [{ QOR_AGENT_IDENTITY_CREDENTIAL: undefined }, "agent-launch", "is empty — refused"],
  ])("refuses %j under %j", (extra, capability, message) => {
    expect(() => buildSpawnEnv(inherited, extra, capability)).toThrow(message);
  });
});
