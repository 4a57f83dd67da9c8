// How many frames a second get from the engine's channel socket through the host to a page, beside a bare client on a
// socket of the same engine, and what the host needs with 200 channels open.
//   node bench/frames.mjs [FRAMES] [ROUNDS]
import { fork } from "node:child_process";
import { fileURLToPath } from "node:url";
import { memoryOf, onStage, quantile, wait, whole } from "./stage.mjs";

const frames = Number(process.argv[2] ?? 50_000);
const rounds = Number(process.argv[3] ?? 7);
const password = "two hundred channels";
const [reader, bare, crowd] = ["reader", "bare", "crowd"].map((name) => ({
  email: `${name}@bench.example`,
  password,
  name,
}));
const channels = [
  { name: "read", members: [reader.email] },
  { name: "bare", members: [bare.email] },
  ...Array.from({ length: 200 }, (_, index) => ({ name: `crowd-${index}`, members: [crowd.email] })),
];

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
const throughHost = (page, call) =>
  page.evaluate(
    (text, expected) =>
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
        globalThis.qor.sendMessage("read", text);
      }),
    call,
    frames,
  );

await onStage({ mind, extra: { people: [reader, bare, crowd], channels } }, async ({ engine, ask, openClient }) => {
  /** Brings an agent into the person's channel; gives the person's token and the words that call the agent. */
  async function callAgent(person, channel) {
    const { token } = await ask("/api/auth/login", null, person);
    const { members } = await ask("/api/directory/people?q=&type=agent&limit=1", token);
    await ask(`/api/channels/${channel}/members`, token, { memberId: members[0].id, memberType: "agent" });
    const room = await ask(`/api/channels/${channel}`, token);
    return { token, call: `@${room.members.find(({ member_type }) => member_type === "agent").slug} go` };
  }

  const bareClient = (settings) =>
    new Promise((resolve) => {
      const program = fileURLToPath(new URL("bare-client.mjs", import.meta.url));
      fork(program, [JSON.stringify({ url: engine.url, slug: "bare", frames, ...settings })]).once("message", resolve);
    });

  const [atHost, atBare] = [await callAgent(reader, "read"), await callAgent(bare, "bare")];
  const client = await openClient(reader);
  await waitForSockets(client.page, 1);
  const few = memoryOf(client.pid);
  const shares = [];
  // One right after the other, so that whatever else the machine does weighs on both.
  for (let round = 0; round < rounds; round++) {
    const direct = await bareClient(atBare);
    const host = await throughHost(client.page, atHost.call);
    shares.push(host / direct);
    console.log(`${whole(host)} frames a second, a bare client ${whole(direct)}: ${whole((host / direct) * 100)} %`);
    // The turn's last message and the page's own work with it.
    await wait(2000);
  }
  console.log(`In the middle: ${whole(quantile(shares, 0.5) * 100)} % of a bare client`);
  await client.stop();

  const busy = await openClient(crowd);
  await waitForSockets(busy.page, 200);
  console.log(`Host with one channel: ${whole(few)} MB; with 200: ${whole(memoryOf(busy.pid))} MB`);
});
