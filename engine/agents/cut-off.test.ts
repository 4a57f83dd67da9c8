/*
 * Checks that work which cannot end properly still leaves an honest message behind. The first two
 * tests stop an engine in the middle of an answer, once as if killed and once by closing it, then
 * open new engines on what is left and read the messages. The third keeps its engine running and
 * takes away the room in its database for a while.
 */
import { cpSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { postMessage } from "../channels/post-message";
import { Engine } from "../engine";
import { openSample, signIn, temporaryFolder, wordsOf } from "../test-client";
import type { AgentMind } from "./agent-mind";

test("an agent that was cut off keeps its words and says that it could not finish, also what it had not begun", async () => {
  const dataDir = temporaryFolder();
  const engine = await openSample({ dataDir, agentSpeed: 2 });
  const socket = await (await signIn(engine, "Jonas")).socket("frost-alerts");
  socket.send({ type: "message", content: "@almanac which stations on 4.2.1 read too warm after a restart?" });
  // The first token proves that the answer has begun. Without this wait the engine could be
  // stopped before there are any words to keep.
  const { text } = await socket.next("agent_token");
  // Sent while the first answer is still being written, so that this one is cut off before it has
  // begun.
  socket.send({ type: "message", content: "@almanac who is on call?" });
  await socket.next("message");
  const told = async (folder: string) => {
    const next = await openSample({ dataDir: folder });
    const { messages } = (await (await signIn(next, "Jonas")).get("/api/channels/frost-alerts/messages")).body;
    return messages.slice(-2).map((message: Record<string, unknown>) => String(message.content));
  };

  // What a killed engine leaves behind.
  const killed = temporaryFolder();
  // Copied while the engine still runs, so nothing that closing would write is in the copy.
  cpSync(dataDir, killed, { recursive: true });
  const last = "I could not finish this: the engine was stopped.";
  // Words are stored only now and then while an agent writes, so the copy need not hold the newest
  // ones. That is why the first message is only searched for the notice.
  expect(await told(killed)).toEqual([expect.stringContaining(last), last]);

  await engine.close();
  // An orderly close has to keep more: the first token must still be there, with the notice after
  // a blank line.
  const [begun, waiting] = await told(dataDir);
  expect([begun.startsWith(String(text)), begun.endsWith(`\n\n${last}`), waiting]).toEqual([true, true, last]);
});

test("an agent that was cut off in its chat keeps what it had written there", async () => {
  const dataDir = temporaryFolder();
  const engine = await openSample({ dataDir, agentSpeed: 2 });
  const jonas = await signIn(engine, "Jonas");
  const isCalling = ({ type }: { type?: unknown }) => type === "tool-input-start";
  // Stops reading at the first tool call, when the agent has written something but not yet its
  // whole answer.
  const reply = await jonas.chat("almanac", "Which stations read too warm last night?", { until: isCalling });
  const begun = wordsOf(reply);
  expect(begun).toContain("every station");

  const killed = temporaryFolder();
  cpSync(dataDir, killed, { recursive: true });
  await engine.close();
  for (const folder of [killed, dataDir]) {
    const client = await signIn(await openSample({ dataDir: folder }), "Jonas");
    const [{ id }] = (await client.get("/api/conversations/agent/almanac")).body.conversations;
    const { messages } = (await client.get(`/api/conversations/${id}/messages`)).body;
    const { content } = messages.at(-1);
    expect(content.startsWith(begun)).toBe(true);
    expect(content).toMatch(/\n\nI could not finish this: the engine was stopped\.$/);
  }
});

test("an agent whose work ends on a full disk says so as soon as there is room, without a restart", async () => {
  const dataDir = temporaryFolder();
  // Fills the folder with the sample and lets go of it, so that the engine below can open it with
  // a mind of the test's own.
  await (await openSample({ dataDir })).close();
  // SQLite does not set this limit below the present size, so asking for 1 page means that the
  // database cannot grow from here on.
  const room = (pages: number) => engine.store.all(`PRAGMA max_page_count = ${pages}`);
  const mind: AgentMind = {
    async answer(_turn, stage) {
      room(1);
      // 19,000 times 5 characters make 95,000, too much to fit into pages that are already there.
      stage.write("word ".repeat(19_000));
    },
  };
  const engine = new Engine(dataDir, mind, 1000);
  onTestFinished(() => engine.close());
  const channel = engine.channels.bySlug("frost-alerts");
  if (!channel) throw new Error("the sample has no such channel");
  const author = { id: "usr_jonas", type: "user", name: "Jonas Ekdahl" } as const;
  const { id } = postMessage(engine, { channel, author, content: "@almanac who is on call?" });
  const answers = () =>
    engine.store.all<{ content: string }>(
      "SELECT content FROM messages WHERE n > (SELECT n FROM messages WHERE id = ?)",
      id,
    );
  // With no room even for the notice, there must be no answer, and the run must still count as
  // under way.
  await sleep(300);
  expect([answers(), engine.runs.underWay().some(({ input_text }) => input_text.includes("on call"))]).toEqual([
    [],
    true,
  ]);
  room(2 ** 30);
  // Matches exactly one message, so a notice that is posted twice fails as well.
  await expect.poll(answers, { timeout: 5000 }).toMatchObject([{ content: expect.stringContaining("disk is full") }]);
  expect(engine.runs.underWay().some(({ input_text }) => input_text.includes("on call"))).toBe(false);
});
