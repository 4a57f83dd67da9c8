/*
 * Drives access to restricted agents, and the saving of an agent, through the engine's HTTP and
 * socket interface. The first test is one story whose order matters: Leila is refused everywhere,
 * asks, is approved by Jonas and then uses the agent. The second reads the agent before and after
 * each save and compares the two.
 */
import { expect, test } from "vitest";
import { openSample, signIn } from "../test-client";

test("a restricted agent opens to whom an administrator lets in", async () => {
  const engine = await openSample();
  const [jonas, leila] = [await signIn(engine, "Jonas"), await signIn(engine, "Leila")];
  const desk = async () =>
    (await leila.get("/api/user/agents?includeLocked=1")).body.agents.find(
      ({ slug }: { slug: string }) => slug === "payroll-desk",
    );
  // Someone locked out still learns that the agent exists, but gets neither its suggested prompts
  // nor its system prompt.
  expect(await desk()).toMatchObject({ locked: true, suggested_prompts: "[]" });
  expect(await desk()).not.toHaveProperty("system_prompt");
  expect((await leila.post("/api/user/agents/payroll-desk/home-conversation")).status).toBe(403);
  // The socket is another way to the same agent, so the refusal has to hold there too.
  const socket = await leila.socket("orders");
  socket.send({ type: "block_submit", blockId: "b", values: {}, agentSlug: "payroll-desk" });
  expect((await socket.next("error")).error).toBe("Ask for access to this agent first.");
  const { channel } = (await leila.post("/api/channels", { name: "mine" })).body;
  const bring = { memberId: "payroll-desk", memberType: "agent" };
  expect((await leila.post(`/api/channels/${channel.slug}/members`, bring)).status).toBe(400);
  // Both calls succeed, yet the list below must hold exactly one request: a second one is dropped
  // while the first is pending.
  for (const _ of [1, 2]) expect((await leila.post("/api/user/agents/payroll-desk/request")).status).toBe(200);
  const { requests } = (await jonas.get("/api/admin/agent-access-requests?status=pending")).body;
  expect(requests).toMatchObject([{ user_name: "Leila Farouk" }]);
  await jonas.post(`/api/admin/agent-access-requests/${requests[0].id}/approve`);
  // Approval alone opens the agent; Leila does nothing more.
  expect((await desk()).locked).toBe(false);

  const home = async () => (await leila.post("/api/user/agents/payroll-desk/home-conversation")).body.home;
  // Two calls must give the same conversation, not a new one each time.
  expect((await home()).conversation_id).toBe((await home()).conversation_id);
  const episodes = "/api/user/agents/payroll-desk/home-conversation/episodes";
  // The same `request_id` twice counts once, so a single boundary is expected below.
  for (const _ of [1, 2]) await leila.post(episodes, { request_id: "r1" });
  const { events } = (await leila.get("/api/user/agents/payroll-desk/home-conversation/events?limit=50")).body;
  expect(events).toMatchObject([{ kind: "episode_boundary", conversation_id: (await home()).conversation_id }]);
});

test("a saved form empties what it leaves out, a single field changes nothing else", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const path = "/api/admin/agents/agt_almanac";
  const agent = async () => (await jonas.get(path)).body.agent;
  const before = await agent();
  await jonas.put(path, { restricted: true });
  // Compares the whole agent, so a save that touched any other field would fail here.
  expect(await agent()).toEqual({ ...before, restricted: true });
  // Takes the description out of the form, which then has to come back as null. The prompts go in
  // as a list and come back as JSON text.
  const { description: _, ...form } = { ...before, suggested_prompts: ["Who is on call?"], avatar: "🌦️" };
  await jonas.put(path, form);
  expect(await agent()).toMatchObject({ description: null, suggested_prompts: '["Who is on call?"]', avatar: "🌦️" });
  expect((await jonas.put(path, { slug: "dispatch" })).body.error).toBe("The slug dispatch is taken.");
});
