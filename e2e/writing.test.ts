/*
 * Checks that drafts, chosen pictures and messages not yet sent survive crashes, reloads, broken
 * lines, a full storage and a change of person. One engine, one wire and one client serve all
 * tests; the client knows only the wire's address, so a test can stall or cut the line between
 * them. A test that ends the program starts it again on the same data folder and puts the new one
 * into `client`. The tests run in order and partly build on messages that earlier ones have sent.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, forget, seesText, signIn, signOut, startClient } from "./client";
import {
  CHANNEL_BOX,
  choose,
  countOf,
  messageWith,
  openChannel,
  pressOn,
  THREAD_BOX,
  textIn,
  type,
  write,
} from "./together-window";
import { startWire, type Wire } from "./wire";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const ben = { name: "Ben Oduya", email: "ben@test.example", password: "battery staple" };

/**
 * Engines started one after the other share this folder, so accounts and messages outlive a
 * restart. It is removed last, when the engine has closed.
 */
const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
let engine: RunningEngine;
let wire: Wire;
let client: Client;
const clients: Client[] = [];

/**
 * Port 0 takes any free port. A restart has to pass the old port instead, because the wire keeps
 * sending to the address it was started with.
 */
const start = (port = 0) =>
  startEngine({
    dataDir,
    port,
    isEmpty: true,
    quiet: true,
    extra: { people: [ada, ben], channels: [{ name: "greenhouse" }, { name: "harvest" }] },
  });

// The order is fixed: the wire needs the engine's address, and the client needs the wire's.
beforeAll(async () => {
  engine = await start();
  wire = await startWire(engine.url);
  client = await startClient({ engineUrl: wire.url });
  clients.push(client);
  await signIn(client.page, ada.email, ada.password);
});

/**
 * The last three messages are enough to compare, as the channel still holds those of earlier
 * tests.
 */
const shownTexts = async (page: Client["page"]) =>
  (await page.$$eval(".channel-messages .msg .text", (rows) => rows.map((row) => row.textContent))).slice(-3);

async function choosePicture(page: Client["page"]): Promise<void> {
  const chooser = await page.waitForSelector('.composer input[type="file"]');
  await chooser?.uploadFile(join(import.meta.dirname, "../docs/main-screen.png"));
  // The preview shows that the page has taken the picture.
  await page.waitForSelector(".composer img");
}

/** Each test begins with an empty box. */
beforeEach(async () => {
  // The channel is opened first, since the test before may have ended in another one, and drafts
  // belong to their channel.
  await openChannel(client.page, "greenhouse");
  await client.page.locator(CHANNEL_BOX).fill("");
});

afterAll(async () => {
  // Anything here may be missing if the start failed halfway, hence the question marks.
  await client?.stop();
  if (client) forget(client);
  await wire?.cut();
  await engine?.close();
  rmSync(dataDir, { recursive: true, force: true });
});

test("what is half written waits in its channel, a changed message as well", async () => {
  const { page } = client;
  await write(page, "The fans run at night");
  const message = await messageWith(page, "The fans run at night");
  await type(page, "And who pays");
  await pressOn(message, "More actions");
  await choose(page, "Edit message");
  await page.locator(".edit-box").fill("The fans run at night only");
  await openChannel(page, "harvest");
  // The other channel shows neither the draft nor the edit.
  expect(await textIn(page)).toBe("");
  await openChannel(page, "greenhouse");
  expect(await textIn(page)).toBe("And who pays");
  await page.waitForSelector(".edit-box");
  expect(await textIn(page, ".edit-box")).toBe("The fans run at night only");
  await page.locator(".edit-box").click();
  await page.keyboard.press("Enter");
  await seesText(page, "(edited)");
});

test("a program that is killed has what was typed when it starts again, and sends what was on its way", async () => {
  await type(client.page, "And who pays for this?");
  // Stalled before Enter, so the message leaves the box but cannot reach the engine.
  wire.stall();
  await client.page.keyboard.press("Enter");
  await type(client.page, "Nobody answers");
  await choosePicture(client.page);
  // A killed program saves nothing on its way out; whatever is to survive must be stored by the
  // end of this half second.
  await sleep(500);
  await client.crash();
  // Cutting drops the stalled connections with what they still hold. With `mend` alone, those
  // bytes could yet reach the engine. The port stays the same, so `wire.url` remains valid.
  await wire.cut();
  await wire.mend();
  client = await startClient({ engineUrl: wire.url, dataFolder: client.dataFolder });
  clients[0] = client;
  await openChannel(client.page, "greenhouse");
  expect(await textIn(client.page)).toBe("Nobody answers");
  // Proves that the picture came back, since the click needs its button, and leaves the box
  // without it for the next test.
  await client.page.locator('[aria-label="Remove main-screen.png"]').click();
  await messageWith(client.page, "And who pays for this?");
  await seesText(client.page, "1 online");
  // Counted once the client is online again: the message was sent before the crash and again after
  // it, but may appear once.
  expect(await countOf(client.page, "And who pays for this?")).toBe(1);
});

test.each(["F5", "quitting"])("pictures that were chosen right before %s are in the draft again", async (end) => {
  const chooser = await client.page.waitForSelector('.composer input[type="file"]');
  const picture = join(import.meta.dirname, "../docs/main-screen.png");
  // Eight pictures at once, and no wait for their previews, so the end comes while they are still
  // being taken in.
  await chooser?.uploadFile(...Array.from({ length: 8 }, () => picture));
  // The wait for the navigation starts together with the key press, or a quick reload could be
  // over before anyone listens.
  if (end === "F5") await Promise.all([client.page.waitForNavigation(), client.page.keyboard.press(end)]);
  else {
    await client.stop();
    client = await startClient({ engineUrl: wire.url, dataFolder: client.dataFolder });
    clients[0] = client;
  }
  await openChannel(client.page, "greenhouse");
  // Eight clicks need eight pictures; with one missing, the locator would run out of time.
  for (let left = 8; left; left--) await client.page.locator('[aria-label="Remove main-screen.png"]').click();
});

test("on a slow line one can write on, and everything arrives once and in order", async () => {
  const { page } = client;
  wire.stall();
  const texts = ["Slow", "but", "sure"].map((word) => `${word} it goes`);
  for (const text of texts) await write(page, text);
  // All three are still waiting, so none has slipped through the stalled line.
  await page.waitForSelector('[title="3 sending"]');
  // After a stall the server is still there, so this resumes the same connections and opens
  // nothing new.
  await wire.mend();
  await page.waitForSelector('[title="3 sending"]', { hidden: true });
  // After a reload the list no longer rests on what the page had in memory.
  await page.reload();
  await openChannel(page, "greenhouse");
  await messageWith(page, "sure it goes");
  // A message that arrived twice would push "Slow it goes" out of the last three.
  expect(await shownTexts(page)).toEqual(texts);
});

test("what is written offline outlives the program and goes out by itself, in order, a picture with its text", async () => {
  const { page } = client;
  // This message comes from the test with the killed program.
  await pressOn(await messageWith(page, "And who pays for this?"), "Reply in thread");
  await seesText(page, "No replies yet");
  await wire.cut();
  // Writing begins when the page has noticed the loss, so all that follows is written offline.
  await seesText(page, "Reconnecting...");
  // With this ticked the reply also appears in the channel, which is why it counts among the three
  // texts below.
  await page.locator(".also").click();
  await write(page, "The growers do", THREAD_BOX);
  await choosePicture(page);
  await write(page, "Look at this");
  await write(page, "Written last");
  await client.crash();
  client = await startClient({ engineUrl: wire.url, dataFolder: client.dataFolder });
  clients[0] = client;
  // The line returns after the program has started, so it begins offline and has to send without
  // anybody's help.
  await wire.mend();
  await openChannel(client.page, "greenhouse");
  await seesText(client.page, "replied to a thread");
  // An address on the engine shows that the picture was uploaded and is not just a local preview.
  await client.page.waitForSelector('.msg img[src*="/api/channels/attachment/"]');
  await client.page.waitForSelector("[data-send]", { hidden: true });
  expect(await shownTexts(client.page)).toEqual(["The growers do", "Look at this", "Written last"]);
});

test("a list of thousands of names with unseen signs around them is pasted at once, and whole", async () => {
  const { page } = client;
  const names = Array.from({ length: 4000 }, (_, row) => `\u2068Grower ${row}\u2069`);
  await page.focus(CHANNEL_BOX);
  const begin = performance.now();
  await page.keyboard.sendCharacter(names.join("\n"));
  expect(await textIn(page)).toBe(names.join("\n").replace(/[\u2068\u2069]/g, ""));
  // It takes a tenth of a second; typed line by line it would be a minute.
  expect(performance.now() - begin).toBeLessThan(10_000);
});

test("a full storage does not stand in the way of writing", async () => {
  const { page } = client;
  await page.evaluate(() => {
    // Fills the storage with pieces of 4,194,304 characters, then halves the size down to 1. The
    // inner loop has no end of its own; it stops when `setItem` throws.
    for (let size = 1 << 22; size; size >>= 1)
      try {
        for (let part = 0; ; part++) localStorage.setItem(`ballast-${size}-${part}`, "x".repeat(size));
      } catch {
        // Smaller pieces may still fit.
      }
  });
  await type(page, "Nothing fits any more");
  await openChannel(page, "harvest");
  await openChannel(page, "greenhouse");
  expect(await textIn(page)).toBe("Nothing fits any more");
  await page.keyboard.press("Tab");
  // The sign is added to the draft, so the message sent is the old text with "!" behind it.
  await write(page, "!");
  await messageWith(page, "Nothing fits any more!");
  await page.evaluate(() => {
    // Without this the next tests would run with a full storage. `Object.keys` gives a finished
    // list, so removing while looping skips nothing.
    for (const key of Object.keys(localStorage)) if (key.startsWith("ballast")) localStorage.removeItem(key);
  });
});

test("drafts wait for who wrote them while somebody else uses the program", async () => {
  const { page } = client;
  await type(page, "Only Ada knows this");
  await signOut(page);
  await signIn(page, ben.email, ben.password);
  await openChannel(page, "greenhouse");
  // Same program, same channel, but another person: the box must be empty.
  expect(await textIn(page)).toBe("");
  await type(page, "Ben was here");
  await signOut(page);
  await signIn(page, ada.email, ada.password);
  await openChannel(page, "greenhouse");
  expect(await textIn(page)).toBe("Only Ada knows this");
});

test("a session that has died under the window takes nothing along", async () => {
  const { page } = client;
  await type(page, "Written before the card");
  await engine.close();
  const secrets = join(dataDir, "secrets.json");
  // Changed while no engine runs, so the next one reads it at its start. Just the token key is
  // new, which ends the sessions; the other secrets are carried over.
  writeFileSync(secrets, JSON.stringify({ ...JSON.parse(readFileSync(secrets, "utf8")), tokenKey: "a".repeat(64) }));
  engine = await start(Number(new URL(engine.url).port));
  await seesText(page, "Enter your email and password to continue");
  await signIn(page, ada.email, ada.password);
  await openChannel(page, "greenhouse");
  expect(await textIn(page)).toBe("Written before the card");
});
