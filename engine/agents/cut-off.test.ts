import { cpSync } from "node:fs";
import { expect, test } from "vitest";
import { postMessage } from "../channels/post-message";
import { Engine } from "../engine";
import { openSample, signIn, temporaryFolder, wordsOf } from "../test-client";
import { builtInMind } from "./built-in-mind";

test("an agent that was cut off keeps its words and says that it could not finish, also what it had not begun", async () => {
  const dataDir = temporaryFolder();
  const engine = await openSample({ dataDir, agentSpeed: 2 });
  const socket = await (await signIn(engine, "Jonas")).socket("frost-alerts");
  socket.send({ type: "message", content: "@almanac which stations on 4.2.1 read too warm after a restart?" });
  const { text } = await socket.next("agent_token");
  socket.send({ type: "message", content: "@almanac who is on call?" });
  await socket.next("message");
  const told = async (folder: string) => {
    const next = await openSample({ dataDir: folder });
    const { messages } = (await (await signIn(next, "Jonas")).get("/api/channels/frost-alerts/messages")).body;
    return messages.slice(-2).map((message: Record<string, unknown>) => String(message.content));
  };

  // What a killed engine leaves behind.
  const killed = temporaryFolder();
  cpSync(dataDir, killed, { recursive: true });
  const last = "I could not finish this: the engine was stopped.";
  expect(await told(killed)).toEqual([expect.stringContaining(last), last]);

  await engine.close();
  const [begun, waiting] = await told(dataDir);
  expect([begun.startsWith(String(text)), begun.endsWith(`\n\n${last}`), waiting]).toEqual([true, true, last]);
});

test("an agent that was cut off in its chat keeps what it had written there", async () => {
  const dataDir = temporaryFolder();
  const engine = await openSample({ dataDir, agentSpeed: 2 });
  const jonas = await signIn(engine, "Jonas");
  const isCalling = ({ type }: { type?: unknown }) => type === "tool-input-start";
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

test("an agent that was called in the very moment in which the engine was killed says so", async () => {
  const dataDir = temporaryFolder();
  await (await openSample({ dataDir })).close();
  const killed = temporaryFolder();
  const engine = new Engine(dataDir, builtInMind, 1000);
  engine.store.write(() => {
    // The first thing that happens once the message is stored.
    engine.store.after(() => cpSync(dataDir, killed, { recursive: true }));
    const channel = engine.channels.bySlug("frost-alerts");
    if (!channel) throw new Error("the sample has no such channel");
    const author = { id: "usr_jonas", type: "user", name: "Jonas Ekdahl" } as const;
    postMessage(engine, { channel, author, content: "@almanac who is on call?" });
  });
  await engine.close();

  const jonas = await signIn(await openSample({ dataDir: killed }), "Jonas");
  const { messages } = (await jonas.get("/api/channels/frost-alerts/messages")).body;
  expect(messages.slice(-2)).toMatchObject([
    { content: "@almanac who is on call?" },
    { author_name: "Almanac", content: "I could not finish this: the engine was stopped." },
  ]);
});
