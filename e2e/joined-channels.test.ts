import { expect, test } from "vitest";
import { seesText, signIn } from "./client";
import { Stage } from "./stage";

const stage = new Stage({ tools: { telegram: 0, slack: 0 } });

/** Presses what a user would look for by its words. */
const press = (words: string) => stage.page.locator(`::-p-text(${words})`).click();
const send = (address: string, body: object) =>
  fetch(address, { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) });

test("what outside systems and people in Telegram write stands in the channel, and they read what is written there", async () => {
  const { page, engine } = stage;
  const [jonas] = engine.people;
  await signIn(page, jonas?.email ?? "", jonas?.password ?? "");
  await page.locator('.sidebar .row ::-p-text("frost-alerts")').click();
  await page.locator('[role="tab"]::-p-text("Connectors")').click();
  await press("New Connector");
  await page.locator('[placeholder="Connector name..."]').fill("Hail radar");
  await page.keyboard.press("Enter");
  await seesText(page, "Webhook address — copy now");
  // The address carries its token, so it is all that a sender needs.
  const address = await page.$eval(".shown-once code", (code) => code.textContent ?? "");
  // Replaces everything from the token on and keeps the rest, so the 401 is due to the token and
  // not to a wrong path.
  expect((await send(address.replace(/token=.*/, "token=guess"), { message: "let me in" })).status).toBe(401);
  expect((await send(address, { message: "Hail at 16:00" })).status).toBe(200);

  await page.locator('[role="tab"]::-p-text("Messages")').click();
  await seesText(page, "Hail radar: Hail at 16:00");
  const telegram = engine.tools.telegram ?? "";
  await send(`${telegram}/write`, { room: "-1002218840017", author: "Marta", text: "The nets are closed" });
  await seesText(page, "Marta: The nets are closed");
  // Accepts either kind of text field, whichever the composer uses.
  await page.locator(".composer textarea, .composer [contenteditable]").click();
  await page.keyboard.type("Well done");
  await page.keyboard.press("Enter");
  await expect
    .poll(async () => JSON.stringify(await (await fetch(`${telegram}/state`)).json()), { timeout: 15_000 })
    .toContain(`${jonas?.name}: Well done`);
});
