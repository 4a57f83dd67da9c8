/*
 * One window is used by Ada and then by Bo, to see that nothing of hers is left for him. Ada gives
 * two tools their addresses, switches between them, and takes over an agent's browser before
 * handing it back. After the change of user the same conversation and the same tool settings are
 * opened again and must show neither her browser nor her wiki address.
 */
import type { Page } from "puppeteer-core";
import { expect, test } from "vitest";
import { fill, seesText, signIn, signOut } from "./client";
import { eventually, Stage } from "./stage";

const ada = { email: "ada@example.com", password: "long enough", name: "Ada Lind", role: "admin" } as const;
const bo = { email: "bo@example.com", password: "long enough", name: "Bo Varga" };
const stage = new Stage({ agentSpeed: 20, extra: { people: [ada, bo] }, tools: { wiki: 0, loomcart: 0 } });

const views = (page: Page) => page.evaluate(() => document.querySelectorAll("tamberlyn-view").length);
const openApp = async (page: Page, name: string) => {
  await page.locator('.rail [aria-label="Apps"]').click();
  await page.locator(`[role="menuitem"] ::-p-text(${name})`).click();
  await page.waitForSelector(".tool-panel");
};

test("tools open in the window, an agent's browser is taken over, and the next person finds none of it", async () => {
  const { page } = stage;
  const { wiki = "", loomcart = "" } = stage.engine.tools;
  await signIn(page, ada.email, ada.password);
  for (const [name, address] of [
    ["Wiki", wiki],
    ["Loomcart", loomcart],
  ] as const) {
    await openApp(page, name);
    await page.locator('.tool-panel [aria-label="Sign-in"]').click();
    await fill(page, "input[name=address]", address);
    await page.keyboard.press("Enter");
    // Both facts are polled together: the settings have closed and exactly one view remains. In
    // the second round this means that Loomcart's view has taken the place of the Wiki's.
    await eventually(async () => expect([await page.$(".tool-settings"), await views(page)]).toEqual([null, 1]));
  }
  // The one that stood there before is there again at once.
  await openApp(page, "Wiki");
  // No address is entered this time, so the view can only come from what was saved in the first
  // round.
  await eventually(async () => expect(await views(page)).toBe(1));

  await page.locator('.rail [aria-label="Home"]').click();
  await eventually(async () => expect(await views(page)).toBe(0));
  await page.locator(".sidebar .row ::-p-text(Porter)").click();
  await page.waitForSelector(`[aria-label="Conversation with Porter"]`);
  await page.locator(".agent-composer textarea").click();
  await page.keyboard.type("look at the shop");
  await page.keyboard.press("Enter");
  await page.locator(".cloud button ::-p-text(Take control)").click();
  await page.locator(".cloud .ask button ::-p-text(Allow once)").click();
  await page.waitForSelector('[aria-label="Cloud browser, you have control"]');
  await page.locator(".cloud button ::-p-text(Hand back)").click();
  await seesText(page, "Agent is browsing");

  await signOut(page);
  await signIn(page, bo.email, bo.password);
  await page.locator(".sidebar .row ::-p-text(Porter)").click();
  await page.waitForSelector(`[aria-label="Conversation with Porter"]`);
  // This lookup does not wait, so the conversation has to be on the page before the absence of the
  // browser says anything.
  expect(await page.$(".cloud")).toBeNull();
  await openApp(page, "Wiki");
  await page.locator('.tool-panel [aria-label="Sign-in"]').click();
  await page.waitForSelector("input[name=address]");
  expect(await page.$eval("input[name=address]", (field) => field.getAttribute("value"))).not.toBe(wiki);
  await page.locator('.rail [aria-label="Home"]').click();
  await signOut(page);
});
