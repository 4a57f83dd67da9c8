import { expect, it, vi } from "vitest";
import { PROD_ENGINE_URL, resolveEngineUrl, toWsUrl } from "./engine-url";

it.each([
  [undefined, PROD_ENGINE_URL],
  ["", PROD_ENGINE_URL],
  ["  ", PROD_ENGINE_URL],
  ["https://engine.test/", "https://engine.test"],
  [" https://engine.test:443/api?x#y ", "https://engine.test"],
  ["http://LOCALHOST:8787", "http://localhost:8787"],
  ["http://127.0.0.1:8787/api", "http://127.0.0.1:8787"],
  ["http://engine.test", PROD_ENGINE_URL],
  ["http://localhost.engine.test", PROD_ENGINE_URL],
  ["http://[::1]:8787", PROD_ENGINE_URL],
  ["https://user:pass@engine.test", PROD_ENGINE_URL],
  ["ws://localhost:8787", PROD_ENGINE_URL],
  ["ftp://engine.test", PROD_ENGINE_URL],
  ["no address", PROD_ENGINE_URL],
])("%j leads an unpackaged build to %s, a packaged one nowhere else", (override, origin) => {
  expect(resolveEngineUrl({ QOR_ENGINE_URL: override }, false)).toBe(origin);
  expect(resolveEngineUrl({ QOR_ENGINE_URL: override }, true)).toBe(PROD_ENGINE_URL);
});

it("sockets go to the same place", () => {
  expect(toWsUrl("https://engine.test")).toBe("wss://engine.test");
  expect(toWsUrl("http://localhost:8787")).toBe("ws://localhost:8787");
});

it("the system's browser is sent to where it needs no certificate of a local engine's own", async () => {
  vi.stubEnv("QOR_ENGINE_URL", "https://127.0.0.1:7411");
  vi.stubEnv("QOR_ENGINE_PLAIN_URL", "http://127.0.0.1:7410");
  vi.resetModules();
  const { addressForBrowser } = await import("./engine-url");
  expect(addressForBrowser("https://127.0.0.1:7411/sign-in?state=a")).toBe("http://127.0.0.1:7410/sign-in?state=a");
  for (const other of ["https://127.0.0.1:74110/", "https://elsewhere.test/#https://127.0.0.1:7411", "mailto:a@b.test"])
    expect(addressForBrowser(other)).toBe(other);
  vi.stubEnv("QOR_ENGINE_PLAIN_URL", "http://elsewhere.test");
  expect(addressForBrowser("https://127.0.0.1:7411/")).toBe("https://127.0.0.1:7411/");
  vi.unstubAllEnvs();
});
