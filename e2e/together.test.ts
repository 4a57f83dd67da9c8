/*
 * Two signed-in clients, Ada's and Ben's, share one engine, and a test typically acts in one
 * window and waits for the effect in the other. The pages, the engine and its data live for the
 * whole run, so the tests depend on their order: each starts from the channels, memberships and
 * messages that the earlier ones left behind. Setup ends with both people in greenhouse, which is
 * why the first test opens nothing. The last test stops the engine and starts it again.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, endAll, freePort, seesText, signIn, startClient } from "./client";
import {
  CHANNEL_BOX,
  choose,
  countOf,
  loses,
  messageWith,
  openChannel,
  pressOn,
  THREAD_BOX,
  type,
  write,
} from "./together-window";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const ben = { name: "Ben Oduya", email: "ben@test.example", password: "battery staple" };
/**
 * Harvest and accounts list only Ada, so Ben has to join the one and ask to be let into the other.
 * In almanac, reading 20 stands 280 messages before the last.
 */
const extra = {
  people: [ada, ben],
  channels: [
    { name: "greenhouse", messages: 3 },
    { name: "harvest", members: [ada.email] },
    { name: "accounts", members: [ada.email], isPrivate: true },
    { name: "almanac", messages: 300 },
  ],
};

const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
let port = 0;
let engine: RunningEngine;
let clients: Client[] = [];
let adas: Page;
let bens: Page;

/**
 * Reads the port when called, so it must run after beforeAll has set it. The restart in the last
 * test gets the same port and folder, so the open pages find the engine at its old address with
 * its old messages.
 */
const start = () => startEngine({ dataDir, port, quiet: true, agentSpeed: 20, extra });

beforeAll(async () => {
  port = await freePort();
  engine = await start();
  clients = await Promise.all([1, 2].map(() => startClient({ engineUrl: engine.url })));
  const [first, second] = clients;
  if (!first || !second) throw new Error("two windows are needed");
  [adas, bens] = [first.page, second.page];
  await Promise.all([signIn(adas, ada.email, ada.password), signIn(bens, ben.email, ben.password)]);
  await Promise.all([openChannel(adas, "greenhouse"), openChannel(bens, "greenhouse")]);
});

afterAll(() => endAll(clients, engine, dataDir));

test("what one person writes, changes and takes back, the other sees at once", async () => {
  // Left unsent, because the typing notice has to show before Enter is pressed.
  await type(adas, "Who opened the roof?");
  await seesText(bens, "Ada Lind is typing…");
  await adas.keyboard.press("Enter");
  const question = await messageWith(bens, "Who opened the roof?");

  await pressOn(question, "React with 👀");
  await adas.waitForSelector('[aria-label=":eyes: 1 reaction"]');
  await seesText(adas, "Read · 1");

  await pressOn(question, "Reply in thread");
  // The reply must stand in the channel too: messageWith looks for its row in .channel-messages,
  // not in the thread.
  await bens.locator(".also").click();
  await write(bens, "I did, for an hour", THREAD_BOX);
  await seesText(adas, "replied to a thread");
  await seesText(adas, "1 reply");

  const reply = await messageWith(bens, "I did, for an hour");
  await pressOn(reply, "More actions");
  await choose(bens, "Edit message");
  await bens.locator(".edit-box").fill("I did, for two hours");
  await bens.keyboard.press("Enter");
  await seesText(adas, "I did, for two hours");
  await seesText(adas, "(edited)");
});

test("a deleted message is gone for both, and a pinned one is marked for both", async () => {
  await write(adas, "This was for another channel");
  await write(adas, "Keep the roof shut below 4 °C");
  // The wait for a lost text succeeds at once on a page that never showed it, so Ben's page must
  // first have caught up with the later of the two messages.
  await messageWith(bens, "Keep the roof shut");
  await pressOn(await messageWith(adas, "This was for another channel"), "More actions");
  await choose(adas, "Delete message...");
  await adas.locator('[aria-label="Delete message?"] button::-p-text(Delete)').click();
  await loses(bens, "This was for another channel");

  await pressOn(await messageWith(adas, "Keep the roof shut"), "More actions");
  await choose(adas, "Pin message");
  await seesText(adas, "Pinned");
  await bens.locator('[role="tab"]::-p-text(Pins)').click();
  await seesText(bens, "Pinned by Ada Lind");
  await bens.locator('[role="tab"]::-p-text(Messages)').click();
});

test("a page that is loaded anew knows who is there", async () => {
  await seesText(adas, "2 online");
  await adas.reload();
  await openChannel(adas, "greenhouse");
  await seesText(adas, "2 online");
});

test("somebody who joins a channel can write in it at once, and is told of a mention elsewhere", async () => {
  await openChannel(adas, "harvest");
  // Not openChannel, which waits for an enabled text box; Ben gets one only after joining.
  await bens.locator(".sidebar .row ::-p-text(harvest)").click();
  await seesText(bens, "join to send messages");
  await bens.locator("button::-p-text(Join channel)").click();
  await write(bens, "Here I am");
  await messageWith(adas, "Here I am");

  // Ben leaves harvest so that the mention counts as unread there. Ada still has it open, so her
  // message goes to harvest.
  await openChannel(bens, "greenhouse");
  await write(adas, "@ben-oduya the crates are here");
  await bens.waitForSelector('.sidebar .row[aria-label^="harvest, 1 unread"]', { timeout: 20_000 });
});

test("an admin hears who asks to join, and whoever is let in can write at once and sees who reads it", async () => {
  // Selects the private channel by its slug through a window event, without needing a row in Ben's
  // sidebar.
  await bens.evaluate(() =>
    window.dispatchEvent(new CustomEvent("qor:select-channel", { detail: { slug: "accounts" } })),
  );
  await bens.locator("button::-p-text(Request to join)").click();
  await seesText(adas, "Ben Oduya asks to join #accounts");
  await adas.locator(".toast button").click();
  await adas.locator('[aria-label="1 person asks to join"]').click();
  await adas.locator("button::-p-text(Approve)").click();
  await write(bens, "Here are the receipts");
  await messageWith(adas, "Here are the receipts");
  await seesText(bens, "Read · 1");
});

test("what was said long ago is found, read in its place, and left again by scrolling", async () => {
  await openChannel(adas, "almanac");
  await adas.locator('[role="tab"]::-p-text(Search)').click();
  await adas.locator('[aria-label="Search messages"]').fill("Reading 20:");
  await adas.keyboard.press("Enter");
  await adas.locator(".search-result ::-p-text(13.3 °C)").click();
  await adas.waitForSelector(".channel-messages .found");
  // The colon keeps readings 120 to 129 from matching. Reading 12 stands eight before the one that
  // was found, so the messages around the result must be there as well.
  await messageWith(adas, "Reading 12:");
  await adas.locator(".new-messages button").click();
  await messageWith(adas, "Reading 300:");
});

test("a first direct message appears in the other's list, and what follows is told at once", async () => {
  await openChannel(bens, "greenhouse");
  await adas.locator('[aria-label="New message"]').click();
  await adas.locator("[role=dialog] .item ::-p-text(Ben Oduya)").click();
  await write(adas, "Have you got the key?");
  // The label is compared as a whole, so a count of 1 cannot pass for 2. Ben stays in greenhouse
  // and reads neither message, which lets the count grow.
  const isTold = (unread: number, timeout: number) =>
    bens.waitForSelector(`.sidebar .row[aria-label="Ada Lind, ${unread} unread"]`, { timeout });
  await isTold(1, 30_000);
  await write(adas, "To the shed");
  await isTold(2, 10_000);
});

test("an engine that stops and comes back is a short word at the top, and nothing is lost or doubled", async () => {
  await openChannel(adas, "greenhouse");
  await write(adas, "Before");
  await type(adas, "While it was ");
  await engine.close();
  await seesText(adas, "Reconnecting...");
  // Typed without clicking the box again, so the draft and the focus must both outlive the lost
  // connection for the two halves to become one message.
  await adas.keyboard.type("away");
  await adas.keyboard.press("Enter");
  await write(bens, "Me too");
  engine = await start();
  for (const page of [adas, bens]) {
    await messageWith(page, "While it was away");
    await messageWith(page, "Me too");
    await seesText(page, "online");
    // One occurrence splits the channel's text into two parts, which countOf turns into 1. A lost
    // message would give 0 and a doubled one 2.
    for (const text of ["Before", "While it was away", "Me too"]) expect(await countOf(page, text)).toBe(1);
  }
  expect(await adas.$eval(CHANNEL_BOX, (box) => box instanceof HTMLTextAreaElement && box.value)).toBe("");
});
