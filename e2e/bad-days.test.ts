import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, forget, seesText, signIn, startClient } from "./client";
import { startWire, type Wire } from "./wire";

const ada = { name: "Ada", email: "ada@test.example", password: "correct horse" };

const engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
let engine: RunningEngine;
let wire: Wire;
let client: Client;

beforeAll(async () => {
  const extra = { people: [ada], channels: [{ name: "lab", members: [ada.email] }] };
  engine = await startEngine({ dataDir: engineFolder, isEmpty: true, quiet: true, extra });
  wire = await startWire(engine.url);
  client = await startClient({ engineUrl: wire.url });
});

afterAll(async () => {
  await client?.stop();
  if (client) forget(client);
  await wire?.cut();
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

const startAgain = async () => {
  client = await startClient({ engineUrl: wire.url, dataFolder: client.dataFolder });
};

/** Boxes are the shell's own and hidden from the page's scripts, but not from those who have the screen read to them. */
const seesBox = (text: string) =>
  vi.waitFor(async () => expect(JSON.stringify(await client.page.accessibility.snapshot())).toContain(text), {
    timeout: 15_000,
  });

test("the engine cannot be reached, or takes its time", async () => {
  await wire.cut();
  await signIn(client.page, ada.email, ada.password);
  await seesText(client.page, "Could not reach the server. Check your connection and try again.");

  await wire.mend();
  wire.stall();
  await signIn(client.page, ada.email, ada.password);
  await seesText(client.page, "Signing in...");
  await wire.mend();
  await seesText(client.page, ada.name);
});

test("the browser under the window dies: the window comes back, signed in", async () => {
  const root = await client.browser.target().createCDPSession();
  root.send("Browser.crash").catch(() => {});
  await new Promise((resolve) => client.browser.once("disconnected", resolve));
  await client.attachAgain();
  await seesText(client.page, ada.name);
});

test("the program is killed and started again at once", async () => {
  await client.stop("SIGKILL");
  await startAgain();
  await seesText(client.page, ada.name);
});

test("the database is damaged", async () => {
  await client.stop();
  const files = () => readdirSync(client.dataFolder).filter((name) => name.startsWith("qor-desktop.db"));
  for (const name of files()) writeFileSync(join(client.dataFolder, name), "rust".repeat(4096));
  await startAgain();
  await seesBox("was damaged");
  expect(files().join()).toContain("damaged");
  await client.page.keyboard.press("Enter");
  await signIn(client.page, ada.email, ada.password);
  await seesText(client.page, ada.name);
});

test("there is no browser", async () => {
  const env = { QOR_BROWSER: "/nowhere/chromium" };
  const failure = await startClient({ engineUrl: wire.url, env }).catch(String);
  expect(failure).toContain("it ended with the code 1");
  expect(failure).toContain("There is no browser at /nowhere/chromium.");
});
