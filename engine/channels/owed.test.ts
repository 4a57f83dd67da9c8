/*
 * Checks that a stored message still reaches everyone it calls when the engine stops right after
 * storing it. A spy on the store copies the data folder at that moment, while the first engine
 * runs on and delivers as usual. A second engine, opened on the copy, has to deliver the same
 * again, and a third start on that folder must send nothing more. The counts at the two listeners
 * run on across all three engines.
 */
import { cpSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test, vi } from "vitest";
import { readCertificate } from "../core/certificate";
import { Store } from "../core/store";
import { startGuestAgent } from "../outside/guest-agent";
import { openSample, signIn, temporaryFolder } from "../test-client";

/** Copies what an engine leaves that is killed just when it has stored this message, before it does anything else. */
function killedAt(content: string, dataDir: string): string {
  const killed = temporaryFolder();
  // Taken before the spy replaces it, so that the mock can still call the real method.
  const write = Store.prototype.write;
  let isKilled = false;
  const spy = vi.spyOn(Store.prototype, "write").mockImplementation(function (this: Store, work) {
    const copy = () => {
      // Each write within the first one comes here, too.
      if (isKilled || !this.get("SELECT 1 FROM messages WHERE content = ?", content)) return;
      isKilled = true;
      spy.mockRestore();
      cpSync(dataDir, killed, { recursive: true });
    };
    return write.call(this, () => {
      // Registered before the work runs, so it stands ahead of whatever the work itself registers.
      this.after(copy);
      return work();
    });
  });
  return killed;
}

test("whoever a message calls hears of it, also when the engine is killed as soon as it is stored", async () => {
  const told: string[] = [];
  const outside = createServer(async (request, response) => {
    for await (const piece of request) told.push(JSON.parse(String(piece)).data.content);
    response.end();
  }).listen(0, "127.0.0.1");
  await new Promise((resolve) => outside.once("listening", resolve));
  onTestFinished(() => void outside.close());
  const address = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
  const secrets = new Map<string, string>();
  const guest = await startGuestAgent({
    ...{ port: 0, certificate: readCertificate(temporaryFolder()), reply: () => null },
    // Looked up at each call, because the secret only exists once the running guest's URL has been
    // registered below.
    secretOf: (id) => secrets.get(id) ?? null,
  });
  onTestFinished(guest.close);

  const letThrough = [address, new URL(guest.url).origin];
  const dataDir = temporaryFolder();
  const engine = await openSample({ dataDir, letThrough });
  const jonas = await signIn(engine, "Jonas");
  const channel = "/api/channels/frost-alerts";
  const { agent, secret } = (
    await jonas.post(`${channel}/external-agents`, { name: "Sprayer", provider: "Acme", endpointUrl: guest.url })
  ).body;
  secrets.set(agent.id, secret);
  // Agents' messages are told as on_agent_respond, so Almanac's own line adds nothing to what
  // arrives here.
  const config = { url: address, events: ["post_message"] };
  await jonas.post(`${channel}/connectors`, { name: "Out", type: "outbound_webhook", config });

  const content = "@sprayer @almanac is the copper still good?";
  // Must come before the message is sent; the folder stays empty until that message is stored.
  const killed = killedAt(content, dataDir);
  (await jonas.socket("frost-alerts")).send({ type: "message", content });
  await expect.poll(() => [guest.mentions.length, told.length]).toEqual([1, 1]);
  await engine.close();

  const next = await openSample({ dataDir: killed, letThrough });
  await expect.poll(() => [guest.mentions.length, told]).toEqual([2, [content, content]]);
  // The repeat carries the same run_id, so the guest can tell it from a new call.
  expect(guest.mentions[1]).toMatchObject({ run_id: guest.mentions[0]?.run_id, message: { text: content } });
  const { messages } = (await (await signIn(next, "Jonas")).get(`${channel}/messages`)).body;
  expect(messages.at(-1)).toMatchObject({
    ...{ author_name: "Almanac", content: "I could not finish this: the engine was stopped." },
  });
  await next.close();

  // Once: what has arrived is owed no more.
  await openSample({ dataDir: killed, letThrough });
  // Nobody can poll for something that must not come, so a late delivery gets 200 ms to show up.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect([guest.mentions.length, told.length]).toEqual([2, 2]);
});
