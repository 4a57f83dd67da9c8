import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { TestKeychain } from "../secrets/secret-store/test-keychain";

/** The broker with its real database, against a server that mints a new token at each request. */
let broker: typeof import("./app-identity-broker");
let store: typeof import("../store/local-store");
let folder: string;
let minted: Record<string, unknown>[] = [];
let answer = (): Promise<object> | object => ({ token: `app-token-${minted.length}`, expiresIn: 600 });
const now = vi.spyOn(Date, "now");
const START = 1_800_000_000_000;

const engine = createServer(async (request, response) => {
  let body = "";
  for await (const chunk of request) body += chunk;
  minted.push({ url: request.url, bearer: request.headers.authorization, ...JSON.parse(body) });
  const given = await answer();
  response.writeHead("error" in given ? 403 : 200).end(JSON.stringify(given));
});

beforeAll(async () => {
  await new Promise<void>((resolve) => engine.listen(0, "127.0.0.1", resolve));
  const address = engine.address();
  vi.stubEnv("QOR_ENGINE_URL", `http://127.0.0.1:${typeof address === "object" && address?.port}`);
  folder = mkdtempSync(join(tmpdir(), "app-identity-"));
  broker = await import("./app-identity-broker");
  store = await import("../store/local-store");
  store.initDb({ folder, keychain: new TestKeychain() });
});
afterAll(() => {
  engine.closeAllConnections();
  engine.close();
  store.getDb().close();
  rmSync(folder, { recursive: true });
});
beforeEach(() => {
  now.mockReturnValue(START);
  broker.clearIdentity();
  minted = [];
  answer = () => ({ token: `app-token-${minted.length}`, expiresIn: 600 });
  signIn("ada");
});

function signIn(id: string): void {
  store.setAuth("jwt_token", `token of ${id}`);
  store.setAuth("user_data", JSON.stringify({ id }));
}

test("a token is bound to app, user and lifetime, and reused while it has more than a minute left", async () => {
  const mint = () => broker.mintAppToken("wiki", ["wiki.read"], 600);
  expect([await mint(), await mint()]).toEqual(["app-token-1", "app-token-1"]);
  expect(minted).toEqual([
    {
      url: "/api/auth/app-token",
      bearer: "Bearer token of ada",
      audience: "wiki",
      scopes: ["wiki.read"],
      ttlSeconds: 600,
    },
  ]);
  expect(await broker.mintAppToken("wiki", [], 3600)).toBe("app-token-2");
  expect(await broker.mintAppToken("board", [], 600)).toBe("app-token-3");
  expect(await broker.mintAppToken("wiki", [], 600, true)).toBe("app-token-4");

  now.mockReturnValue(START + 539_000);
  expect(await mint()).toBe("app-token-4");
  now.mockReturnValue(START + 540_000);
  expect(await mint()).toBe("app-token-5");
  signIn("ben");
  expect(await mint()).toBe("app-token-6");
});

test.each([
  [undefined, 600],
  [0, 600],
  [Number.NaN, 600],
  [-5, 60],
  [59.9, 60],
  [600.7, 600],
  [7200, 3600],
])("a lifetime of %s becomes %i s", async (asked, ttlSeconds) => {
  await broker.mintAppToken("wiki", undefined, asked);
  expect(minted).toMatchObject([{ ttlSeconds, scopes: [] }]);
});

test("a mint that outlasts its session gives nothing and leaves nothing", async () => {
  let release = (_answer: object) => {};
  answer = () =>
    new Promise<object>((resolve) => {
      release = resolve;
    });
  const late = broker.mintAppToken("wiki");
  await expect.poll(() => minted).toHaveLength(1);
  broker.clearIdentity();
  release({ token: "late" });
  expect(await late).toBeNull();
  answer = () => ({ token: "of the new session" });
  expect(await broker.mintAppToken("wiki")).toBe("of the new session");
});

test("without a user, an app or a proper answer there is no token", async () => {
  expect(await broker.mintAppToken("")).toBeNull();
  for (const record of ["{}", "not json", '{"id":""}']) {
    store.setAuth("user_data", record);
    expect([broker.currentUser(), await broker.mintAppToken("wiki")]).toEqual([null, null]);
  }
  signIn("ada");
  store.clearAuth("jwt_token");
  expect(await broker.mintAppToken("wiki")).toBeNull();
  expect(minted).toEqual([]);

  signIn("ada");
  for (const refusal of [{ error: "no" }, {}, { token: "" }]) {
    answer = () => refusal;
    expect(await broker.mintAppToken("wiki")).toBeNull();
  }
});
