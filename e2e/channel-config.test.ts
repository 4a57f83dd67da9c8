/*
 * Writes a rule for a channel's agents, saves it and sees an agent answer by it, then creates a
 * scheduled task and runs it at once. One page goes through both halves, so the second relies on
 * the channel opened at the beginning. The role in `press` tells tabs from buttons.
 */
import { test } from "vitest";
import { seesText, signIn } from "./client";
import { Stage } from "./stage";
import { openChannel, write } from "./together-window";

const stage = new Stage({ agentSpeed: 100 });
/** Presses the control that a user would look for by its name. */
const press = (name: string, role = "button") =>
  stage.page.locator(`::-p-aria([name="${name}"][role="${role}"])`).click();

test("a channel's agents keep to what is written under Config, and work there by themselves", async () => {
  const { page, engine } = stage;
  const jonas = engine.people.find(({ name }) => name.startsWith("Jonas"));
  await signIn(page, jonas?.email ?? "", jonas?.password ?? "");
  await openChannel(page, "firmware");
  await press("Config", "tab");
  await page.locator('textarea[aria-label="CLAUDE.md"]').fill("Name the version first.");
  await press("Save");
  await seesText(page, "— v1");
  await press("Messages", "tab");
  await write(page, "@almanac what are the rules?");
  // The question lacks these words, so they have to come from the rule that was saved.
  await seesText(page, "Name the version first.");

  await press("Config", "tab");
  await press("Scheduled tasks", "tab");
  await page.locator(".config-new-task select").fill("agt_almanac");
  await page.locator(".config-new-task textarea").fill("who is on call?");
  await seesText(page, "Almanac will run this in #firmware (Daily");
  await press("Create task");
  // Spares the test the wait for the daily time.
  await press("Run now");
  await seesText(page, "Output appears in the channel.");
  await press("Messages", "tab");
  await seesText(page, "Tomasz is on call until Friday");
});
