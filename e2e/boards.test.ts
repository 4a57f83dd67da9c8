/*
 * Walks the work board, its triage list and its forms in one client page, by mouse, keyboard and
 * clicks on tabs. Both tests share the page and engine of a single `stage`, and the second needs
 * the first: it neither signs in nor opens the app again. Page changes are awaited through
 * `seesText`, selectors or `eventually`, while plain `expect` calls stand where an earlier wait
 * has settled the state.
 */
import { expect, test } from "vitest";
import { askHost, seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const stage = new Stage({ agentSpeed: 40 });

const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"])`).click();
const openTab = (name: string) => stage.page.locator(`[role=tab]::-p-text(${name})`).click();

/** The keys of the tasks in a lane. */
const tasksIn = (lane: string) =>
  stage.page.$$eval(`.lane[aria-label="${lane}"] .board-key`, (keys) => keys.map(({ textContent }) => textContent));

/**
 * The point lies in the middle across but just 30 pixels below the upper edge, so it stays near
 * the top of a tall lane. A box at x 400, y 100 that is 280 wide gives 540 and 130.
 */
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
  // `void` and the timer let this call return without waiting for the loop, which then blocks the
  // page for 500 ms while the pointer events are sent.
  await page.evaluate("void setTimeout(() => { for (const end = Date.now() + 500; Date.now() < end; ); })");
  const pointer = await page.createCDPSession();
  const at = { x: to.x, y: to.y + 100, button: "left", buttons: 1 } as const;
  // The three events are sent without awaiting one another, which awaited mouse calls would not
  // do. `x` follows the spread and so replaces the one in `at`: the first move goes 20 pixels, the
  // second to the lane.
  await Promise.all([
    ...[from.x + 20, to.x].map((x) => pointer.send("Input.dispatchMouseEvent", { type: "mouseMoved", ...at, x })),
    pointer.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...at, clickCount: 1 }),
  ]);
  await eventually(async () => expect(await tasksIn("Waiting outside")).toContain("TASK-231"));
  await page.focus(card);
  await page.keyboard.press("m");
  await seesText(page, "Over Waiting outside.");
  // A card that was just taken up hears keys from the next turn on.
  await page.evaluate("new Promise((resolve) => setTimeout(resolve))");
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

  // The chosen tab has to survive the reload, and the board is then filled by a page that has kept
  // nothing in memory.
  await page.reload();
  await page.waitForSelector("[role=tab][aria-selected=true]::-p-text(Forms)");
  await openTab("Board");
  await seesText(page, "Station 22 is silent again");
  expect(await tasksIn("Review")).toContain("TASK-231");
});

test("a long form is laid out as it comes into view, also where an answer lacks at its end", async () => {
  const { page, engine } = stage;
  const options = Array.from({ length: 300 }, (_, at) => ({ id: `${at}`, label: `Station ${at}`, value: `${at}` }));
  const lines = Array.from({ length: 150 }, (_, at) => ({ id: `${at}`, type: "text", label: `Reading ${at}` }));
  const fields = [
    { id: "stations", type: "multi_select", label: "Stations", options },
    ...lines,
    { id: "name", type: "text", label: "Your name", required: true },
  ];
  const auth = await askHost(page, "getAuth");
  await fetch(`${engine.url}/api/crewline/forms`, {
    method: "POST",
    headers: { Authorization: `Bearer ${auth?.token}` },
    body: JSON.stringify({ name: "Yearly round", fields }),
  });
  await openTab("Forms");
  await page.locator("::-p-xpath(//li[contains(., 'Yearly round')]//button[text()='Preview'])").click();
  // With `contentVisibilityAuto`, `checkVisibility` is false for an element whose rendering
  // `content-visibility: auto` skips, so this counts what the browser has really laid out.
  const laidOut = (selector: string) =>
    page.$$eval(selector, (all) => all.filter((one) => one.checkVisibility({ contentVisibilityAuto: true })).length);
  // The lower bound is awaited first, since an empty dialog would pass the upper bounds too. Those
  // are half of the 300 options and half of the 150 text fields.
  await eventually(async () => expect(await laidOut("[role=dialog] [type=checkbox]")).toBeGreaterThan(5));
  expect(await laidOut("[role=dialog] [type=checkbox]")).toBeLessThan(150);
  expect(await laidOut("[role=dialog] [data-field] .field")).toBeLessThan(75);

  await press("Submit");
  await seesText(page, "Your name is required");
  // Nothing is clicked before typing: the name reaches the last field only if the refused
  // submission has put the focus there.
  await page.keyboard.type("Jonas");
  await page.keyboard.press("Enter");
  await seesText(page, "Submission received");
});
