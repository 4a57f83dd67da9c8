import { cpSync } from "node:fs";
import { expect, test } from "vitest";
import { openSample, signIn, temporaryFolder } from "../test-client";

test("an agent that was cut off keeps its words and says that it could not finish", async () => {
  const dataDir = temporaryFolder();
  const engine = await openSample({ dataDir, agentSpeed: 2 });
  const socket = await (await signIn(engine, "Jonas")).socket("frost-alerts");
  socket.send({ type: "message", content: "@almanac which stations on 4.2.1 read too warm after a restart?" });
  const { text } = await socket.next("agent_token");
  const told = async (folder: string) => {
    const next = await openSample({ dataDir: folder });
    const { messages } = (await (await signIn(next, "Jonas")).get("/api/channels/frost-alerts/messages")).body;
    return messages.at(-1);
  };

  // What a killed engine leaves behind.
  const killed = temporaryFolder();
  cpSync(dataDir, killed, { recursive: true });
  const last = "I could not finish this: the engine was stopped.";
  expect(await told(killed)).toMatchObject({ author_name: "Almanac", content: expect.stringContaining(last) });

  await engine.close();
  const { content } = await told(dataDir);
  expect([content.startsWith(String(text)), content.endsWith(`\n\n${last}`)]).toEqual([true, true]);
});
