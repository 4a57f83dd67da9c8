import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { TestDesktop } from "../../shell/test-desktop";
import { TestKeychain } from "../secrets/secret-store/test-keychain";
import { validateRequest } from "./hestomar-rest";
import { scrubSecrets } from "./scrub-secrets";

const LONG_ID = "a".repeat(129);
const BAD_QUERY = "Query string not allowed (or invalid) for this endpoint.";
const NOT_LISTED = "This endpoint is not in the dashboard allowlist.";

it.each([
  ["GET", "/api/v1/profiles?status=ready&page=2"],
  ["PATCH", "/api/v1/profiles/a_B-1"],
  ["POST", "/api/v1/./browsers/stop-all"],
])("%s %s is passed on", (method, path) => {
  expect(validateRequest({ method, path })).toMatchObject({ ok: true, method });
});

it.each([
  ["GET", "/api/v1/profiles?status=archived", BAD_QUERY],
  ["GET", "/api/v1/profiles?page=1234567", BAD_QUERY],
  ["GET", "/api/v1/profiles?page=1&page=x", BAD_QUERY],
  ["GET", "/api/v1/browsers?page=1", BAD_QUERY],
  ["GET", "/api/v1/browsers/", NOT_LISTED],
  ["GET", `/api/v1/profiles/${LONG_ID}`, NOT_LISTED],
  ["GET", "/api/v1/profiles/a.b", NOT_LISTED],
  ["GET", "/api/v1/browsers/stop-all", NOT_LISTED],
  ["POST", "/api/v1/analytics/overview", NOT_LISTED],
  ["PUT", "/health", "Unsupported method."],
  ["GET", "/api/v1/%2E%2e/x", "Suspicious path segment."],
  ["GET", "/api/v1/profiles/a%2Fb", "Suspicious path segment."],
  ["GET", "/\t/evil.example", "Control characters are not allowed."],
  ["GET", "//evil.example", "Protocol-relative paths are not allowed."],
  ["GET", "http://evil.example/", "Path must be server-relative."],
  ["GET", "/health#x", "Fragments are not allowed."],
])("%s %s is refused", (method, path, error) => {
  expect(validateRequest({ method, path })).toMatchObject({ ok: false, error });
});

it("takes secrets out of whatever the tool answers", () => {
  const answer = {
    proxy_password: 1,
    "Refresh-Token": 2,
    user_name: 3,
    list: [{ at: "failed: http://me:pw@1.2.3.4:80" }],
  };
  expect(scrubSecrets(answer)).toEqual({ list: [{ at: "failed: http://1.2.3.4:80" }] });
  let deep: unknown = "secret";
  for (let level = 0; level < 20; level++) deep = [deep];
  expect(JSON.stringify(scrubSecrets(deep))).toContain("null");
});

let rest: typeof import("./hestomar-rest");
let store: typeof import("../store/local-store");
const desk = new TestDesktop();
const fetch = vi.spyOn(globalThis, "fetch");
beforeAll(async () => {
  rest = await import("./hestomar-rest");
  store = await import("../store/local-store");
  store.initDb({ folder: desk.folder, keychain: new TestKeychain() });
});
afterAll(() => {
  store.getDb().close();
  desk.close();
  fetch.mockRestore();
});

it("asks with the stored key, and passes on only what a page may see", async () => {
  const ask = (request: object, response = new Response("")) => {
    fetch.mockResolvedValue(response);
    return rest.hestomarRest(request);
  };
  expect(await ask({ path: "/health" })).toMatchObject({ code: "not-connected" });
  store.setAuth("hestomar:adminKey", "the key");
  const proxies = { data: [{ id: 1, host: "h", login: "me", password: "pw" }], meta: { total: 1 } };
  expect(await ask({ path: "/api/v1/proxies" }, Response.json(proxies))).toEqual({
    ok: true,
    status: 200,
    data: [{ id: 1, host: "h" }],
    meta: { total: 1 },
  });
  expect(fetch.mock.lastCall).toMatchObject([
    "http://127.0.0.1:3456/api/v1/proxies",
    { headers: { "X-API-Key": "the key" }, redirect: "manual" },
  ]);
  const launch = { method: "POST", path: "/api/v1/profiles/a/launch" };
  expect(await ask({ ...launch, body: {} })).toMatchObject({ error: "This endpoint does not accept a request body." });
  expect(await ask({ method: "POST", path: "/api/v1/profiles", body: [] })).toMatchObject({ code: "bad-request" });
  expect(await ask(launch)).toEqual({ ok: true, status: 200, data: null });
  expect(await ask(launch, new Response("", { status: 403 }))).toMatchObject({ code: "unauthorized", status: 403 });
  const failed = Response.json({ error: { message: "no way through http://me:pw@1.2.3.4" } }, { status: 500 });
  expect(await ask(launch, failed)).toMatchObject({ code: "http-error", error: "no way through http://1.2.3.4" });
});
