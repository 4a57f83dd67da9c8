import { cpSync } from "node:fs";
import { expect, test } from "vitest";
import { openSample, signIn, temporaryFolder, wordsOf } from "../test-client";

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
