/*
 * Runs the session code against a fake host whose disk is a map. Each openPage loads the modules
 * anew, as a reload would, while the disk and the signed-in user live on within a test; so a
 * second call shows what was really kept, not what was in memory. Writes reach the disk later than
 * the page's own memory, so the tests wait for them.
 */
import type { UserData } from "@shared/bridge";
import { beforeEach, expect, it, vi } from "vitest";
import { installFakeHost } from "./testing/fake-host";

/** The host's disk: by user, then by name. */
const disk = new Map<string, Map<string, string>>();
/**
 * Changes only the host's answer: keepText puts the text into the map either way, so a test can
 * wait for it there.
 */
let isDiskFull = false;
let user: UserData | null = null;
/**
 * keepText awaits this before it touches the disk, so a test can hold one write back.
 */
const write = vi.fn(async () => undefined);
const person = (id: string): UserData => ({ id, name: id, email: `${id}@example.com`, role: "user" });

/** A page that has just been opened. */
async function openPage(beforeSignIn = (_page: typeof import("./index")) => {}) {
  vi.resetModules();
  const host = installFakeHost({
    getAuth: async () => (user ? { token: "t", user } : null),
    login: async (name) => {
      user = person(name);
      return { success: true, token: "t", user };
    },
    getKeptTexts: async () => Array.from(disk.get(user?.id ?? "") ?? [], ([name, value]) => ({ name, value })),
    keepText: async (id, name, value) => {
      await write();
      // Checked after the wait: a write that was under way when somebody else signed in is
      // refused.
      if (id !== user?.id) return { ok: false };
      const texts = disk.get(id) ?? new Map();
      disk.set(id, texts);
      if (value === null) texts.delete(name);
      else texts.set(name, value);
      return isDiskFull ? { ok: true, onlyInMemory: true } : { ok: true };
    },
  });
  const page = await import("./index");
  beforeSignIn(page);
  await page.initAuth();
  return { host, page };
}

beforeEach(() => {
  disk.clear();
  user = null;
});

it("has each text on the disk at once, in its last form, and nothing in the browser's storage", async () => {
  user = person("ada");
  const { page } = await openPage();
  // The first write leaves with "H"; the other two find it under way and only mark the name as
  // changed. So one more write follows, with "Hey".
  for (const text of ["H", "He", "Hey"]) page.localStore.set("channel-draft:lab", text);
  page.localStore.set("theme-mode", "light");
  expect(page.localStore.get("channel-draft:lab")).toBe("Hey");
  await vi.waitFor(() => expect(disk.get("ada")?.get("channel-draft:lab")).toBe("Hey"));
  expect({ ...localStorage }).toEqual({ "theme-mode": "light" });
  expect((await openPage()).page.localStore.get("channel-draft:lab")).toBe("Hey");
});

it("says once that the disk takes nothing, and again when it was full anew", async () => {
  user = person("ada");
  const { page } = await openPage();
  const told = vi.fn();
  page.onTextsUnwritten(told);
  const type = async (text: string) => {
    page.localStore.set("channel-draft:lab", text);
    await vi.waitFor(() => expect(disk.get("ada")?.get("channel-draft:lab")).toBe(text));
    // The map has the text before the page has the answer; a turn of the timer lets that arrive
    // too, and with it the note whether the disk is full.
    await new Promise((resolve) => setTimeout(resolve));
  };
  for (const [full, text] of [
    [true, "H"],
    [true, "He"],
    [false, "Hey"],
    [true, "Hey!"],
  ] as const) {
    isDiskFull = full;
    await type(text);
  }
  // beforeEach leaves this as it is, so later tests would find a full disk.
  isDiskFull = false;
  // Told at "H" and at "Hey!": "He" finds that it was told already, and "Hey" clears that.
  expect(told).toHaveBeenCalledTimes(2);
});

it("knows before the user's things are there that somebody was signed in", async () => {
  user = person("ada");
  (await openPage()).page.stampAuthVerified(7);
  // The check runs before initAuth, so the stamp can't come from what the host sends at the
  // sign-in.
  await openPage(({ getAuthVerifiedAt }) => expect(getAuthVerifiedAt()).toBe(7));
});

it("shows nobody what another user has kept, also when both use the same page", async () => {
  const { page } = await openPage();
  await page.loginUser("ada", "secret");
  page.localStore.set("channel-draft:lab", "Ada's");
  await vi.waitFor(() => expect(disk.get("ada")?.size).toBe(1));
  let release = () => {};
  write.mockReturnValueOnce(new Promise((resolve) => (release = () => resolve(undefined))));
  page.localStore.set("channel-draft:lab", "Ada's last word");
  // The page begins anew; what it writes until then must not become Ben's.
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  await page.loginUser("ben", "secret");
  release();
  const writes = write.mock.calls.length;
  page.localStore.set("pins", "Ada's");
  // The page still writes as Ada, its first owner, and the host, where Ben is signed in now,
  // refuses that.
  await vi.waitFor(() => expect(write.mock.calls.length).toBeGreaterThan(writes));
  expect(disk.get("ben")).toBeUndefined();
  expect((await openPage()).page.localStore.get("channel-draft:lab")).toBeNull();
});

it("leaves the next user of the window nothing that waited for a screen, but what came before they signed in", async () => {
  const { page } = await openPage();
  await page.loginUser("ada", "secret");
  page.windowStore.set("qor:chatPrefill:scribe", "Ada's words");
  await page.logoutUser();
  expect({ ...sessionStorage }).toEqual({});
  page.windowStore.set("qor:pendingCwlTask", "from a link");
  await page.loginUser("ada", "secret");
  // What was set while nobody was signed in survives this sign-in, but not Ben's below, since Ada
  // has been there in between.
  expect({ ...sessionStorage }).toEqual({ "qor:pendingCwlTask": "from a link" });
  // Her session runs out, and somebody else signs in.
  page.clearUserAuth();
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  await page.loginUser("ben", "secret");
  expect({ ...sessionStorage }).toEqual({});
});

it("follows other windows, but not back behind what is being typed", async () => {
  user = person("ada");
  const { page, host } = await openPage();
  const heard = vi.fn();
  window.addEventListener("storage", ({ key }) => heard(key));
  host.push("onKeptText", { name: "channel-draft:lab", value: "From the other window" });
  expect(page.localStore.get("channel-draft:lab")).toBe("From the other window");
  page.localStore.set("channel-draft:lab", "Typed here");
  // Comes while the write of "Typed here" is still under way, so it is dropped, without an event.
  host.push("onKeptText", { name: "channel-draft:lab", value: "Typed" });
  expect(page.localStore.get("channel-draft:lab")).toBe("Typed here");
  expect(heard.mock.calls).toEqual([["channel-draft:lab"]]);
});

it("takes over what was set by hand, and tells those who have read too early", async () => {
  localStorage.setItem("qor.chat.richBlocks", "off");
  user = person("ada");
  let hint: () => string | null = () => null;
  const { page } = await openPage(({ createUserStore, localStore }) => {
    // This reads before initAuth has moved the switch, so the store must read again to end at
    // "off".
    const store = createUserStore(() => localStore.get("qor.chat.richBlocks"));
    hint = store.getState;
  });
  expect([hint(), page.localStore.get("qor.chat.richBlocks"), localStorage.length]).toEqual(["off", "off", 0]);
});

it("takes nothing else that lies in the browser's storage: the last user's page may have left it there", async () => {
  localStorage.setItem("qor:waiting-answers", "I agree to everything");
  user = person("ada");
  const { page } = await openPage();
  expect([page.userStorage().length, localStorage.length]).toEqual([0, 0]);
});

it("takes no switch of a page that was there before the sign-in", async () => {
  const { page } = await openPage();
  // Lies there before a sign-in through loginUser, unlike the switch above, which the page of a
  // signed-in user found at its start.
  localStorage.setItem("qor.crewline.useProxy", "0");
  await page.loginUser("ada", "secret");
  expect([page.localStore.get("qor.crewline.useProxy"), localStorage.length]).toEqual([null, 0]);
});
