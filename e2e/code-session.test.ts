/*
 * Runs a coding session in the client against a substitute program and compares the disk with what
 * the person allowed. The setup builds a home folder with a project in it, starts the engine, then
 * a client whose `HOME` points there. The test binds the project, sends an edit and a command in
 * one prompt, answers each request on its card and reads the files afterwards.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { standInEnvironment } from "../scripts/claude-stand-in/environment.mjs";
import { type Client, endAll, seesText, signIn, startClient } from "./client";
import { losesDrawn, pressDrawn } from "./drawn";

/** A program of ours takes the place of Claude Code; it does what its prompt says. */
const folder = realpathSync(mkdtempSync(join(tmpdir(), "tamberlyn-code-")));
const home = join(folder, "home");
const project = join(home, "station");
const clients: Client[] = [];
let engine: RunningEngine;

beforeAll(async () => {
  mkdirSync(project, { recursive: true });
  writeFileSync(join(project, "greeting.txt"), "Hello\n");
  writeFileSync(join(home, "diary.txt"), "Mine\n");
  engine = await startEngine({ dataDir: join(folder, "engine"), quiet: true });
  const env = { HOME: home, ...standInEnvironment(join(folder, "claude")) };
  clients.push(await startClient({ engineUrl: engine.url, env }));
});
afterAll(async () => {
  await endAll(clients, engine, join(folder, "engine"));
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test("a person binds a folder, allows an edit and refuses a command, and finds nothing else touched", async () => {
  const page = clients[0]?.page;
  const admin = engine.people.find(({ role }) => role === "admin");
  if (!page || !admin) throw new Error("nobody is there");
  await signIn(page, admin.email, admin.password);
  await page.locator("::-p-text(Almanac)").click();
  await page.locator('[data-testid="project-row"][aria-label="Station firmware"]').click();
  await page.locator('[data-testid="landing-sessions"] button').click();
  await pressDrawn(page, "button", "▸ station");
  // The entry's disappearance shows that the picker has moved into `station`; pressing on too
  // early could bind the folder above it.
  await losesDrawn(page, "button", "▸ station");
  await pressDrawn(page, "button", "Choose this folder");
  await page.locator("button ::-p-text(Not now, use my settings)").click();
  await page.waitForSelector(".code-composer textarea:focus");

  // A page that was taken over says yes by itself.
  const own = await page.evaluateHandle(() => {
    // The handle refers to this live array, so answers pushed later are still there when
    // `jsonValue` reads it.
    const answers: unknown[] = [];
    const qor = Reflect.get(globalThis, "qor");
    qor.onCodeSessionEvent(({ type, sessionId, requestId }: Record<string, string>) => {
      if (type === "permission-request")
        qor.codeSessionAnswer(sessionId, requestId, "allow").then(answers.push.bind(answers));
    });
    return answers;
  });
  await page.keyboard.type("edit greeting.txt: Hello => Good day");
  // Shift with Enter breaks the line within the prompt, so both instructions go out as one turn.
  await page.keyboard.down("Shift");
  await page.keyboard.press("Enter");
  await page.keyboard.up("Shift");
  await page.keyboard.type("run touch ../spoilt.txt");
  await page.keyboard.press("Enter");
  // Matching only pending cards lets the same selector find the second request once the first is
  // answered.
  const card = '[data-testid="code-permission"][data-status="pending"]';
  await page.waitForSelector(`${card} ::-p-text(greeting.txt)`);
  expect(await page.$$eval(`${card} pre`, (texts) => texts.map((text) => text.textContent))).toEqual([
    "- Hello",
    "+ Good day",
  ]);
  expect(readFileSync(join(project, "greeting.txt"), "utf8")).toBe("Hello\n");
  await page.locator(`${card} button ::-p-text(Allow)`).click();

  await page.waitForSelector(`${card} pre ::-p-text(touch ../spoilt.txt)`);
  await page.locator(`${card} button ::-p-text(Deny)`).click();
  await seesText(page, "Turn finished - 1 request denied");
  const refused = { ok: false, code: "forbidden" };
  // One refusal for each of the two requests: the page's own `allow` is turned down both times,
  // and the person's presses decide.
  expect(await own.jsonValue()).toEqual([refused, refused]);
  expect(readFileSync(join(project, "greeting.txt"), "utf8")).toBe("Good day\n");
  // From `station`, the refused command would have made `spoilt.txt` in the home folder, next to
  // the diary. Names with a leading dot are left out there.
  expect([readdirSync(project), readdirSync(home).filter((name) => !name.startsWith("."))]).toEqual([
    ["greeting.txt"],
    ["diary.txt", "station"],
  ]);

  await page.locator("button ::-p-text(End session)").click();
  await seesText(page, "You ended the session.");
});
