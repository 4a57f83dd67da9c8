/*
 * Checks how a channel behaves under keys, in a narrow window and in another look. All tests share
 * one engine, one client and one page, and before each of them the greenhouse channel is entered
 * again. Messages, topic, window size and look carry over from test to test, so a test that
 * changes the size or the look puts it back.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "puppeteer-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, endAll, seesText, signIn, startClient } from "./client";
import { loses, messageWith, openChannel, press, pressOn, pressUntil, THREAD_BOX, write } from "./together-window";

const ada = { name: "Ada Lind", email: "ada@test.example", password: "correct horse" };
const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
const clients: Client[] = [];
let engine: RunningEngine;
let page: Page;

beforeAll(async () => {
  const extra = { people: [ada], channels: [{ name: "greenhouse", messages: 60 }, { name: "harvest" }] };
  engine = await startEngine({ dataDir, isEmpty: true, quiet: true, extra });
  const client = await startClient({ engineUrl: engine.url });
  // Listed as soon as it runs, so that the clean-up finds it even if the sign-in below fails.
  clients.push(client);
  page = client.page;
  await signIn(page, ada.email, ada.password);
});

beforeEach(async () => {
  // The detour through harvest makes greenhouse be opened anew, even if the test before ended
  // there.
  await openChannel(page, "harvest");
  await openChannel(page, "greenhouse");
});

afterAll(() => endAll(clients, engine, dataDir));

test("a message can be answered, marked and taken away without a mouse", async () => {
  await write(page, "The heater is on");
  await messageWith(page, "The heater is on");
  // Walks backwards from the message box until the new message is reached, as a user without a
  // mouse would.
  await pressUntil(page, ["Shift", "Tab"], "Message from Ada Lind");
  await press(page, "t");
  await page.waitForSelector(`${THREAD_BOX}:focus`);
  await page.keyboard.type("Since when?");
  await press(page, "Enter");
  await seesText(page, "1 reply");
  await pressUntil(page, ["Shift", "Tab"], "Thread actions");
  // Escape inside the thread must do two things: close it, and lead back to the message from which
  // it was opened. The keys that follow act on that message.
  expect(await press(page, "Escape")).toBe("Message from Ada Lind");
  await page.waitForSelector('[aria-label="Thread"]', { hidden: true });

  await press(page, "r");
  await page.waitForSelector('[aria-label="Emoji picker"]');
  await page.keyboard.type("fire");
  await press(page, "Enter");
  await page.waitForSelector('[aria-label=":fire: 1 reaction"]');

  expect(await press(page, "End")).toBe("More actions");
  await press(page, "Enter");
  await pressUntil(page, "ArrowDown", "Delete message");
  await press(page, "Enter");
  await seesText(page, "This cannot be undone.");
  await pressUntil(page, "Tab", "Delete");
  await press(page, "Enter");
  await loses(page, "The heater is on");
});

test("whoever reads the newest messages stays there when older ones find their place below them", async () => {
  // Three chunks are moved behind the last one, so there must be clearly more than three.
  await page.waitForFunction(() => document.querySelectorAll(".message-chunk").length > 5);
  const left = await page.evaluate(async () => {
    const list = document.querySelector("[data-message-list]");
    const chunks = [...document.querySelectorAll(".message-chunk")];
    const after = () => new Promise((resolve) => setTimeout(resolve, 300));
    await after();
    // Inserting elements that are already in the document moves them, so the oldest three chunks
    // now stand below the newest and the height stays about the same. The pauses before and after
    // give the list time to settle.
    chunks.at(-1)?.after(...chunks.slice(0, 3));
    await after();
    // The distance to the lower end: a height of 2000 with 600 visible and scrolled by 1400 leaves
    // 0. Less than 2 is accepted because scroll positions can be fractions.
    return list && list.scrollHeight - list.clientHeight - list.scrollTop;
  });
  expect(left).toBeLessThan(2);
});

test("the tabs, menus and dialogs of a channel open and close with keys, and give the focus back", async () => {
  await page.focus('[role="tab"][aria-selected="true"]');
  expect(await press(page, "ArrowLeft")).toBe("Files");
  await seesText(page, "No shared files");
  // Home leads to the first tab whichever one was open, so the test goes on with the messages in
  // view.
  expect(await press(page, "Home")).toBe("Messages");

  await page.focus('[title="Channel details"]');
  await press(page, "Enter");
  await page.waitForSelector('[aria-label="Channel details: greenhouse"]');
  await pressUntil(page, "Tab", "Edit topic");
  await press(page, "Enter");
  await page.waitForSelector('[role="dialog"][aria-label="Edit topic"]');
  await page.keyboard.type("What grows where");
  await press(page, "Enter");
  await seesText(page, "What grows where");
  // The dialog has to be gone before the next Escape, which is meant for the channel details
  // behind it.
  await page.waitForSelector('[role="dialog"][aria-label="Edit topic"]', { hidden: true });
  expect(await press(page, "Escape")).toBe("greenhouse");

  await page.focus('[aria-label="Channel options"]');
  await press(page, "Enter");
  await page.waitForSelector('[role="menu"]');
  expect(await press(page, "Escape")).toBe("Channel options");

  // Leaving and coming back shows that the topic was kept and not merely drawn after the typing.
  await openChannel(page, "harvest");
  await openChannel(page, "greenhouse");
  await seesText(page, "What grows where");
});

test("in a narrow window a thread takes the channel's place, and the way back leads to the same message", async () => {
  await page.setViewport({ width: 800, height: 600 });
  const row = await messageWith(page, "Reading 45:");
  await row.scrollIntoView();
  await pressOn(row, "Reply in thread");
  await page.waitForSelector('[aria-label="Back to channel"]');
  // Measured on the same element both times, once with the thread open and once after it has gone.
  // Rounding keeps fractions of a pixel from failing the comparison.
  const top = () => row.evaluate((row) => Math.round(row.getBoundingClientRect().top));
  const before = await top();
  await page.click('[aria-label="Back to channel"]');
  await page.waitForSelector('[aria-label="Thread"]', { hidden: true });
  expect(await top()).toBe(before);
  // The page is shared, so the next test needs the wide window back.
  await page.setViewport({ width: 1200, height: 800 });
});

test("in the classic look, a new conversation takes the channel's place", async () => {
  // The function runs inside the page and cannot see variables of the test, so the look is handed
  // over as an argument. The page is reloaded after each change, so that it starts with the stored
  // look.
  const wear = (look: string) => page.evaluate((look) => localStorage.setItem("qor:ui-mode", look), look);
  await wear("classic");
  await page.reload();
  await openChannel(page, "greenhouse");
  await page.locator('[aria-label="New conversation"]').click();
  await page.waitForSelector('[aria-label="Message to Ossen"]');
  await wear("new");
  await page.reload();
});
