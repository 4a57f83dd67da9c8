import { expect, test } from "vitest";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const stage = new Stage({ agentSpeed: 40 });

const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"])`).click();
const openTab = (name: string) => stage.page.locator(`[role=tab]::-p-text(${name})`).click();

/** The keys of the tasks in a lane. */
const tasksIn = (lane: string) =>
  stage.page.$$eval(`.lane[aria-label="${lane}"] .board-key`, (keys) => keys.map(({ textContent }) => textContent));

async function middleOf(selector: string) {
  const box = await (await stage.page.waitForSelector(selector))?.boundingBox();
  if (!box) throw new Error(`${selector} is not on screen`);
  return { x: box.x + box.width / 2, y: box.y + 30 };
}

test("a request becomes a task, is carried over the board, and is still there after a reload", async () => {
  const { page, engine } = stage;
  const jonas = engine.people.find(({ name }) => name.startsWith("Jonas"));
  if (!jonas) throw new Error("Jonas is missing");
  await signIn(page, jonas.email, jonas.password);
  await page.locator('.rail [aria-label^="Crewline"]').click();
  await seesText(page, "In work");

  // With the mouse, then on with the keyboard.
  const card = '[aria-label="Open task TASK-231"]';
  const [from, to] = [await middleOf(card), await middleOf('.lane[aria-label="Waiting outside"]')];
  // Busy for a moment, the page hears of moves and release at once.
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.evaluate("void setTimeout(() => { for (const end = Date.now() + 500; Date.now() < end; ); })");
  const pointer = await page.createCDPSession();
  const at = { x: to.x, y: to.y + 100, button: "left", buttons: 1 } as const;
  await Promise.all([
    ...[from.x + 20, to.x].map((x) => pointer.send("Input.dispatchMouseEvent", { type: "mouseMoved", ...at, x })),
    pointer.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...at, clickCount: 1 }),
  ]);
  await eventually(async () => expect(await tasksIn("Waiting outside")).toContain("TASK-231"));
  await page.focus(card);
  await page.keyboard.press("m");
  await seesText(page, "Over Waiting outside.");
  await page.keyboard.press("ArrowRight");
  await seesText(page, "Over Review.");
  await page.keyboard.press("Enter");
  await seesText(page, "is now in Review.");
  await eventually(async () => expect(await tasksIn("Review")).toContain("TASK-231"));

  await openTab("Triage");
  await seesText(page, "Station 22 is silent again");
  await page.locator("::-p-xpath(//li[contains(., 'Station 22 is silent')]//button[text()='Accept'])").click();
  await page.locator("[role=dialog] button[type=submit]").click();
  await eventually(async () =>
    expect(await page.$eval(".triage-list", (list) => list.textContent)).not.toContain("22"),
  );

  await openTab("Forms");
  await press("Preview");
  await page.locator("[role=dialog] input").fill("Station 9");
  await page.locator("[role=dialog] select").fill("Silent");
  await press("Submit");
  await seesText(page, "A task was created from this submission");
  await page.keyboard.press("Escape");

  await page.reload();
  await page.locator('.rail [aria-label^="Crewline"]').click();
  await seesText(page, "Station 22 is silent again");
  expect(await tasksIn("Review")).toContain("TASK-231");
});
