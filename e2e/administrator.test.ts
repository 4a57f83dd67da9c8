import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { askHost, type Client, fill, forget, seesText, signIn, signOut, startClient } from "./client";
import { systemBrowser } from "./system-browser";
import { CHANNEL_BOX, openChannel, type } from "./together-window";
import { startWire, type Wire } from "./wire";

const secretField = '[aria-label="Admin secret"]';
const person = (name: string) => ({ name, email: `${name}@test.example`, password: `${name}'s password` });
const [ada, bo] = [person("Ada"), person("Bo")];

const engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
const browser = systemBrowser();
let engine: RunningEngine;
let wire: Wire;
let client: Client;

beforeAll(async () => {
  const extra = { people: [ada, bo], channels: [{ name: "lab", members: [ada.email, bo.email] }] };
  engine = await startEngine({ dataDir: engineFolder, isEmpty: true, quiet: true, extra });
  wire = await startWire(engine.url);
  client = await startClient({ engineUrl: wire.url, env: browser.env });
});

afterAll(async () => {
  await client?.stop();
  if (client) forget(client);
  browser.forget();
  await wire?.cut();
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

const openConsole = (page: Page) =>
  page.evaluate(() => {
    location.hash = "#/console";
  });
const agentsFor = async (page: Page) => (await askHost(page, "adminFetch", { path: "/api/admin/agents" })).status;
const whenConnected = (isConnected: boolean) =>
  vi.waitFor(
    async () => {
      const { lab } = await askHost(client.page, "getConnectionStates");
      expect(lab === "connected").toBe(isConnected);
    },
    { timeout: 20_000 },
  );

/** What the engine has in the channel, as its author and the text. */
async function messagesInLab(): Promise<string[]> {
  const login = await fetch(`${engine.url}/api/auth/login`, { method: "POST", body: JSON.stringify(bo) });
  const headers = { Authorization: `Bearer ${(await login.json()).token}` };
  const { messages } = await (await fetch(`${engine.url}/api/channels/lab/messages`, { headers })).json();
  return messages.map((message: Record<string, unknown>) => `${message.author_name}: ${message.content}`);
}

/** The files of the client's folder that hold one of these texts. */
function filesWith(...texts: string[]): string[] {
  const files = readdirSync(client.dataFolder, { recursive: true, withFileTypes: true }).filter((file) =>
    file.isFile(),
  );
  const paths = files.map((file) => join(file.parentPath, file.name));
  return paths.filter((path) => {
    const bytes = readFileSync(path);
    return texts.some((text) => bytes.includes(text) || bytes.includes(text, 0, "utf16le"));
  });
}

let adminToken = "";
const forms = () => [adminToken, Buffer.from(adminToken).toString("base64")];

test("a person becomes an administrator with the secret, and is still one after a restart", async () => {
  await signIn(client.page, ada.email, ada.password);
  await seesText(client.page, ada.name);
  await openConsole(client.page);
  await fill(client.page, secretField, "not the secret");
  await client.page.keyboard.press("Enter");
  await seesText(client.page, "Invalid admin secret");
  expect(await agentsFor(client.page)).toBe(401);

  const before = wire.received().length;
  await fill(client.page, secretField, engine.adminSecret);
  await client.page.keyboard.press("Enter");
  await client.page.waitForSelector(secretField, { hidden: true });
  adminToken = /"token":"([^"]+)"/.exec(wire.received().slice(before))?.[1] ?? "";
  expect(adminToken).not.toBe("");

  await client.stop();
  client = await startClient({ engineUrl: wire.url, dataFolder: client.dataFolder, env: browser.env });
  await seesText(client.page, ada.name);
  expect(await agentsFor(client.page)).toBe(200);
});

test("a page that has got hold of the administrator's token can send it nowhere", async () => {
  await whenConnected(true);
  const { page } = client;
  const refused = /egress-guard/;
  for (const form of forms()) {
    expect(await askHost(page, "login", ada.email, form)).toMatchObject({ error: expect.stringMatching(refused) });
    await expect(askHost(page, "adminFetch", { path: `/api/admin/agents?${form}` })).rejects.toThrow(refused);
    await expect(askHost(page, "openExternal", `https://elsewhere.example/?${form}`)).rejects.toThrow(refused);
    await expect(askHost(page, "sendMessage", "lab", form)).rejects.toThrow(refused);
    await askHost(page, "openExternal", `no address: ${form}`);
  }
  const inItsPlace = `authorization: Bearer ${adminToken}`;
  const elsewhere = [wire.sent().replaceAll(inItsPlace, ""), client.log(), ...browser.opened(), await messagesInLab()];
  expect(forms().filter((form) => elsewhere.join("\n").includes(form))).toEqual([]);
  expect(wire.sent()).toContain(inItsPlace);
  expect(client.log()).toContain("no address: [redacted:admin-token.v1]");
});

test("who signs out leaves nothing that the next person could see or send", async () => {
  const { token = "" } = (await askHost(client.page, "getAuth")) ?? {};
  const inTheBox = () => client.page.$eval(CHANNEL_BOX, (box) => box instanceof HTMLTextAreaElement && box.value);
  await openChannel(client.page, "lab");
  await type(client.page, "half a thought");
  await wire.cut();
  await whenConnected(false);
  expect(await askHost(client.page, "sendMessage", "lab", "written offline")).toMatchObject({ queued: true });
  await signOut(client.page);
  expect(await askHost(client.page, "getAuth")).toBeNull();
  await wire.mend();

  await signIn(client.page, bo.email, bo.password);
  await openChannel(client.page, "lab");
  expect(await inTheBox()).toBe("");
  await askHost(client.page, "sendMessage", "lab", "hello");
  await vi.waitFor(async () => expect(await messagesInLab()).toEqual(["Bo: hello"]));
  await signOut(client.page);

  await signIn(client.page, ada.email, ada.password);
  await vi.waitFor(async () => expect(await messagesInLab()).toEqual(["Bo: hello", "Ada: written offline"]));
  await openChannel(client.page, "lab");
  expect(await inTheBox()).toBe("half a thought");
  await signOut(client.page);
  await client.stop();
  expect(filesWith(token, adminToken, engine.adminSecret, ada.password, ada.email)).toEqual([]);
});
