/*
 * Drives the client by keyboard against an engine with the sample workspace: searching, going
 * back, and keeping the focus in a sensible place. The tests share one client and run in order on
 * whatever screen the last one left. Helpers wait for the state of the page before the next key,
 * since a key pressed too early would go to the wrong element.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, forget, seesText, signIn, startClient } from "./client";

let engine: RunningEngine;
let engineFolder: string;
let client: Client;

beforeAll(async () => {
  engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  engine = await startEngine({ dataDir: engineFolder, port: 0, quiet: true });
  client = await startClient({ engineUrl: engine.url });
  // The sample people come with their passwords, so the test can sign in as one of them.
  const jonas = engine.people.find((person) => person.role === "admin");
  if (!jonas) throw new Error("the sample workspace has no administrator");
  await signIn(client.page, jonas.email, jonas.password);
  await seesText(client.page, jonas.name);
});

afterAll(async () => {
  // The question marks cover a setup that failed halfway. The engine closes before its folder is
  // removed.
  await client?.stop();
  if (client) forget(client);
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

/**
 * Control has to be held down while K is pressed, which takes separate steps.
 */
async function pressSearchKeys(): Promise<void> {
  await client.page.keyboard.down("Control");
  await client.page.keyboard.press("k");
  await client.page.keyboard.up("Control");
}

/** Types what a person looks for and, once it is the chosen result, opens it. */
async function find(text: string, result: string): Promise<void> {
  const { page } = client;
  await pressSearchKeys();
  // Without the focus in the field, the first letters would be typed into the page behind.
  await page.waitForSelector("[role=dialog] input:focus");
  await page.keyboard.type(text);
  // Enter opens the selected entry, so it is pressed once the selection holds the expected words
  // and not an earlier result.
  await page.waitForFunction(
    (words: string) => document.querySelector("[role=option][aria-selected=true]")?.textContent?.includes(words),
    {},
    result,
  );
  await page.keyboard.press("Enter");
  // An old dialog that is still closing could otherwise pass for the next one.
  await page.waitForFunction(() => !document.querySelector("[role=dialog]"));
}

/** Waits until the screen in front is this one. */
const seesTitle = (title: string) =>
  client.page.waitForFunction(
    (wanted: string) => document.querySelector(".head-title")?.textContent?.endsWith(wanted),
    {},
    title,
  );
/**
 * The part after the number sign names the screen, for example "#/chat".
 */
const address = () => client.page.evaluate(() => window.location.hash);

test("a person finds a channel, a colleague, a setting and a message by keyboard, and the way back", async () => {
  const { page } = client;
  await find("suppl", "#suppliers");
  await seesTitle("suppliers");
  await find("tomasz", "Direct message");
  await seesTitle("Tomasz Wrona");
  // The button in the window leads from Tomasz back to the suppliers; further down the browser's
  // own history has to do the same from the Guardrails.
  await page.click('[aria-label="Back"]');
  await seesTitle("suppliers");

  await find("guardr", "Guardrails");
  await seesTitle("Guardrails");
  expect(await address()).toBe("#/console/guardrails");
  await page.goBack();
  await seesText(page, "Tomasz Wrona");
  expect(await address()).toBe("#/chat");

  // The words are from a message, while the entry is recognised by its author; opening it leads to
  // the channel that holds the message.
  await find("warm socks", "Wim Verstraete");
  await seesText(page, "The station is right.");
  await seesTitle("field-support");

  const button = await page.waitForSelector(".topbar-search");
  await button?.focus();
  await pressSearchKeys();
  await page.waitForSelector("[role=dialog] input:focus");
  await page.keyboard.press("Escape");
  // Escape must give the focus back to the very element that had it before the search opened.
  expect(await button?.evaluate((element) => element === document.activeElement)).toBe(true);
});

/** The name of what has the focus; null when nothing has it. */
const focusedName = () =>
  client.page.evaluate(() => {
    // Null means that nothing in particular has the focus, while an empty string means a control
    // without a name. An empty text falls through to the placeholder, as happens with an input
    // field.
    const element = document.activeElement;
    if (!(element instanceof HTMLElement) || element === document.body) return null;
    return element.getAttribute("aria-label") || element.innerText || element.getAttribute("placeholder") || "";
  });

test("the keyboard goes on in the results of a search, and on the screen that somebody comes back to", async () => {
  const { page } = client;
  const seesFocus = (name: string) => vi.waitFor(async () => expect(await focusedName()).toContain(name));
  const comeBack = async () => {
    // Leaves the chat by its address and returns with Enter on the button, so no click sets the
    // focus on the way back.
    await page.evaluate(() => {
      window.location.hash = "/files";
    });
    const back = await page.waitForSelector('[aria-label="Back to chat"]');
    await back?.press("Enter");
  };
  await find("suppl", "#suppliers");
  await seesTitle("suppliers");
  await page.focus(".topbar-search");
  await pressSearchKeys();
  await page.waitForSelector("[role=dialog] input:focus");
  await page.keyboard.type("order");
  await page.locator("[role=option] ::-p-text(Search messages in)").click();
  await seesFocus("Search results");

  // The first word is the tab to open, the second what the name of the focused element must
  // contain after the return.
  for (const [tab, held] of [
    ["Lists", "Lists"],
    ["Search", "Search messages"],
  ] as const) {
    await page.locator(`[role=tab]::-p-text(${tab})`).click();
    await comeBack();
    await seesFocus(held);
  }
  await page.click('.rail [aria-label^="Crewline"]');
  await seesTitle("Crewline");
  await comeBack();
  await seesFocus("Crewline");
});

test("Tab leads through the whole window and back to its beginning, from one named control to the next", async () => {
  const { page } = client;
  await page.click(".rail-logo");
  await page.waitForSelector(".sidebar .row ::-p-text(Almanac)");
  const first = await focusedName();
  const names: (string | null)[] = [];
  // Stops when the starting name comes round again. The limit of 300 ends the walk if the focus
  // gets stuck in a smaller circle, and the check below then fails.
  while (names.length < 300 && (names.length === 0 || names.at(-1) !== first)) {
    await page.keyboard.press("Tab");
    names.push(await focusedName());
  }
  expect(names.at(-1)).toBe(first);
  // Once around, the focus may pass through the browser's own controls.
  expect(names.filter((name) => name === null).length).toBeLessThan(2);
  // A single null is tolerated above, but a control without a name is not.
  expect(names).not.toContain("");
  expect(names).toContain("Pin Almanac to top");
});
