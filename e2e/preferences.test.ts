/*
 * Changes preferences in one run of the client, starts it again on the same data folder and checks
 * that they are still in force. The engine keeps running in between, so it is the client alone
 * that restarts. At the end the same page is used to check that the app's fonts and its emoji
 * really load.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { expect, onTestFinished, test } from "vitest";
import { startEngine } from "../engine";
import { askHost, forget, seesText, signIn, startClient } from "./client";

async function openPreferences(page: Page): Promise<void> {
  // The avatar shows that the signed-in page is there to receive the shortcut. Control is released
  // afterwards, or later keys would count as shortcuts too.
  await page.waitForSelector(".tq-tb-avatar");
  await page.keyboard.down("Control");
  await page.keyboard.press(",");
  await page.keyboard.up("Control");
  await page.waitForSelector('[role="dialog"][aria-label="Preferences"]');
}

const showSection = async (page: Page, name: string) => {
  await page.click(`[role="tab"]::-p-text(${name})`);
  await page.waitForSelector(`h3::-p-text(${name})`);
};

const isChecked = async (page: Page, name: string) => {
  const control = await page.waitForSelector(`[role="dialog"] ::-p-aria([name="${name}"])`);
  // ariaChecked is a string, so callers compare with "true" and "false" and not with booleans.
  return control?.evaluate((element) => element.ariaChecked);
};

test("a muted channel, the accent and the text size are as they were after a restart", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  const people = [{ email: "ada@example.com", password: "long enough", name: "Ada Lind" }];
  const engine = await startEngine({
    dataDir,
    quiet: true,
    isEmpty: true,
    extra: { people, channels: [{ name: "greenhouse" }, { name: "workshop" }] },
  });
  let client = await startClient({ engineUrl: engine.url });
  // The closure reads the variable when the test ends, so it stops the second client once that has
  // replaced the first. The folder is removed last, after the engine that works in it has closed.
  onTestFinished(async () => {
    await client.stop();
    forget(client);
    await engine.close();
    rmSync(dataDir, { recursive: true, force: true });
  });

  await signIn(client.page, "ada@example.com", "long enough");
  await seesText(client.page, "greenhouse");
  await openPreferences(client.page);
  await client.page.click('[aria-label="Accent colour"] [aria-label="rose"]');
  await showSection(client.page, "Accessibility");
  await client.page.click('[aria-label="Font scale"] ::-p-text(125%)');
  await showSection(client.page, "Notifications");
  await (await client.page.waitForSelector('[aria-label="Mute greenhouse"]'))?.click();
  // Waits until the host reports the mute; stopping the client right after the click could come
  // before it is stored.
  await expect
    .poll(() => askHost(client.page, "getNotifPrefs"))
    .toMatchObject([{ channel_slug: "greenhouse", muted: 1 }]);
  await client.stop();

  client = await startClient({ engineUrl: engine.url, dataFolder: client.dataFolder });
  const { page } = client;
  await seesText(page, "1 muted");
  await openPreferences(page);
  expect(await isChecked(page, "rose")).toBe("true");
  await showSection(page, "Accessibility");
  expect(await isChecked(page, "125%")).toBe("true");
  // 18.75px is 15px at 125%, so the scale is checked on drawn text and not just on its control.
  expect(await page.$eval("h3", (title) => getComputedStyle(title).fontSize)).toBe("18.75px");
  await showSection(page, "Notifications");
  await expect.poll(() => isChecked(page, "Mute greenhouse")).toBe("true");
  expect(await isChecked(page, "Mute workshop")).toBe("false");

  const drawn = await page.evaluate(async () => {
    const paper = document.createElement("canvas").getContext("2d", { willReadFrequently: true });
    if (!paper) return null;
    const widthIn = async (name: string, text: string) => {
      // A font that cannot be had falls back to monospace. The made-up name gives the width of
      // that fallback, so four loaded fonts and the fallback make 5 different widths; a missing
      // font would share the fallback's width and leave 4.
      paper.font = `20px "${name}", monospace`;
      await document.fonts.load(paper.font, text);
      return paper.measureText(text).width;
    };
    const widths = new Set<number>();
    for (const name of ["Lato", "Inter", "Geist", "IBM Plex Sans", "no such font"])
      widths.add(await widthIn(name, "Station readings"));
    // Called for its effect: it loads the emoji font and leaves it set for the drawing below.
    await widthIn("Emoji", "👍");
    paper.fillText("👍", 0, 20);
    const { data } = paper.getImageData(0, 0, 30, 30);
    // Each pixel has four bytes: red, green, blue and alpha. Every fourth value is a red one, and
    // the value two places on is its blue. A black or grey glyph has both equal, so a difference
    // proves colour.
    const isColored = data.some((value, at) => at % 4 === 0 && value !== data[at + 2]);
    return { fonts: widths.size, isColored };
  });
  expect(drawn).toEqual({ fonts: 5, isColored: true });
});
