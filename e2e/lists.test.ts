/*
 * Two people, Jonas and Ines, work on one list through two clients, and what one does has to
 * appear at the other. The test is one long story: a list made from a template, items added in its
 * table, two cells of one item edited at once, a column filled by an agent, then moves on the
 * board and in the calendar. Later steps build on earlier ones, so their order matters. `seesText`
 * and `eventually` do the waiting, because a change reaches the other window with a delay.
 */
import type { Page } from "puppeteer-core";
import { afterAll, expect, test } from "vitest";
import { type Client, forget, seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const stage = new Stage({ agentSpeed: 40 });
let other: Client | undefined;
afterAll(async () => {
  // `other` is still undefined if the test failed before its client had started.
  await other?.stop();
  if (other) forget(other);
});

async function enter(page: Page, name: string) {
  const person = stage.engine.people.find((known) => known.name.startsWith(name));
  if (!person) throw new Error(`${name} is missing`);
  await signIn(page, person.email, person.password);
  await page.locator('.rail [aria-label^="Channels"]').click();
  await page.locator(".sidebar ::-p-text(field-support)").click();
  await page.locator("[role=tab]::-p-text(Lists)").click();
}

const press = (page: Page, name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
const show = (page: Page, view: string) => page.locator(`[role=radio]::-p-text(${view})`).click();

async function drag(page: Page, from: string, to: string) {
  const middleOf = async (selector: string) => {
    const box = await (await page.waitForSelector(selector))?.boundingBox();
    if (!box) throw new Error(`${selector} is not on screen`);
    // A tall target is met at most 30 pixels below its top: a lane 400 high at 30, not at 200.
    return [box.x + box.width / 2, box.y + Math.min(box.height / 2, 30)] as const;
  };
  await page.mouse.move(...(await middleOf(from)));
  await page.mouse.down();
  // What is near an edge scrolls while something is carried there.
  for (let step = 0; step < 3; step++) await page.mouse.move(...(await middleOf(to)), { steps: 5 });
  await page.mouse.up();
}

/** Opens the cell of an item, in the table. */
async function openCell(page: Page, item: string, column: string) {
  // `findIndex` counts from 0 and XPath from 1, so a heading at index 2 becomes `*[3]`. The `*`
  // counts the row's own `th` along with its other cells. An unknown column gives -1 and thus
  // `*[0]`, which matches nothing.
  const place = await page.$$eval(
    "thead th",
    (heads, name) => heads.findIndex(({ textContent }) => textContent?.startsWith(name)),
    column,
  );
  await page.locator(`::-p-xpath(//tr[th[contains(., "${item}")]]/*[${place + 1}])`).click();
}

/**
 * Gives null while the item isn't in the calendar, which lets the caller's comparison fail and be
 * tried again.
 */
const dayOf = (page: Page, item: string) =>
  page.evaluate((title) => {
    const day = document.querySelector(`.list-day [title="${title}"]`)?.closest(".list-day");
    return day?.querySelector(".list-day-number")?.textContent ?? null;
  }, item);

test("two people plan the next month in a channel", async () => {
  const jonas = stage.page;
  other = await stage.start();
  const ines = other.page;
  await Promise.all([enter(jonas, "Jonas"), enter(ines, "Ines")]);

  // A list from a template opens as a calendar; the first ideas go into its table.
  await press(jonas, "New List");
  await jonas.locator(".list-templates ::-p-text(Content Calendar)").click();
  await jonas.locator('[aria-label="List name"]').fill("January");
  await jonas.keyboard.press("Enter");
  await seesText(ines, "January");
  for (const page of [jonas, ines]) {
    await page.locator(".shelf ::-p-text(January)").click();
    await show(page, "Table");
  }
  for (const idea of ["Frost letter", "Open day"]) {
    await press(jonas, "New item");
    await jonas.locator('.list-new [aria-label="Title"]').fill(idea);
    await jonas.keyboard.press("Enter");
    await seesText(ines, idea);
  }

  // Two columns of one item, at the same moment.
  await openCell(jonas, "Open day", "Link");
  await openCell(ines, "Open day", "Title");
  // Typing adds to the title that is already there, which gives "Open day for growers". If either
  // edit saved the whole item instead of its own cell, the other one could be lost.
  await Promise.all([jonas.keyboard.type("https://halmwetter.example/day"), ines.keyboard.type(" for growers")]);
  await Promise.all([jonas.keyboard.press("Enter"), ines.keyboard.press("Tab")]);
  for (const page of [jonas, ines]) {
    await seesText(page, "Open day for growers");
    await seesText(page, "https://halmwetter.example/day");
  }

  // An agent says what comes first.
  await press(jonas, "Columns");
  await jonas.locator('[aria-label="New column\'s name"]').fill("First step");
  await jonas.locator('[role=dialog] [aria-label="Type"]').fill("ai");
  await jonas.locator('[role=dialog] [aria-label="Agent"]').fill("almanac");
  await jonas.locator('[aria-label="Prompt"]').fill("In one sentence: what does {{Title}} need first?");
  await press(jonas, "Add Column");
  // The dialog is closed only after the column is listed, so that "Run" finds it.
  await jonas.waitForSelector("::-p-xpath(//li[contains(., 'First step')])");
  await jonas.keyboard.press("Escape");
  await press(jonas, "Run");
  await seesText(jonas, "Settle who does it");
  await seesText(ines, "Settle who does it");

  await show(jonas, "Board");
  await drag(jonas, '[aria-label="Frost letter"]', '.lane[aria-label="Letter"]');
  await eventually(async () =>
    expect(await jonas.$eval('.lane[aria-label="Letter"]', (lane) => lane.textContent)).toContain("Frost letter"),
  );

  // Each moves the letter once, and both see where it is.
  await Promise.all([show(jonas, "Calendar"), show(ines, "Calendar")]);
  // The second round swaps the roles, so a move has to travel in both directions: Jonas sets the
  // 10th, then Ines the 17th.
  for (const [mover, watcher, day] of [
    [jonas, ines, "10"],
    [ines, jonas, "17"],
  ] as const) {
    await drag(mover, '[title="Frost letter"]', `.list-day:not(.out)::-p-text(${day})`);
    await eventually(async () =>
      expect([await dayOf(mover, "Frost letter"), await dayOf(watcher, "Frost letter")]).toEqual([day, day]),
    );
  }
});
