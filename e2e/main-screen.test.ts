/*
 * Runs one client against an engine with one person and two channels, and checks that the main
 * screen can be used by keyboard alone and that the chosen look outlives a reload. `tabTo` moves
 * the focus, and `heading` waits until the screen's title has followed. The second test needs the
 * session that the first one opened.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, forget, seesText, signIn, startClient } from "./client";

let engine: RunningEngine;
let engineFolder: string;
let client: Client;

beforeAll(async () => {
  engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  const people = [{ email: "ada@example.com", password: "long enough", name: "Ada Lind" }];
  const channels = [{ name: "greenhouse", messages: 3 }, { name: "workshop" }];
  engine = await startEngine({ dataDir: engineFolder, quiet: true, isEmpty: true, extra: { people, channels } });
  client = await startClient({ engineUrl: engine.url });
});

afterAll(async () => {
  // If the setup failed halfway, the client or the engine is missing here. The folder goes last,
  // once the engine has let go of it.
  await client?.stop();
  if (client) forget(client);
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

/**
 * The `aria-label` comes before the text. With neither this gives "", not null, so that callers
 * can use `startsWith`.
 */
const focusedName = (page: Page) =>
  page.evaluate(() => {
    const focused = document.activeElement;
    return focused?.getAttribute("aria-label") ?? focused?.textContent?.trim() ?? "";
  });

/** Walks with Tab as far as it takes. */
async function tabTo(page: Page, name: string): Promise<void> {
  const passed: string[] = [];
  // Eighty steps bound the walk, since Tab can go round without end; the names it passed then tell
  // where it went.
  for (let step = 0; step < 80; step++) {
    await page.keyboard.press("Tab");
    const focused = await focusedName(page);
    if (focused.startsWith(name)) return;
    passed.push(focused);
  }
  throw new Error(`Tab does not reach "${name}", only ${passed.join(" | ")}`);
}

const heading = (page: Page, text: string) =>
  page.waitForFunction(
    (wanted: string) => document.querySelector(".screen-head .head-title")?.textContent?.includes(wanted),
    {},
    text,
  );

test("signing in leads to the main screen, which the keyboard alone can use", async () => {
  const { page } = client;
  await signIn(page, "ada@example.com", "long enough");
  await seesText(page, "greenhouse");
  await heading(page, "Ossen");

  await tabTo(page, "greenhouse");
  await page.keyboard.press("Enter");
  await heading(page, "greenhouse");
  await tabTo(page, "workshop");
  await page.keyboard.press("Space");
  await heading(page, "workshop");

  // Steps back through the visited screens, which are Ossen, greenhouse and workshop. Two steps
  // lead to Ossen, and "Forward" leads from there to greenhouse.
  const goBack = async () => {
    await page.keyboard.down("Alt");
    await page.keyboard.press("ArrowLeft");
    await page.keyboard.up("Alt");
  };
  await goBack();
  await heading(page, "greenhouse");
  await goBack();
  await heading(page, "Ossen");
  // Ossen's message box has the focus now, and there the keys are for the caret.
  await tabTo(page, "Forward");
  await page.keyboard.press("Enter");
  await heading(page, "greenhouse");

  await page.focus(".tq-tb-avatar");
  await page.keyboard.press("Enter");
  await page.waitForSelector('[role="menu"][aria-label="Account"]');
  await page.keyboard.press("Escape");
  // Closing the menu has to give the focus back to the button that opened it, or whoever uses the
  // keyboard loses their place.
  expect(await focusedName(page)).toBe("Ada Lind — account, online");
});

test("the choice between the looks is kept", async () => {
  const { page } = client;
  await page.click('[aria-label="Theme"]');
  await page.locator("button::-p-text(Back to Classic)").click();
  await seesText(page, "Agent Platform");
  await page.reload();
  await seesText(page, "Agent Platform");
  await page.click('button[title="New look"]');
  await seesText(page, "Team Workspace");
});
