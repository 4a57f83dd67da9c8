import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { ownTeamAddress } from "../../shared/team-address";
import { TestDesktop } from "../../shell/test-desktop";
import { TestKeychain } from "../secrets/secret-store/test-keychain";
import { applyIdentityPolicy } from "./mailbox-access";
import { validateRequest } from "./mailbox-rest";

it.each([
  ["Ada.Lind+news@Else.Where", "ada.lind@tamberlyn.example"],
  ["ada", null],
  ["@x.y", null],
  ["a..b@x.y", null],
  [undefined, null],
])("%s owns the mailbox %s", (email, address) => {
  expect(ownTeamAddress({ email })).toBe(address);
});

const me = { isAdmin: false, ownAddress: "ada@tamberlyn.example" };
it.each<[string, object, object]>([
  ["reads their own mailbox", { path: "/inbox", query: { limit: 5 } }, { query: { limit: 5, address: me.ownAddress } }],
  [
    "may name it",
    { path: "/message", query: { address: " ADA@tamberlyn.example" } },
    { query: { address: me.ownAddress } },
  ],
  ["reads no other", { path: "/inbox", query: { address: "bo@tamberlyn.example" } }, { code: "admin-only" }],
  ["reads no codes", { path: "/code" }, { code: "admin-only" }],
  ["makes no mailboxes", { method: "post", path: "/mailboxes" }, { code: "admin-only" }],
  [
    "sends as themselves",
    { method: "POST", path: "/internal-send", body: { to: "bo@x.y" } },
    { body: { to: "bo@x.y", from: me.ownAddress } },
  ],
  [
    "sends as nobody else",
    { method: "POST", path: "/internal-send", body: { from: "bo@x.y" } },
    { code: "admin-only" },
  ],
  [
    "marks nothing by the query",
    { method: "POST", path: "/read", query: { address: "bo@x.y" } },
    { code: "admin-only" },
  ],
])("an ordinary person %s", (_what, request, expected) => {
  const result = applyIdentityPolicy(request, me);
  expect(result.ok ? result.request : result).toMatchObject(expected);
});

it("an administrator's request passes as it is, and nobody without a mailbox reads one", () => {
  const request = { path: "/inbox", query: { address: "bo@x.y" } };
  const passed = applyIdentityPolicy(request, { isAdmin: true, ownAddress: null });
  expect(passed.ok && passed.request).toBe(request);
  expect(applyIdentityPolicy(request, { isAdmin: false, ownAddress: null })).toMatchObject({ code: "no-identity" });
  expect(applyIdentityPolicy({ path: "/health" }, { isAdmin: false, ownAddress: null })).toMatchObject({ ok: true });
});

it.each<[unknown, string]>([
  [{ method: "DELETE", path: "/inbox" }, "Only GET and POST are allowed."],
  [{ path: "//evil.example" }, "Suspicious path."],
  [{ path: "/in%2fbox" }, "Suspicious path."],
  [{ path: "/inbox\n" }, "Suspicious path."],
  [{ path: "/read" }, "Endpoint not in the mailbox allowlist."],
  [{ path: "/inbox", query: { unread: "2" } }, "Invalid value for unread."],
  [{ path: "/inbox", query: { evil: "1" } }, "Unknown query param: evil."],
  [{ method: "POST", path: "/mailboxes", body: { localPart: "a", x: 1 } }, "Provisioning requires only localPart."],
  [{ method: "POST", path: "/mailboxes", body: { localPart: "a..b" } }, "Invalid mailbox local-part."],
])("%j is refused: %s", (request, error) => {
  expect(validateRequest(request)).toMatchObject({ ok: false, error });
});

it("builds the query and the new mailbox from what it knows", () => {
  expect(validateRequest({ path: "/inbox", query: { limit: 5, evil: "", address: "a+b@x.yz" } })).toMatchObject({
    search: "?limit=5&address=a%2Bb%40x.yz",
  });
  const made = validateRequest({ method: "post", path: "/mailboxes", body: { localPart: " New.One " } });
  expect(made).toMatchObject({ body: { localPart: "new.one" } });
});

let rest: typeof import("./mailbox-rest");
let store: typeof import("../store/local-store");
const desk = new TestDesktop();
const fetch = vi.spyOn(globalThis, "fetch");
beforeAll(async () => {
  rest = await import("./mailbox-rest");
  store = await import("../store/local-store");
  store.initDb({ folder: desk.folder, keychain: new TestKeychain() });
  store.setAuth("user_data", JSON.stringify({ id: "1", email: "ada@x.y", role: "user" }));
});
afterAll(() => {
  store.getDb().close();
  desk.close();
  fetch.mockRestore();
});
beforeEach(() => void fetch.mockReset());

it("asks the service with the device's token, and tells what went wrong", async () => {
  fetch.mockResolvedValue(Response.json({ up: true }));
  expect(await rest.mailboxRest({ path: "/inbox" })).toMatchObject({ code: "not-connected" });
  expect(await rest.mailboxRest({ path: "/health" })).toEqual({ ok: true, status: 200, data: { up: true } });
  expect(fetch.mock.calls[0]?.[1]).toMatchObject({ headers: { Accept: "application/json" }, redirect: "manual" });

  store.setAuth("mailbox:token", "device");
  const ask = (response: Response | Error) => {
    if (response instanceof Error) fetch.mockRejectedValue(response);
    else fetch.mockResolvedValue(response);
    return rest.mailboxRest({ path: "/inbox" });
  };
  expect(await ask(new Response("", { status: 302 }))).toMatchObject({ code: "bad-upstream" });
  expect(fetch.mock.lastCall?.[1]).toMatchObject({ headers: { Authorization: "Bearer device" } });
  expect(await ask(new Response("", { status: 401 }))).toMatchObject({ code: "unauthorized" });
  expect(await ask(Response.json({ error: "not yours" }, { status: 403 }))).toEqual({
    ok: false,
    code: "http-error",
    status: 403,
    error: "not yours",
  });
  expect(await ask(new Response("x".repeat(1_048_577)))).toMatchObject({ error: "Response too large or unreadable." });
  expect(await ask(new Response("<html>"))).toMatchObject({ error: "Malformed response." });
  expect(await ask(new Error("down"))).toMatchObject({ code: "unreachable" });
});
