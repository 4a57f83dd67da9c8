/*
 * Tests how the client works with the desktop around it: notifications, tray, global keys, colours
 * and the menus under the pointer. Ben's client writes, and Ada's, which alone is given the played
 * desktop's environment, has to announce it. Both clients and the engine are started once, and the
 * desktop tests build on one another: the channel that a window shows at the end of one test
 * decides what counts as unread in the next.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, forget, seesText, signIn, startClient } from "./client";
import { pressDrawn, seesMenu } from "./drawn";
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
  // Ada starts in greenhouse and Ben in harvest, so that his first message lands in a channel she
  // does not have open.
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

/**
 * The name is passed as an argument, since the function runs inside the page and cannot reach
 * variables here.
 */
const showsChannel = (page: Page, name: string) =>
  page.waitForFunction(
    (name: string) => document.querySelector(".channel-view .head-title")?.textContent?.includes(name),
    {},
    name,
  );

/** As the same person's telephone would. */
async function readElsewhere(slug: string): Promise<void> {
  const post = (path: string, body: object, token = "") =>
    fetch(engine.url + path, {
      method: "POST",
      headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    });
  // This login yields a token of its own, so the reading happens outside the running client, which
  // has to learn of it from the engine.
  const { token } = await (await post("/api/auth/login", ada)).json();
  await post(`/api/channels/${slug}/activity/mark-read`, {}, token);
}

describe.runIf(hasDesktop)("on a desktop", () => {
  test("a notification brings the window that was closed back, at its message", async () => {
    // Only the page closes here; the client process goes on, and `attachAgain` later puts the new
    // page into `adas`. Hence `adas.page` is read anew and not kept in a variable.
    await adas.page.close();
    await write(bens.page, "Frost at four in the morning");
    await desktop.seesMenu("Tamberlyn — 1 unread");
    await desktop.seesIcon("tray-icon-unread");

    await desktop.clickNotification("Ben Oduya in #harvest", "Frost at four in the morning");
    await adas.attachAgain();
    await showsChannel(adas.page, "harvest");
    const found = await adas.page.waitForSelector(".message-place.found");
    expect(await found?.evaluate((place) => place.textContent)).toContain("Frost at four in the morning");
    await desktop.seesMenu("Tamberlyn — No unread");
  });

  test("the tray shows what is unread and leads to it, and what is read on another device leaves it", async () => {
    // Ada's window still shows harvest, so both messages are unread: 2. Reading orchard elsewhere
    // leaves one, the greenhouse row clicked below.
    for (const name of ["orchard", "greenhouse"]) {
      await openChannel(bens.page, name);
      await write(bens.page, `News from the ${name}`);
    }
    await desktop.seesMenu("Tamberlyn — 2 unread");
    await readElsewhere("orchard");

    await desktop.clickIcon();
    const popover = await (await adas.browser.waitForTarget((target) => target.url().endsWith("#popover"))).page();
    // The row's text is the channel's name run together with its count: `greenhouse` and `1`.
    const row = popover?.locator(".tray-row.unread").filter((row) => row.textContent === "greenhouse1");
    // The popover may go before the click is reported as done.
    await row?.click().catch(() => {});
    await showsChannel(adas.page, "greenhouse");
    await desktop.seesMenu("Tamberlyn — No unread");
    await desktop.seesIcon("tray-icon");
  });

  test("keys that work everywhere hide the window, whose channel is then announced again", async () => {
    // Greenhouse is still open in the window, so its message would count as seen if the window
    // were not hidden.
    await desktop.pressKeys();
    await write(bens.page, "Nobody is looking");
    await desktop.seesNotification("Ben Oduya in #greenhouse", "Nobody is looking");
    await desktop.choose("Show Dashboard");
    await desktop.seesMenu("Tamberlyn — No unread");
  });

  test("the window takes the desktop's colours where its user wants that", async () => {
    const isDark = (dark: boolean) => adas.page.waitForSelector(dark ? "html.dark" : "html:not(.dark)");
    await adas.page.click('[aria-label="Theme"]');
    await adas.page.locator('[role="radio"]::-p-text(System)').click();
    // Light comes first so that the turn to dark is a real change, whatever the theme was before.
    desktop.turn("light");
    await isDark(false);
    desktop.turn("dark");
    await isDark(true);
    await adas.page.keyboard.press("Escape");
  });

  test("a page that starts anew on another screen looks at no channel any more", async () => {
    await Promise.all([openChannel(adas.page, "harvest"), openChannel(bens.page, "harvest")]);
    await adas.page.evaluate(() => {
      // `replaceState` fires no `hashchange`, so the old page is not told to leave the channel;
      // the reload alone must end its being looked at.
      window.history.replaceState(null, "", "#/files");
      window.location.reload();
    });
    await seesText(adas.page, "No files yet");
    await write(bens.page, "Hail at noon");
    await desktop.seesNotification("Ben Oduya in #harvest", "Hail at noon");
  });
});

test("menus under the pointer copy a word of a message into a field", async () => {
  await openChannel(bens.page, "harvest");
  const word = await (await messageWith(bens.page, "Frost at four")).waitForSelector("::-p-text(Frost at four)");
  // The double click selects the one word under the point, and the right click hits the same spot
  // to keep that selection for Copy.
  await word?.click({ count: 2, offset: { x: 10, y: 10 } });
  await word?.click({ button: "right", offset: { x: 10, y: 10 } });
  await seesMenu(bens.page, "Copy", "Select All");
  await pressDrawn(bens.page, "menuitem", "Copy");
  await bens.page.click(CHANNEL_BOX, { button: "right" });
  await seesMenu(bens.page, "Cut", "Copy", "Paste", "Select All");
  await pressDrawn(bens.page, "menuitem", "Paste");
  await bens.page.waitForFunction(
    (box: string) => document.querySelector<HTMLTextAreaElement>(box)?.value === "Frost",
    {},
    CHANNEL_BOX,
  );
});
