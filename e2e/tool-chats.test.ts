/*
 * One long scenario signs in, opens n8n with its address filled in, and then opens, uses and
 * closes the chat beside it. Tool and chat are separate tamberlyn-view elements over the page, so
 * the test measures their places and clicks by coordinates instead of looking for elements inside
 * them. The steps build on each other, down to the sign-out that must leave no partition folder.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { expect, test } from "vitest";
import { fill, freePort, signIn, signOut } from "./client";
import { eventually, Stage } from "./stage";

/**
 * Chosen before the stage exists, because the engine's options and the client's environment must
 * name the same port.
 */
const port = await freePort();
const stage = new Stage(
  { agentSpeed: 20, tools: { n8n: port } },
  { env: { N8N_BASE_URL: `http://127.0.0.1:${port}` } },
);

/** What lies over the page, the one on top last. */
const views = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll("tamberlyn-view")].map((view) => {
      // Distances from the right and bottom edges stay the same when the window is resized, so one
      // expected value serves before and after.
      const { right, bottom, width } = view.getBoundingClientRect();
      return { isChat: view.className === "card", right: innerWidth - right, bottom: innerHeight - bottom, width };
    }),
  );

test("the chat beside a tool stays in its corner, talks, and goes with the tool and its user", async () => {
  const { page, engine, client } = stage;
  const jonas = engine.people.find(({ name }) => name === "Jonas Ekdahl");
  await signIn(page, jonas?.email ?? "", jonas?.password ?? "");
  await page.locator('.rail [aria-label="Apps"]').click();
  await page.locator('[role="menuitem"] ::-p-text(n8n)').click();
  await page.locator('.tool-panel [aria-label="Sign-in"]').click();
  await fill(page, "input[name=address]", engine.tools.n8n ?? "");
  await page.keyboard.press("Enter");
  await page.waitForSelector(".tool-settings", { hidden: true });
  await page.locator(".tool-panel button ::-p-text(Ask AI)").click();
  const chat = { isChat: true, right: 16, bottom: 16, width: 380 };
  await eventually(async () => expect((await views(page)).at(-1)).toEqual(chat));
  expect(await views(page)).toHaveLength(2);
  await page.setViewport({ width: 900, height: 700 });
  await eventually(async () => expect((await views(page)).at(-1)).toEqual(chat));

  const talks = () =>
    page.evaluate(async (url) => {
      const { token } = await Reflect.get(globalThis, "qor").getAuth();
      const agent = "app-dev-tamberlyn-n8n-builder";
      const answer = await fetch(`${url}/api/conversations/agent/${agent}`, {
        headers: { Authorization: `Bearer ${token}` },
      });
      return (await answer.json()).conversations.length;
    }, stage.wire.url);
  // The whole attempt is repeated until the engine lists a conversation, so the text may be sent
  // more than once and the count is only required to exceed 0. In the 900 pixel wide window the
  // chat spans x from 504 to 884, which holds both this click and the one on its cross.
  await eventually(async () => {
    await page.mouse.click(700, 612);
    await page.keyboard.type("Build a workflow");
    await page.keyboard.press("Enter");
    expect(await talks()).toBeGreaterThan(0);
  });

  // Its own cross is heard in the main window too.
  await page.mouse.click(860, 184);
  await page.waitForSelector('.tool-panel button[aria-pressed="false"]');
  await eventually(async () => expect(await views(page)).toHaveLength(1));
  await page.locator(".tool-panel button ::-p-text(Ask AI)").click();
  await eventually(async () => expect(await views(page)).toHaveLength(2));
  await page.locator('.rail [aria-label="Home"]').click();
  await eventually(async () => expect(await views(page)).toEqual([]));
  await signOut(page);
  await eventually(() => expect(readdirSync(join(client.dataFolder, "partitions"))).toEqual([]));
});
