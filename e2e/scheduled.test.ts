/*
 * Schedules a task through the page, lets the engine's time run past its hour and follows the one
 * run that results. The run is opened while it is under way, taken over and handed back, and its
 * file is read once the time has passed.
 */
import { expect, test } from "vitest";
import { seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const hour = 60 * 60_000;
const stage = new Stage({ agentSpeed: 40 });

/** Presses the control that a user would look for by its name. */
const press = (name: string) => stage.page.locator(`::-p-aria([name="${name}"])`).click();

test("a task comes at its hour, its run is watched, taken over and handed back, and its result can be read", async () => {
  const { page, engine } = stage;
  const ines = engine.people.find(({ name }) => name.startsWith("Ines"));
  if (!ines) throw new Error("Ines is missing");
  await signIn(page, ines.email, ines.password);
  await seesText(page, "Ines Haverkamp");

  await press("Scheduled");
  await seesText(page, "No scheduled tasks yet");
  await press("New task");
  await page.locator("textarea").fill("Keep a night watch over all stations");
  await page.locator("select").fill("agt_almanac");
  await page.locator('[placeholder="Every weekday at 9am"]').fill("in 2 hours");
  await press("Review");
  await seesText(page, "No standing permissions requested");
  await press("Schedule it");
  await seesText(page, "No runs yet. The first run will appear here.");

  // The task is due in 2 hours, so 3 hours reach past its start. The promise is kept and not
  // awaited here, because the steps below need the run while it is still going on.
  const isOver = engine.passTime(3 * hour);
  await eventually(async () => {
    // As when the user comes back to the window.
    await page.evaluate(() => window.dispatchEvent(new Event("focus")));
    await seesText(page, "Running", 500);
  });
  await page.locator(".scheduled-run").click();
  await press("Open full result");
  await press("Take control");
  await seesText(page, "Nothing it does runs until control is handed back.");
  await press("Hand back");
  await seesText(page, "Hand-back pending");

  // From here on the whole span has passed, so the finished run can be expected after a refresh.
  await isOver;
  await press("Refresh");
  await seesText(page, "6/6 steps");
  await page.locator(".run-file").click();
  await seesText(page, "All 38 stations answered.");
  await page.keyboard.press("Escape");
  await press("Back");
  await seesText(page, "Succeeded");
  // A task set for "in 2 hours" runs once, so the 3 hours must leave one run and no second.
  expect(await page.$$(".scheduled-run")).toHaveLength(1);
});
