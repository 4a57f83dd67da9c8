import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { askHost, type Client, forget, seesText, signIn, startClient } from "./client";
import { startWire, type Wire } from "./wire";

const ada = { name: "Ada", email: "ada@test.example", password: "correct horse" };
const hour = 60 * 60 * 1000;

const engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
let engine: RunningEngine;
let wire: Wire;
let client: Client;

beforeAll(async () => {
  // The engine runs in this process and reads the time from this clock; the client's own goes on as ever.
  vi.useFakeTimers({ toFake: ["Date"], shouldAdvanceTime: true });
  const extra = { people: [ada], channels: [{ name: "lab", members: [ada.email] }] };
  engine = await startEngine({ dataDir: engineFolder, isEmpty: true, quiet: true, extra });
  wire = await startWire(engine.url);
  client = await startClient({ engineUrl: wire.url });
  await signIn(client.page, ada.email, ada.password);
  await seesText(client.page, ada.name);
});

afterAll(async () => {
  vi.useRealTimers();
  await client?.stop();
  if (client) forget(client);
  await wire?.cut();
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

const token = async () => (await askHost(client.page, "getAuth"))?.token;
const whenConnected = () =>
  vi.waitFor(async () => expect(await askHost(client.page, "getConnectionStates")).toEqual({ lab: "connected" }), {
    timeout: 20_000,
  });

/** Notes it when the sign-in card shows, however briefly. */
const watchForCard = () =>
  client.page.evaluate(() => {
    const look = () => {
      if (document.querySelector("input[type=password]")) Reflect.set(globalThis, "wasAsked", true);
    };
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true });
    look();
  });
const wasAsked = () => client.page.evaluate(() => Reflect.get(globalThis, "wasAsked") === true);

test("a token that has run out under an open window is renewed without a word", async () => {
  await whenConnected();
  await watchForCard();
  const old = await token();
  vi.setSystemTime(Date.now() + 30 * hour);
  await client.page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await vi.waitFor(async () => expect(await token()).not.toBe(old), { timeout: 20_000 });

  vi.setSystemTime(Date.now() + 30 * hour);
  const renewed = await token();
  await wire.cut();
  await wire.mend();
  await vi.waitFor(async () => expect(await token()).not.toBe(renewed), { timeout: 20_000 });
  await whenConnected();
  expect(await wasAsked()).toBe(false);
});

test("after a night the program opens signed in, also when the engine can only be reached later", async () => {
  const now = Date.now();
  vi.setSystemTime(now - 100 * hour);
  await askHost(client.page, "refreshToken");
  const old = await token();
  await client.stop();
  vi.setSystemTime(now);

  await wire.cut();
  client = await startClient({ engineUrl: wire.url, dataFolder: client.dataFolder });
  await seesText(client.page, ada.name);
  await watchForCard();
  await vi.waitFor(() => expect(client.log()).toContain("Token refresh transient-failed"), { timeout: 20_000 });
  expect(await token()).toBe(old);

  await wire.mend();
  await client.page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await whenConnected();
  expect(await wasAsked()).toBe(false);
});
