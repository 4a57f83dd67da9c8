import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, forget, seesText, signIn, startClient } from "./client";
import { PlayedDesktop } from "./played-desktop";
import { CHANNEL_BOX, messageWith, openChannel, write } from "./together-window";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const ben = { name: "Ben Oduya", email: "ben@test.example", password: "battery staple" };
const channels = [{ name: "greenhouse" }, { name: "harvest" }, { name: "orchard" }];
const hasDesktop = process.platform === "linux";

const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
let engine: RunningEngine;
let desktop: PlayedDesktop;
let adas: Client;
let bens: Client;

beforeAll(async () => {
  engine = await startEngine({ dataDir, quiet: true, isEmpty: true, extra: { people: [ada, ben], channels } });
  if (hasDesktop) desktop = await PlayedDesktop.start();
  [adas, bens] = await Promise.all([
    startClient({ engineUrl: engine.url, env: desktop?.env }),
    startClient({ engineUrl: engine.url }),
  ]);
  await Promise.all([signIn(adas.page, ada.email, ada.password), signIn(bens.page, ben.email, ben.password)]);
  await Promise.all([openChannel(adas.page, "greenhouse"), openChannel(bens.page, "harvest")]);
});

afterAll(async () => {
  for (const client of [adas, bens]) {
    await client?.stop();
    if (client) forget(client);
  }
  desktop?.end();
  await engine?.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const showsChannel = (page: Page, name: string) =>
  page.waitForFunction(
    (name: string) => document.querySelector(".channel-view .head-title")?.textContent?.includes(name),
    { timeout: 15_000 },
    name,
  );

describe.runIf(hasDesktop)("on a desktop", () => {
  test("a notification brings the window that was closed back, at its message", async () => {
    await adas.page.close();
    await write(bens.page, "Frost at four in the morning");
    expect(await desktop.notification("Ben Oduya in #harvest")).toMatchObject({ body: "Frost at four in the morning" });
    await desktop.seesMenu("Tamberlyn — 1 unread");
    expect(await desktop.icon()).toBe("tray-icon-unread");

    await desktop.clickNotification("Ben Oduya in #harvest");
    await adas.attachAgain();
    await showsChannel(adas.page, "harvest");
    const found = await adas.page.waitForSelector(".message-place.found");
    expect(await found?.evaluate((place) => place.textContent)).toContain("Frost at four in the morning");
    await desktop.seesMenu("Tamberlyn — No unread");
  });
});
