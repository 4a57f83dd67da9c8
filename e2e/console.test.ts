/*
 * Goes through the life of accounts on the administrator's page: create, disable, delete. Changes
 * are awaited on the page first and then checked against the engine by `login`, which signs in
 * over HTTP apart from the browser. The counts follow from the two people at the start: 3 after
 * creating, 2 again after deleting.
 */
import { expect, test } from "vitest";
import { TestClient } from "../engine/test-client";
import { fill, seesText, signIn } from "./client";
import { eventually, Stage } from "./stage";

const person = (name: string) => ({
  name,
  email: `${name.toLowerCase()}@test.example`,
  password: `${name}'s password`,
});
const [ada, bo] = [person("Ada"), person("Bo")];
const stage = new Stage({
  isEmpty: true,
  extra: { people: [ada, bo], channels: [{ name: "lab", members: [ada.email] }] },
});

const press = (button: string) => stage.page.locator(`::-p-aria([name="${button}"])`).click();
/** The button of somebody's row. */
const pressInRow = (name: string, button: string) =>
  stage.page
    .locator(`::-p-xpath(//tr[contains(., "${name}")]//button[@aria-label="${button}" or . = "${button}"])`)
    .click();
const login = async ({ email, password }: typeof ada) =>
  (await new TestClient(stage.engine.url).post("/api/auth/login", { email, password })).status;

test("whoever has the administrator's secret keeps the accounts of the workspace", async () => {
  const { page, engine } = stage;
  await signIn(page, ada.email, ada.password);
  await seesText(page, ada.name);
  await page.evaluate(() => {
    location.hash = "#/console/users";
  });
  await fill(page, '[aria-label="Admin secret"]', engine.adminSecret);
  await page.keyboard.press("Enter");
  await seesText(page, "2 users");

  const cy = person("Cy");
  await press("Create User");
  // The dialog is filled without a click, so the focus must start in the name field and Tab must
  // lead on in this order.
  for (const text of [cy.name, cy.email, "short"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Tab");
  }
  await page.keyboard.press("Enter");
  await seesText(page, "A password needs at least 8 characters.");
  // Just the password is replaced; name and email must have stayed after the refusal.
  await fill(page, '[role="dialog"] input[type="password"]', cy.password);
  await page.keyboard.press("Enter");
  await seesText(page, "3 users");
  expect(await login(cy)).toBe(200);

  // The button that shows the state also switches it.
  await pressInRow("Bo", "active");
  await seesText(page, "disabled");
  expect(await login(bo)).toBe(403);

  await pressInRow("Cy", "Delete");
  await seesText(page, "Are you sure you want to delete this user?");
  await page.keyboard.press("Enter");
  await seesText(page, "2 users");
  // A deleted account gives 400, a disabled one 403 as above.
  expect(await login(cy)).toBe(400);
  // The keyboard goes on in the list, at what has taken the row's place.
  await eventually(async () =>
    expect(await page.evaluate(() => document.activeElement?.closest("tr")?.textContent)).toContain("Bo"),
  );
});
