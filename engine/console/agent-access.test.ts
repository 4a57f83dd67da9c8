import { expect, test } from "vitest";
import { openSample, signIn } from "../test-client";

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

  await jonas.put(`${path}/users`, { userIds: [id, "somebody-who-left"] });
  expect((await jonas.get(`${path}/users`)).body.users).toEqual([{ id }]);
  expect(await mayUse()).toBe(200);
  const agentId = (await jonas.get(path)).body.agent.id;
  const { events } = (await jonas.get(`/api/admin/audit-log?entityType=agent&entityId=${agentId}&limit=12`)).body;
  expect(events[0]).toMatchObject({ action: "agent_access_set", detail: "1 allowed" });
});
