/*
 * Tests sign-in, sign-out, refresh, verification and the admin session through the page's own
 * module, between a fake engine and a fake desktop host. One engine serves all tests, and those
 * that need it set its answers. Token, user and the running refresh live in module variables, so
 * openPage loads the module anew for each case, with only the host members that the case names.
 */
import type { QorBridge } from "@shared/bridge";
import { afterAll, beforeEach, describe, expect, it, vi } from "vitest";
import { startFakeEngine } from "./testing/fake-engine";
import { installFakeHost, tokenOf } from "./testing/fake-host";

/**
 * The engine's address is known only once it runs, so the global is set after this wait and before
 * a test imports the page.
 */
const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(engine.stop);

const ada = { id: "u1", name: "Ada", email: "ada@example.com", role: "user" } as const;
const ben = { id: "u2", name: "Ben", email: "ben@example.com", role: "admin" } as const;

/** A page that has just been opened. */
async function openPage(members: Partial<QorBridge>) {
  // Without the reset, the import below would hand back the module of the test before, with its
  // token, its listeners and its flag for followed renewals. The host is put in place before the
  // module is evaluated.
  vi.resetModules();
  const host = installFakeHost(members);
  return { host, page: await import("./index") };
}

/**
 * The host holds no session at first, and its two ways to sign in give different tokens and users,
 * so a test can tell whose session the page holds.
 */
const signingIn: Partial<QorBridge> = {
  getAuth: async () => null,
  login: async () => ({ success: true, token: "t1", user: ada }),
  slackLogin: async () => ({ success: true, token: "t2", user: ben }),
};

describe("sign-in", () => {
  it("follows renewed tokens also when the page started signed out, once", async () => {
    const { host, page } = await openPage(signingIn);
    expect(await page.initAuth()).toBe(false);
    await page.loginUser("ada@example.com", "secret");
    await page.loginWithSlack();
    // Both sign-ins pass the place that subscribes, but the first sets a flag that keeps the
    // second from adding another listener.
    expect(host.listening("onTokenRefreshed")).toBe(1);
    host.push("onTokenRefreshed", { token: "t3" });
    expect(page.userHeaders()).toEqual({ Authorization: "Bearer t3" });
    // The renewal brought a token and no user, so the user of the last sign-in stays.
    expect(page.getUserData()).toEqual(ben);
  });

  it("leaves nothing of the user before, whose session ended while the program was closed", async () => {
    const { page } = await openPage(signingIn);
    const kept = new Map([["draft", "Ada's"]]);
    page.onUserAuthCleared(() => kept.clear());
    await page.initAuth();
    await page.loginWithSlack();
    // The page never held Ada's session, as the host gave none. The map is emptied because a
    // successful sign-in clears first and takes the new session after that.
    expect(kept.size).toBe(0);
    expect(page.getUserData()).toEqual(ben);
  });

  it("answers in words when there is no host, or when it fails", async () => {
    const { page } = await openPage({ login: () => Promise.reject(new Error("Store is closed")) });
    // This host has no `slackLogin`, so there is nothing to ask and the fixed answer comes back.
    // The rejected `login` below becomes an answer with the error's message instead of a throw.
    expect(await page.loginWithSlack()).toEqual({ success: false, error: "Desktop API not available" });
    expect(await page.loginUser("a", "b")).toEqual({ success: false, error: "Store is closed" });
  });
});

describe("sign-out", () => {
  it("clears everything here though a listener and the host fail, and tells of the host", async () => {
    const { page } = await openPage({ ...signingIn, logout: () => Promise.reject(new Error("busy")) });
    await page.loginUser("ada@example.com", "secret");
    page.stampAuthVerified();
    vi.spyOn(console, "error").mockImplementationOnce(() => {});
    page.onUserAuthCleared(() => {
      throw new Error("broken store");
    });
    // Registered after the listener that throws, so its call proves that one failure doesn't keep
    // the rest from being told.
    const later = vi.fn();
    page.onUserAuthCleared(later);
    // The clearing stands in a `finally`: the host's rejection still reaches the caller, but
    // token, user and time of verification are gone by then.
    await expect(page.logoutUser()).rejects.toThrow("busy");
    expect(later).toHaveBeenCalledOnce();
    expect([page.getUserToken(), page.getUserData(), page.getAuthVerifiedAt()]).toEqual([null, null, null]);
  });
});

it("asks the host for one refresh, whoever asks", async () => {
  const refreshToken = vi.fn(async () => ({ ok: true, invalid: false }));
  const { page } = await openPage({ refreshToken, getAuth: async () => ({ token: "new", user: null }) });
  page.setUserData(ada);
  // The second call comes while the first still runs and gets the same promise. That promise is
  // dropped once it settles, so the later third call asks the host again and makes the count two.
  expect(await Promise.all([page.refreshUserToken(), page.refreshUserToken()])).toEqual([true, true]);
  expect(refreshToken).toHaveBeenCalledOnce();
  // The host's session has no user here, and the refresh then keeps the one already held.
  expect(page.getUserData()).toEqual(ada);
  await page.refreshUserToken();
  expect(refreshToken).toHaveBeenCalledTimes(2);
});

describe("what the token says", () => {
  // The role counts only when the middle segment decodes to JSON with a string in `role`. The
  // number 1, a token without dots and one that isn't base64 all give no role, and none of them
  // throws.
  it.each([
    [tokenOf({ role: "admin", name: "Zoë ÿ>?" }), true],
    [tokenOf({ role: "user" }), false],
    [tokenOf({ role: 1 }), false],
    ["no-segments", false],
    ["a.%%%.c", false],
  ])("%s: administrator %s", async (token, isAdmin) => {
    const { page } = await openPage({});
    page.setUserToken(token);
    expect(page.isUserAdmin()).toBe(isAdmin);
    // The role of the held user is enough by itself, whatever the token says.
    page.setUserData(ben);
    expect(page.isUserAdmin()).toBe(true);
  });

  const HOUR = 3_600_000;
  it.each([
    ["a day ago to the millisecond, valid 61 s", 24 * HOUR, 61, true],
    ["a millisecond more", 24 * HOUR + 1, 61, false],
    ["valid 60 s", HOUR, 60, false],
    ["verified in the future", -1, 3600, false],
  ])("passes without the engine: %s", async (_, ageMs, validS, fresh) => {
    const { page } = await openPage({});
    // The clock stands half a second past a full second. A token valid for 60 s has 59.5 s left
    // and fails, one valid for 61 s has 60.5 s left and passes.
    const nowMs = 1_800_000_000_500;
    const token = tokenOf({ exp: 1_800_000_000 + validS });
    expect(page.isAuthFresh({ token, hasUser: true, verifiedAtMs: nowMs - ageMs, nowMs })).toBe(fresh);
    expect(page.isAuthFresh({ token, hasUser: false, verifiedAtMs: nowMs - ageMs, nowMs })).toBe(false);
  });
});

describe("verifyUserAuth", () => {
  const session = { token: "t1", user: ada };

  it("takes the engine's record of the user and notes the time", async () => {
    // No token is held yet, so verifyUserAuth takes over the host's session before it asks the
    // engine.
    const { page } = await openPage({ getAuth: async () => session });
    engine.answer([{ json: { user: { ...ada, name: "Ada L." } } }]);
    expect(await page.verifyUserAuth()).toBe(true);
    expect(page.getUserData()?.name).toBe("Ada L.");
    // A missing time counts as 0 here, which makes the difference huge and fails the test.
    expect(Date.now() - (page.getAuthVerifiedAt() ?? 0)).toBeLessThan(5000);
  });

  it("takes an administrator's rights away once they are none", async () => {
    let token = tokenOf({ role: "admin" });
    // The host's getAuth reads `token` at each call, so the session fetched after this refresh
    // carries the lesser role.
    const refreshToken = vi.fn(async () => {
      token = tokenOf({ role: "user" });
      return { ok: true, invalid: false };
    });
    const { page } = await openPage({
      getAuth: async () => ({ token, user: { ...ada, role: "admin" } }),
      refreshToken,
    });
    // First round: the engine says "user", the token claims "admin", so a refresh follows. The
    // host still gives the old administrator's record with it, and the engine's record must be
    // stored afterwards to win. Second round: both say "user", so no further refresh is asked for.
    engine.answer(() => ({ json: { user: { ...ada, role: "user" } } }));
    await page.verifyUserAuth();
    expect(page.isUserAdmin()).toBe(false);
    await page.verifyUserAuth();
    expect(refreshToken).toHaveBeenCalledOnce();
  });

  // Only a 401 makes verifyUserAuth ask for a refresh, and only `invalid` then ends the session.
  // The first and last rows give a host that would call the session invalid, to show that this
  // doesn't count after a mere fault.
  it.each([
    ["the engine fails", { status: 500 }, { ok: false, invalid: true }, true],
    ["the token cannot be renewed now", { status: 401 }, { ok: false, invalid: false }, true],
    ["the session is dead", { status: 401 }, { ok: false, invalid: true }, false],
    ["the connection breaks", "drop" as const, { ok: false, invalid: true }, true],
  ])("when %s: still signed in %s", async (_, answer, refreshed, alive) => {
    const { page } = await openPage({ getAuth: async () => session, refreshToken: async () => refreshed });
    engine.answer(() => answer);
    const onCleared = vi.fn();
    page.onUserAuthCleared(onCleared);
    expect(await page.verifyUserAuth()).toBe(alive);
    expect(page.getUserToken()).toBe(alive ? "t1" : null);
    expect(onCleared).toHaveBeenCalledTimes(alive ? 0 : 1);
  });

  it("never gives one user's record to the next", async () => {
    const { page } = await openPage({ ...signingIn, getAuth: async () => session });
    await page.initAuth();
    engine.answer([{ json: { user: ada } }]);
    // Not awaited on purpose: the request leaves with t1, and the sign-in below puts t2 in its
    // place. An answer that finds another token than it was asked with is dropped, and the result
    // is true because somebody is signed in.
    const verified = page.verifyUserAuth();
    await page.loginWithSlack();
    expect(await verified).toBe(true);
    expect(page.getUserData()).toEqual(ben);
  });
});

describe("admin session", () => {
  const ready = { state: "ready", migration: "done", migrationReason: null, present: true } as const;
  // Replaces the answers that the tests above have left in the shared engine.
  beforeEach(() => engine.answer(() => ({})));

  it("sends a marker in place of a credential while it lasts", async () => {
    localStorage.setItem("qor-admin-token", "legacy");
    let present = false;
    const { page } = await openPage({ ...signingIn, adminTokenStatus: async () => ({ ...ready, present }) });
    await page.loginUser("ada@example.com", "secret");
    // Without an admin session the first kind of header is empty and the second falls back to the
    // user's token. With one, both give only the marker.
    expect([page.adminHeaders(), page.adminOrUserHeaders()]).toEqual([{}, { Authorization: "Bearer t1" }]);
    present = true;
    await page.initAdminSession();
    const marker = { "X-Qor-Admin-Proxy": "1" };
    expect([page.adminHeaders(), page.adminOrUserHeaders()]).toEqual([marker, marker]);
    expect(localStorage.getItem("qor-admin-token")).toBeNull();
  });

  it("of whoever has left is none of the next user's", async () => {
    let present = true;
    const { page } = await openPage({ ...signingIn, adminTokenStatus: async () => ({ ...ready, present }) });
    await page.initAdminSession();
    // The host is asked again during the sign-in, so its new answer replaces the admin session
    // taken over before.
    present = false;
    await page.loginUser("ada@example.com", "secret");
    expect(page.canActAsAdmin()).toBe(false);
  });

  it("is over when its token has run out, though nobody says so", async () => {
    const { page } = await openPage({
      ...signingIn,
      adminTokenStatus: async () => ({ ...ready, expiresAt: Date.now() + 1000 }),
    });
    await page.loginUser("ada@example.com", "secret");
    await page.initAdminSession();
    expect(page.canActAsAdmin()).toBe(true);
    // The expiry was set 1000 ms after an earlier reading of the clock, so 1001 ms from now is
    // past it. No event tells the page; the time is compared when the right is asked for.
    const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 1001);
    expect([page.canActAsAdmin(), page.adminOrUserHeaders()]).toEqual([false, { Authorization: "Bearer t1" }]);
    clock.mockRestore();
  });

  it.each([
    ["locked storage", async () => ({ ...ready, state: "locked" as const })],
    ["a host that fails", () => Promise.reject(new Error())],
  ])("does not exist with %s", async (_, adminTokenStatus) => {
    const { page } = await openPage({ adminTokenStatus });
    await page.initAdminSession();
    expect(page.canActAsAdmin()).toBe(false);
  });

  it("ends with a refused probe, and only with the host's leave at a sign-out", async () => {
    const clearAdminToken = vi.fn(async () => ({ ok: false, error: "in use" }) as const);
    const adminFetch = async () => ({ status: 401, statusText: "", headers: [], body: new Uint8Array() });
    const { page } = await openPage({ adminTokenStatus: async () => ready, clearAdminToken, adminFetch });
    await page.initAdminSession();
    // The host refuses to clear its token, so the session stays. The 401 from `adminFetch` ends it
    // below without that leave.
    expect(await page.clearAdminSession()).toEqual({ ok: false, error: "in use" });
    expect(page.hasAdminSession()).toBe(true);
    expect(await page.probeAdminSession()).toBe(false);
    expect(page.hasAdminSession()).toBe(false);
  });
});
