import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { request as httpRequest } from "node:http";
import { request as httpsRequest } from "node:https";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { askHost, type Client, forget, seesText, signOut, startClient } from "./client";
import { systemBrowser } from "./system-browser";
import { openChannel, write } from "./together-window";

const engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
const browser = systemBrowser();
let engine: RunningEngine;
let client: Client;
let jonas: RunningEngine["people"][number];

beforeAll(async () => {
  engine = await startEngine({ dataDir: engineFolder, quiet: true, agentSpeed: 1000 });
  const admin = engine.people.find((person) => person.role === "admin");
  if (!admin) throw new Error("the sample workspace has no administrator");
  jonas = admin;
  client = await startClient({ engineUrl: engine.url, env: browser.env });
});

afterAll(async () => {
  await client?.stop();
  if (client) forget(client);
  browser.forget();
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

/** Fills in the page that the system's browser was sent to, and gives the address to which that leads back. */
async function submit(address: string, fields: Record<string, string>): Promise<string> {
  const url = new URL(address);
  const isSecure = url.protocol === "https:";
  const headers = { "Content-Type": "application/x-www-form-urlencoded" };
  const options = { method: "POST", headers, ...(isSecure && { ca: engine.certificate }) };
  const request = (isSecure ? httpsRequest : httpRequest)(url, options);
  request.end(String(new URLSearchParams({ state: url.searchParams.get("state") ?? "", ...fields })));
  const [reply] = await once(request, "response");
  reply.resume();
  return reply.headers.location;
}

const channelOnScreen = () =>
  client.page.$eval(".channel-view .head-title", (title) => title.textContent ?? "").catch(() => "");

test("a person signs in with Slack", async () => {
  await client.page.locator("button::-p-text(Sign in with Slack)").click();
  const { email, password, name } = jonas;
  const back = await submit(await browser.next(), { email, password });
  expect(await client.launchAgain(back)).toBe(0);
  await seesText(client.page, name);
});

test("a person connects an account that an agent needs", async () => {
  await openChannel(client.page, "office");
  await write(client.page, "@almanac connect your archive");
  await client.page.locator("button::-p-text(Connect Weather Archive)").click();
  const back = await submit(await browser.next(), { account: "halmwetter" });
  expect(await client.launchAgain(back)).toBe(0);
  await seesText(client.page, "Connected.");
});

test("a link opens its place: in the running program, and in one that it starts", async () => {
  expect(await client.launchAgain("qor://channel/suppliers")).toBe(0);
  await expect.poll(channelOnScreen, { timeout: 15_000 }).toContain("suppliers");

  await client.stop();
  const { dataFolder } = client;
  client = await startClient({ engineUrl: engine.url, env: browser.env, dataFolder, args: ["qor://channel/orders"] });
  await expect.poll(channelOnScreen, { timeout: 15_000 }).toContain("orders");
  expect(await askHost(client.page, "deepLinkReady")).toEqual({ ok: true, drained: false });
});

test("of two starts at once one opens the program, and the link of either arrives", async () => {
  await client.stop();
  const { dataFolder } = client;
  const twin = ["qor://channel/hiring-field-engineer"];
  client = await startClient({ engineUrl: engine.url, env: browser.env, dataFolder, twin });
  await expect.poll(channelOnScreen, { timeout: 15_000 }).toContain("hiring");
  expect(client.log().match(/Another instance is running/g)).toHaveLength(1);
  await signOut(client.page);
});
