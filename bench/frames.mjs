// How many frames a second get from the engine's channel socket through the host to a page, beside a bare client on the
// same socket, and what the host needs with 200 channels open.
//   node bench/frames.mjs [FRAMES]
import { execFileSync, fork } from "node:child_process";
import { fileURLToPath } from "node:url";
import { onStage, quantile, wait, whole } from "./stage.mjs";

const frames = Number(process.argv[2] ?? 50_000);
const rounds = 5;
const crowd = { email: "crowd@bench.example", password: "two hundred channels", name: "Crowd" };
const channels = Array.from({ length: 200 }, (_, index) => ({ name: `bench-${index}` }));

/** An agent that writes as fast as the engine can send: the quickest frames that a real channel sees. */
const mind = {
  async answer(_turn, stage) {
    for (let frame = 0; frame < frames; frame++) {
      stage.write("x");
      // The sockets are emptied between two turns of the loop.
      if (frame % 250 === 0) await new Promise(setImmediate);
    }
  },
};

const waitForSockets = (page, count) =>
  page.waitForFunction(
    async (wanted) => {
      const states = Object.values(await globalThis.qor.getConnectionStates());
      return states.length >= wanted && states.every((state) => state === "connected");
    },
    { timeout: 60_000, polling: 200 },
    count,
  );

/** Resolves to the frames a second that a listener of the page has seen. */
const throughHost = (page, { slug, call }) =>
  page.evaluate(
    (channel, text, expected) =>
      new Promise((resolve) => {
        let seen = 0;
        let begin = 0;
        const stop = globalThis.qor.onChannelEvent(({ type }) => {
          if (type !== "agent_token") return;
          begin ||= performance.now();
          if (++seen < expected) return;
          stop();
          resolve(seen / ((performance.now() - begin) / 1000));
        });
        globalThis.qor.sendMessage(channel, text);
      }),
    slug,
    call,
    frames,
  );

const memoryOf = ({ pid }) =>
  Number(execFileSync("ps", ["-o", "rss=", "-p", String(pid)], { encoding: "utf8" })) / 1024;

await onStage({ mind, extra: { people: [crowd], channels } }, async ({ engine, ask, openClient }) => {
  const [person] = engine.people;
  const { token } = await ask("/api/auth/login", null, person);

  /** A channel in which an agent listens. */
  async function findAgent() {
    for (const { slug } of (await ask("/api/channels", token)).channels) {
      const { members } = await ask(`/api/channels/${slug}`, token);
      const agent = members.find(({ member_type }) => member_type === "agent");
      if (agent) return { slug, call: `@${agent.slug} go` };
    }
    throw new Error("no channel has an agent");
  }

  const bareClient = ({ slug, call }) =>
    new Promise((resolve) => {
      const settings = JSON.stringify({ url: engine.url, token, slug, call, frames });
      fork(fileURLToPath(new URL("bare-client.mjs", import.meta.url)), [settings]).once("message", resolve);
    });

  const place = await findAgent();
  const client = await openClient(person);
  await waitForSockets(client.page, 1);
  const few = memoryOf(client);
  // In turns, so that whatever else the machine does weighs on both.
  const results = { bare: [], host: [] };
  for (let round = 0; round < rounds; round++) {
    results.host.push(await throughHost(client.page, place));
    // The turn's last message and the page's own work with it.
    await wait(2000);
  }
  await client.stop();
  for (let round = 0; round < rounds; round++) results.bare.push(await bareClient(place));
  const [bare, host] = [results.bare, results.host].map((rates) => quantile(rates, 0.5));
  console.log(`Bare client: ${whole(bare)} frames a second`);
  console.log(`Through the host to a page: ${whole(host)} frames a second (${whole((host / bare) * 100)} %)`);

  const busy = await openClient(crowd);
  await waitForSockets(busy.page, channels.length);
  const states = await busy.page.evaluate(() => globalThis.qor.getConnectionStates());
  console.log(`Host with ${Object.keys(states).length} channels open: ${whole(memoryOf(busy))} MB`);
  console.log(`Host with the sample's channels open: ${whole(few)} MB`);
});
