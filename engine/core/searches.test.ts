/*
 * Lets one person's search run into its time limit over a huge text while another person keeps
 * asking, then checks that a search nobody waits for is ended early.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { openSample, signIn, temporaryFolder } from "../test-client";
import { Store } from "./store";

test("while somebody's search takes for ever others are answered at once, and it ends with a sentence", async () => {
  const dataDir = temporaryFolder();
  const before = await openSample({ dataDir });
  await (await signIn(before, "Jonas")).chat("porter", "what do 40 probes cost?");
  await before.close();
  const store = new Store(join(dataDir, "engine.db"));
  const last = "SELECT conversation_id FROM conversation_messages WHERE role = 'user' ORDER BY n DESC LIMIT 1";
  // Every message of that conversation gets the text, while no engine has the file open.
  store.run(`UPDATE conversation_messages SET content = ? WHERE conversation_id = (${last})`, "a".repeat(30_000_000));
  store.close();

  const engine = await openSample({ dataDir });
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const path = (text: string) => `/api/conversations/search/porter?q=${text}`;
  // Found nowhere, though 12,000 letters agree before the `b` differs.
  const endless = path(`${"a".repeat(12_000)}b`);
  let isDone = false;
  const asked = jonas.get(endless).finally(() => {
    isDone = true;
  });
  const waits: number[] = [];
  while (!isDone) {
    const begun = performance.now();
    expect((await ines.get("/api/channels")).status).toBe(200);
    waits.push(performance.now() - begun);
  }
  expect(await asked).toMatchObject({ status: 503, body: { error: expect.stringContaining("takes too long") } });
  // Inside the engine's own process the search would make one wait last about five seconds.
  expect(Math.max(...waits)).toBeLessThan(2500);

  // Whoever hangs up leaves the way free.
  const headers = { Authorization: `Bearer ${jonas.token}` };
  await expect(fetch(engine.url + endless, { headers, signal: AbortSignal.timeout(500) })).rejects.toThrow();
  const begun = performance.now();
  expect((await jonas.get(path("AAAA"))).body.conversations).toHaveLength(1);
  // An abandoned search ends after some 1250 ms; with the full 5000 it would hold the program for
  // about 4500 more.
  expect(performance.now() - begun).toBeLessThan(4500);
});
