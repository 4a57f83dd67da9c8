/*
 * Tests who may use an agent and how much text the agents may hold together, both through the HTTP
 * routes. The first test has an administrator restrict an agent and checks, as another person,
 * whether its tools can be read. The second fills the shared room until a save is refused.
 */
import { expect, test } from "vitest";
import { openEngine, openSample, signIn } from "../test-client";

test("an agent admits whom its administrators allow, and remembers who was let in", async () => {
  const engine = await openSample();
  const [jonas, wim] = [await signIn(engine, "Jonas"), await signIn(engine, "Wim")];
  const { id } = (await wim.get("/api/auth/me")).body.user;
  const path = "/api/admin/agents/almanac";
  const mayUse = async () => (await wim.get(`${path}/tools`)).status;
  await jonas.put(path, { restricted: true });
  await jonas.put(`${path}/users`, { userIds: [] });
  expect(await mayUse()).toBe(403);
  expect((await wim.put(`${path}/users`, { userIds: [id] })).status).toBe(403);

  // An id without an account is dropped, so one user remains and the newest event counts 1, not 2.
  await jonas.put(`${path}/users`, { userIds: [id, "somebody-who-left"] });
  expect((await jonas.get(`${path}/users`)).body.users).toEqual([{ id }]);
  expect(await mayUse()).toBe(200);
  const agentId = (await jonas.get(path)).body.agent.id;
  const { events } = (await jonas.get(`/api/admin/audit-log?entityType=agent&entityId=${agentId}&limit=12`)).body;
  expect(events[0]).toMatchObject({ action: "agent_access_set", detail: "1 allowed" });
});

test("agents hold only so much together, as everybody reads them all the time, and a deleted one makes room", async () => {
  const ada = await signIn(await openEngine(), "Ada");
  const make = (name: string, fields: object) => ada.post("/api/admin/agents", { name, ...fields });
  // With its quotes this is 100,002 characters of valid JSON, just over the limit of 100,000.
  const endless = JSON.stringify("a".repeat(100_000));
  expect((await make("Endless", { adapter_config: endless })).body.error).toMatch(/too long/);
  const system_prompt = "a".repeat(1_000_000);
  const made = [];
  for (let at = 0; at < 5; at++) made.push(await make(`Long ${at}`, { system_prompt }));
  expect(made.map(({ status }) => status)).toEqual([200, 200, 200, 200, 413]);
  const path = `/api/admin/agents/${made[0]?.body.agent.id}`;
  await ada.send("DELETE", path);
  expect((await make("Last", { system_prompt })).status).toBe(200);
  // The deleted agent was kept as archived, so making it active again needs the room that "Last"
  // has taken.
  expect((await ada.put(path, { status: "active" })).status).toBe(413);
});
