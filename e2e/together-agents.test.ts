/*
 * Lets two people watch the same agents from two clients on one engine, and checks that what one
 * of them does shows up at the other's. Both clients are signed in and stand in the same channel
 * before the first test. The tests share these pages and run in order, so each starts in the
 * channel that the one before it left open.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, endAll, seesText, signIn, startClient } from "./client";
import { clickIn, findWith, loses, messageWith, openChannel, pressOn, THREAD_BOX, write } from "./together-window";

const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
let engine: RunningEngine;
/**
 * A client is added before its sign-in, so that endAll still gets it when the sign-in fails.
 */
let clients: Client[] = [];
/** Only he may approve what leaves the computer. */
let jonas: Page;
let ines: Page;

/**
 * Both calls run at once. The list is read and replaced in one step after the await, so neither
 * loses the other's client.
 */
const enter = async (name: string) => {
  const person = engine.people.find((one) => one.name === name);
  const client = await startClient({ engineUrl: engine.url });
  clients = [...clients, client];
  await signIn(client.page, person?.email ?? "", person?.password ?? "");
  await openChannel(client.page, "frost-alerts");
  return client.page;
};

beforeAll(async () => {
  engine = await startEngine({ dataDir, quiet: true, agentSpeed: 5 });
  [jonas, ines] = await Promise.all([enter("Jonas Ekdahl"), enter("Ines Haverkamp")]);
});

// The arrow function reads the variables when the tests are over; passed directly, they would
// still be unset.
afterAll(() => endAll(clients, engine, dataDir));

const press = (page: Page, label: string) => page.locator(`button::-p-text(${label})`).click();

test("an agent is seen at work by everybody, and its answer by whoever comes later", async () => {
  // Jonas stays and watches the agent work. Ines leaves the channel and returns, so her page has
  // to build the answer up again, and both must end with the same text and no sign of work.
  await write(ines, "@almanac which stations read too warm?");
  await seesText(jonas, "Calling compare_neighbours...");
  await openChannel(ines, "office");
  await openChannel(ines, "frost-alerts");
  for (const page of [ines, jonas]) {
    await messageWith(page, "22 Sonnenuhr, upper terrace");
    await loses(page, "is working…");
  }
});

test("a question waits for one answer, and everybody sees whose it was", async () => {
  await write(jonas, "@almanac ask me");
  await seesText(ines, "Which stations first?");
  await seesText(ines, "waiting for your answer");
  // Nothing on the screen keeps the processor busy until somebody comes back.
  const moving = () =>
    document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().iterations === Infinity).length;
  // The function is sent to the page as text and runs there, so it can use nothing from this
  // module. It counts animations without an end; polling gives those of the earlier work time to
  // stop.
  await expect.poll(() => ines.evaluate(moving)).toBe(0);
  // Jonas put the agent to work, yet Ines answers: the question is open to both, and his page
  // names her.
  await press(ines, "One test station");
  await seesText(jonas, "Ines Haverkamp answered: One test station");
  await messageWith(jonas, "Good, one it is.");
});

test("what leaves the computer goes out once an administrator allows it", async () => {
  await write(ines, "@dispatch tell the growers");
  // Another one has been waiting since the morning.
  const approval = await findWith(jonas, "[data-approval-id]", "Expires in 60 min");
  // Clicked inside the one approval that was found by its remaining time, since a button looked up
  // on the whole page could belong to the other that waits.
  await clickIn(approval, "button::-p-text(Allow once)");
  await messageWith(ines, "All 14 growers have the message.");
});

test("an agent that is asked in a thread answers there, and stops when it is told to", async () => {
  await pressOn(await messageWith(ines, "Two lost buds on the lowest rows."), "Reply in thread");
  await write(ines, "@almanac take your time", THREAD_BOX);
  await seesText(ines, "Station 1 is checked.");
  // Pressed after the first station is reported, so that the agent is in the middle of its work.
  await press(ines, "Stop");
  await loses(ines, "is working…");
});

test("a coding agent still asks for leave when its channel is opened again", async () => {
  await openChannel(jonas, "firmware");
  await write(jonas, "@solder run the tests");
  await seesText(jonas, "npm test -- offset");
  // Leaving and coming back makes the page show the request afresh; the button pressed below is
  // the one from the second opening.
  await openChannel(jonas, "office");
  await openChannel(jonas, "firmware");
  await jonas.locator('[data-action-location="local"] button::-p-text(Allow once)').click();
  await messageWith(jonas, "All 212 tests pass.");
});
