/*
 * Asks Ossen a question through a real client and engine, then checks that its answer and steps
 * appear, that an earlier step can be looked at again, and that the session can be reopened after
 * a new one was begun.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startEngine } from "../engine";
import { forget, seesText, signIn, startClient } from "./client";

test("Ossen is there after signing in, shows its steps and its answer, and keeps the session", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  const person = { email: "ada@example.com", password: "long enough", name: "Ada Lind" };
  const engine = await startEngine({ dataDir, quiet: true, agentSpeed: 5, extra: { people: [person] } });
  const client = await startClient({ engineUrl: engine.url });
  // Registered before the first step in the window, so that a failure there still cleans up. The
  // folder is removed once client and engine have ended.
  onTestFinished(async () => {
    await client.stop();
    forget(client);
    await engine.close();
    rmSync(dataDir, { recursive: true, force: true });
  });
  const { page } = client;

  await signIn(page, person.email, person.password);
  await page.locator(".ossen-view .agent-composer textarea").click();
  await page.keyboard.type("Which stations read too warm?");
  await page.keyboard.press("Enter");
  await seesText(page, "11 of 38 stations");
  await seesText(page, "Step 2 / 2");

  // A step of the conversation shows on the computer beside it.
  await page.locator(".frame ::-p-text(Compare Neighbours)").click();
  await seesText(page, "Step 1 / 2");
  expect(await page.$eval(".computer .term", (screen) => screen.textContent)).toContain('"compared": 38');

  await page.locator(".sidebar .row ::-p-text(New session)").click();
  await seesText(page, "Welcome, Ossen");
  // The old session is found by its first question, which the sidebar shows as its name.
  await page.locator(".sidebar .row ::-p-text(Which stations read too warm?)").click();
  await seesText(page, "11 of 38 stations");
});
