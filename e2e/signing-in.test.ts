/*
 * Checks that a sign-in survives a restart of the client and that a sign-out ends it for good.
 * Both tests share one engine and one client variable, and the second test relies on the first
 * having left a running client that is signed out.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningEngine, startEngine } from "../engine";
import { type Client, forget, seesText, signIn, signOut, startClient } from "./client";

let engine: RunningEngine;
let engineFolder: string;
let client: Client;

beforeAll(async () => {
  engineFolder = mkdtempSync(join(tmpdir(), "tamberlyn-engine-"));
  engine = await startEngine({ dataDir: engineFolder, port: 0, quiet: true });
});

afterAll(async () => {
  // The client is first set within a test and the engine during the set-up, so either may be
  // missing if something failed early. The client stops before its engine, and the folder goes
  // last.
  await client?.stop();
  if (client) forget(client);
  await engine?.close();
  rmSync(engineFolder, { recursive: true, force: true });
});

test("a person signs in, starts again still signed in, and signs out", async () => {
  const jonas = engine.people.find((person) => person.role === "admin");
  if (!jonas) throw new Error("the sample workspace has no administrator");
  client = await startClient({ engineUrl: engine.url });
  await signIn(client.page, jonas.email, "not the password");
  await seesText(client.page, "The e-mail address or the password is wrong.");
  await signIn(client.page, jonas.email, jonas.password);
  await seesText(client.page, jonas.name);

  await client.stop();
  // The same data folder is what carries the sign-in over; no password is entered this time.
  client = await startClient({ engineUrl: engine.url, dataFolder: client.dataFolder });
  await seesText(client.page, jonas.name);

  await signOut(client.page);
  await client.stop();
  // The restart after the sign-out must end at the sign-in form, although the data folder is still
  // the same.
  client = await startClient({ engineUrl: engine.url, dataFolder: client.dataFolder });
  await seesText(client.page, "Enter your email and password to continue");
  expect(client.log()).not.toContain(jonas.password);
});

test("no page outlives a sign-out, even one that refuses to go", async () => {
  const [ines] = engine.people;
  if (!ines) throw new Error("the sample workspace is empty");
  await signIn(client.page, ines.email, ines.password);
  await seesText(client.page, ines.name);
  await client.page.evaluate(() => {
    // The title serves as a mark on this document: a new page brings its own, so a changed title
    // shows that the old page is gone. The listener cancels navigations as far as a page is able
    // to.
    document.title = "taken over";
    Reflect.get(globalThis, "navigation").addEventListener("navigate", (event: Event) => event.preventDefault());
  });
  // The wait begins together with the click, so the change of page cannot slip by between the two.
  await Promise.all([
    client.page.waitForFunction(() => document.title !== "taken over"),
    client.page.locator('[aria-label="Log out"]').click(),
  ]);
  await seesText(client.page, "Enter your email and password to continue");
});
