/*
 * Exercises the transport through its public functions against a fake engine and a fake host, with
 * checkCrewlineResponse also called directly on hand-made answers. The workspace context and its
 * warning are module state that every test shares, so each test starts from a reset. Tests queue
 * answers with engine.answer before they fetch, then read engine.requests or the context snapshot
 * to see what the transport did.
 */
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { CREWLINE_HEADERS, held, startFakeEngine } from "../../core/session/testing/fake-engine";
import { installFakeHost } from "../../core/session/testing/fake-host";

/**
 * The address is stubbed before the dynamic imports below. Static imports of those modules would
 * be hoisted and evaluated ahead of the stub.
 */
const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
const { localStore, setUserToken } = await import("@core");
const {
  checkCrewlineResponse,
  crewlineFetch,
  getCrewlineContextSnapshot,
  isCrewlineContextError,
  resetCrewlineContext,
  saveCrewlineSettings,
  subscribeCrewlineContext,
} = await import("..");

const OMITTED = "Crewline response omitted workspace context. Reconnect before trusting this projection.";
/**
 * A context that is accepted as it stands. The overrides are spread last, so a test spoils one
 * field and leaves the others valid.
 */
const inBody = (more = {}) => ({
  context: {
    workspaceId: "workspace-1",
    principalKind: "impersonated_user",
    source: "qor-bff",
    schemaVersion: "crewline.v1",
    asOf: "now",
    ...more,
  },
});
/**
 * A null body stays null instead of becoming the text "null": a Response with status 204 throws
 * when it is given any body.
 */
const check = (body: object | null, headers = {}, status = 200) =>
  checkCrewlineResponse(new Response(body && JSON.stringify(body), { status, headers }), "/tasks", "GET");

// With the proxy setting removed, requests go through the engine, since only "0" switches that
// off.
beforeEach(() => {
  installFakeHost({});
  localStore.set("qor.crewline.useProxy", null);
  localStore.set("qor.crewline.baseUrl", null);
  resetCrewlineContext();
});

// The second row sets the header's "b" against "workspace-1" in the body; the rows after it change
// a single field of the body.
it.each([
  ["no context", null, {}, OMITTED],
  ["a field in two forms", inBody(), { "X-Crewline-Workspace-Id": "b" }, /disagreed on workspaceId\. Reconnect/],
  ["another schema", inBody({ schemaVersion: "v2" }), {}, /^Unsupported Crewline schema \(v2\)\. Reconnect after/],
  ["no workspace", inBody({ workspaceId: null }), {}, /^Crewline could not resolve an authenticated workspace/],
  ["no impersonation", inBody({ principalKind: "service" }), {}, /returned principal service instead/],
  ["another source", inBody({ source: "cache" }), {}, /returned source cache instead of qor-bff\.$/],
])("refuses an answer with %s", async (_, body, headers, warning) => {
  await expect(check(body, headers, body ? 200 : 204)).rejects.toThrow(warning);
  expect(getCrewlineContextSnapshot()).toMatchObject({ context: null });
});

// The first accepted answer fixes workspace-1. After "b" is refused, even an answer that names
// workspace-1 again is refused, because the mismatch stays until the reset.
it("trusts nothing after an answer of another workspace, until a reset", async () => {
  const seen: unknown[] = [];
  const end = subscribeCrewlineContext(({ warning }) => seen.push(warning));
  await check(inBody());
  const changed = "Crewline workspace changed during this session (workspace-1 → b). Reconnect or sign in again.";
  await expect(check(inBody({ workspaceId: "b" }))).rejects.toThrow(changed);
  await expect(check(inBody())).rejects.toSatisfy(isCrewlineContextError);

  // An answer is queued, so the empty list of requests shows that the POST was refused before it
  // was sent.
  engine.answer([{ json: { data: {} } }]);
  await expect(crewlineFetch("/tasks", { method: "POST", body: "{}" })).rejects.toThrow(changed);
  expect(engine.requests).toEqual([]);
  resetCrewlineContext();
  await check(inBody({ workspaceId: "b" }));
  expect(getCrewlineContextSnapshot()).toMatchObject({ context: { workspaceId: "b" }, warning: null });
  // Null up to the mismatch, the same warning for as long as it stands, and null again from the
  // reset on.
  expect(seen).toEqual([null, null, changed, changed, null, null]);
  end();
});

it("lets an answer to what an earlier connection asked spoil nothing", async () => {
  await check(inBody());
  // The first answer waits for the release, while the second goes out at once.
  const late = held();
  engine.answer([{ headers: { "x-crewline-workspace-id": "b" }, after: late.until }, {}]);
  // The expectation is attached before anything is awaited, so the later rejection already has a
  // handler.
  const refused = expect(crewlineFetch("/tasks")).rejects.toThrow(/workspace changed/);
  // The engine must have the first request before the reset. Otherwise it would not belong to the
  // earlier connection, and the two fetches could swap their answers.
  await vi.waitFor(() => expect(engine.requests).toHaveLength(1));
  resetCrewlineContext();
  await crewlineFetch("/tasks");
  late.release();
  await refused;
  expect(getCrewlineContextSnapshot()).toMatchObject({ context: { workspaceId: "workspace-1" }, warning: null });
});

// The error body carries no context either, yet the 404 is reported as the service's own refusal
// and sets no warning.
it("says what the service refused, and leaves the context alone", async () => {
  const refused = check({ error: { code: "gone", message: "No such task" } }, {}, 404);
  await expect(refused).rejects.toMatchObject({ status: 404, serverCode: "gone", method: "GET", path: "/tasks" });
  await expect(refused).rejects.toThrow(/^Crewline API 404 — No such task$/);
  expect(getCrewlineContextSnapshot()).toEqual({ context: null, warning: null });
});

it.each(["1", "0"])("tells half an answer from an empty one (through the engine: %s)", async (useProxy) => {
  localStore.set("qor.crewline.useProxy", useProxy);
  // The spaces and both slashes at the end are trimmed, so the path below is /api/crewline/tasks
  // on either route.
  await saveCrewlineSettings({ baseUrl: ` ${engine.url}/api/crewline// `, token: "" });
  // The header promises 5000 bytes and only a few come, so the body never completes and the fetch
  // ends by a network error or after 300 ms.
  engine.answer([{ text: '{"data": [', headers: { "content-length": "5000" } }]);
  await expect(crewlineFetch("/tasks", { timeout: 300 })).rejects.toThrow(/network error|timed out/i);
  expect(getCrewlineContextSnapshot()).toEqual({ context: null, warning: null });
  engine.answer([{ json: { data: [] }, headers: CREWLINE_HEADERS }]);
  expect(await crewlineFetch("/tasks")).toEqual({ data: [] });
  expect(engine.requests[0]?.path).toBe("/api/crewline/tasks");
});

it("makes one comment for two tries without an answer, but watches again what was left since", async () => {
  const keys: unknown[] = [];
  engine.answer(({ headers }) => {
    keys.push(headers["x-client-request-id"]);
    return "drop";
  });
  // Failures are swallowed because only the sent ids matter. The splice empties the list, so the
  // second call does not see the ids of the first.
  const twice = async (path: string, body: string) => {
    for (const _ of [1, 2]) await crewlineFetch(path, { method: "POST", body }).catch(() => undefined);
    return keys.splice(0);
  };
  const [comment, sameComment] = await twice("/comments/task/1", '{"content":"Done"}');
  expect([typeof comment, sameComment]).toEqual(["string", comment]);
  expect(await twice("/tasks/1/watchers", "{}")).toEqual([undefined, undefined]);
});

it("begins anew with a renewed session", async () => {
  await expect(check(null, {}, 204)).rejects.toThrow(OMITTED);
  // Nothing calls resetCrewlineContext between the refusal and the fetch: the new token alone has
  // to clear the way.
  setUserToken("renewed");
  engine.answer([{ json: { data: [] } }]);
  await crewlineFetch("/tasks");
  setUserToken(null);
});

it("gives a token to the host alone, and none of another service", async () => {
  const appSecretSet = vi.fn(async () => ({ ok: true as const }));
  const appSecretClearApp = vi.fn(async () => ({ ok: true, cleared: 1 }));
  installFakeHost({ appSecretSet, appSecretClearApp });
  await saveCrewlineSettings({ baseUrl: "https://boards.example/api/", token: " secret " });
  expect(appSecretSet.mock.calls).toEqual([["qor.crewline", "https://boards.example/api", "secret"]]);
  // Same address and no token, so nothing is cleared and the count stays at 1. The other address
  // below clears the kept token and makes it 2.
  await saveCrewlineSettings({ baseUrl: "https://boards.example/api", token: "" });
  expect(appSecretClearApp).toHaveBeenCalledTimes(1);
  await saveCrewlineSettings({ baseUrl: "https://other.example", token: "" });
  expect(appSecretClearApp).toHaveBeenCalledTimes(2);
  expect(JSON.stringify(Object.entries(localStorage))).not.toContain("secret");
});
