/*
 * Talks to the engine's agents through the real window: questions, choices, approvals, several
 * conversations and a broken line. Each test calls enter, which builds a fresh engine, a wire in
 * front of it and a client signed in through that wire, and registers their removal. After that,
 * openAgent picks the conversation and say writes into it, while the tests wait for text on the
 * page before they take the next step.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { expect, onTestFinished, test } from "vitest";
import { startEngine } from "../engine";
import { forget, seesText, signIn, startClient } from "./client";
import { press } from "./together-window";
import { startWire } from "./wire";

const BOX = ".agent-composer textarea";

async function say(page: Page, text: string): Promise<void> {
  // The keys go to whatever has the focus, so the box is clicked first; the locator waits until it
  // can be.
  await page.locator(BOX).click();
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
}

const openAgent = async (page: Page, name: string) => {
  await page.locator(`.sidebar .row ::-p-text(${name})`).click();
  // Without this wait, say could still write into the conversation that was open before.
  await page.waitForSelector(`[aria-label="Conversation with ${name}"]`);
};

/** Somebody new who has just signed in, with an engine of their own. */
async function enter() {
  const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  const person = { email: "ada@example.com", password: "long enough", name: "Ada Lind" };
  const engine = await startEngine({ dataDir, quiet: true, agentSpeed: 5, extra: { people: [person] } });
  const wire = await startWire(engine.url);
  const stage = { engine, wire, client: await startClient({ engineUrl: wire.url }) };
  // Runs when the test fails, too. It reads stage.client at the end instead of keeping the first
  // client, because a test may have put another in its place. The client goes first and the data
  // folder last, when nothing uses it any more.
  onTestFinished(async () => {
    await stage.client.stop();
    forget(stage.client);
    await wire.cut();
    await engine.close();
    rmSync(dataDir, { recursive: true, force: true });
  });
  await signIn(stage.client.page, person.email, person.password);
  return stage;
}

test("an agent answers, asks and is answered; the conversation is there when the program opens again", async () => {
  const stage = await enter();
  let { client } = stage;
  // Nothing is lost of what is typed before the agent's conversation is there.
  await client.page.locator(".sidebar .row ::-p-text(Almanac)").click();
  // Waits for the box alone and not for the conversation's label, as openAgent does, so that
  // typing begins as early as it can.
  await client.page.waitForSelector(BOX);
  await client.page.keyboard.type("Which stations read too warm last night?", { delay: 15 });
  expect(await client.page.$eval(BOX, (box) => (box instanceof HTMLTextAreaElement ? box.value : ""))).toBe(
    "Which stations read too warm last night?",
  );
  await client.page.keyboard.press("Enter");
  await seesText(client.page, "11 of 38 stations read too warm");
  await client.page.locator("button ::-p-text(Compare Neighbours)").click();
  await seesText(client.page, '"compared": 38');

  await client.page.waitForSelector(`[aria-label="Send message"]`);
  await say(client.page, "ask me where to begin");
  await client.page.locator(".ask button ::-p-text(One test station)").click();
  await seesText(client.page, "Good, one it is.");
  await say(client.page, "ask me again");
  // Left unanswered on purpose: the restart comes in between, and the answer is given to the new
  // client.
  await client.page.waitForSelector(".ask.waits");

  await client.stop();
  // The same data folder is why nobody signs in again here. This client speaks to the engine
  // directly, without the wire.
  client = await startClient({ engineUrl: stage.engine.url, dataFolder: client.dataFolder });
  // The clean-up stops whatever stands here; without this line the new client would go on running.
  stage.client = client;
  await openAgent(client.page, "Almanac");
  await seesText(client.page, "Good, one it is.");
  await seesText(client.page, "11 of 38 stations read too warm");
  // What the agent still waits for can be answered.
  await client.page.locator(".ask button ::-p-text(All 38)").click();
  await seesText(client.page, "Good, all it is.");

  // A conversation that has just begun is the open one: the chat ends with it.
  await client.page.locator(`[aria-label="New conversation"]`).click();
  await client.page.waitForFunction(() => !document.body.innerText.includes("Good, all it is."));
  // One that is left while its first reply is being written is in the list all the same.
  await say(client.page, "Count the stations");
  // Not by the pointer: the new row may come under it and be pressed instead.
  await client.page.$eval(`[data-convo-id][aria-label="Bot Chat"]`, (row) => row instanceof HTMLElement && row.click());
  // The row has to be there without being the current one, which shows that the conversation was
  // left and is listed all the same.
  await client.page.waitForSelector(`[data-convo-id][aria-label^="Count the stations"]:not([aria-current])`);

  await client.page.locator(`[aria-label="New conversation"]`).click();
  await say(client.page, "Never mind");
  // The pointer has to be over the row before its delete button can be clicked.
  await client.page.locator(`[data-convo-id][aria-current][aria-label="Never mind"]`).hover();
  await client.page.locator(`[aria-label="Delete Never mind"]`).click();
  await client.page.waitForSelector(`[role="alertdialog"]`);
  // The button went out of sight with the pointer.
  await client.page.mouse.move(700, 300);
  // Escape closes the question and the focus returns to the button that opened it. The Enter that
  // follows therefore presses that button again and brings the question back, this time to be
  // confirmed.
  expect(await press(client.page, "Escape")).toBe("Delete Never mind");
  await client.page.keyboard.press("Enter");
  await client.page.locator(`[role="alertdialog"] button ::-p-text(Delete)`).click();
  await client.page.waitForFunction(() => !document.body.innerText.includes("Never mind"));
});

test("however many agents wait for leave, everything else is answered", async () => {
  const { page } = (await enter()).client;
  await openAgent(page, "Dispatch");
  // As many as the browser has connections to an engine.
  for (let chats = 1; chats <= 6; chats++) {
    await say(page, "tell the growers");
    await seesText(page, "Awaiting an authorized approver");
    await page.locator(`[aria-label="New conversation"]`).click();
    // The old text has to be gone first, or the next round would find it and count a chat that
    // does not wait yet.
    await page.waitForFunction(() => !document.body.innerText.includes("Awaiting an authorized approver"));
  }
  // With six chats waiting, a client that held a connection for each would have none left for this
  // question.
  await openAgent(page, "Almanac");
  await say(page, "Which stations read too warm last night?");
  await seesText(page, "11 of 38 stations read too warm");
});

test("an answer whose line breaks arrives all the same, and nobody has to ask again", async () => {
  const { client, wire } = await enter();
  const { page } = client;
  await openAgent(page, "Almanac");
  await say(page, "take your time");
  // The space at the end matters: without it, "Station 20" would match as well. The line is thus
  // cut after the second station and long before the twentieth.
  await seesText(page, "Station 2 ");
  await wire.cut();
  await wire.mend();
  await seesText(page, "Waiting for Almanac’s answer…");
  await say(page, "And now?");
  await seesText(page, "Station 20 ");
  // Enter was pressed while the answer was still under way, so the new question stays in the box
  // instead of being sent or lost.
  expect(await page.$eval(BOX, (box) => (box instanceof HTMLTextAreaElement ? box.value : ""))).toBe("And now?");
  expect(await page.$$('[data-testid="turn-retry"]')).toEqual([]);
});
