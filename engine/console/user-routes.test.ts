/*
 * Tests the management of accounts through HTTP and sockets: who may do it, how soon a change
 * takes effect, which agents a user is admitted to and where a new name shows. Most steps use two
 * clients, an administrator who makes the change and the person concerned, whose open session has
 * to feel it. Within a test the order counts, as later steps build on the accounts and rights left
 * by earlier ones.
 */
import { expect, test } from "vitest";
import { openEngine, openSample, signIn, TestClient } from "../test-client";

test("accounts are kept by administrators alone", async () => {
  const engine = await openEngine();
  const [ada, bo] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Bo")]);
  // Kept to compare with the list at the end.
  const { users } = (await ada.get("/api/admin/users")).body;
  const path = `/api/admin/users/${users.find(({ name }: { name: string }) => name === "Cy").id}`;
  const requests = [
    ["GET", "/api/admin/users"],
    ["POST", "/api/admin/users", { name: "Eve", email: "eve@test.example", password: "long enough", role: "admin" }],
    ["PUT", path, { role: "admin" }],
    ["DELETE", path],
    ["GET", `${path}/agents`],
    ["PUT", `${path}/agents`, { agentIds: [] }],
  ] as const;
  for (const [method, address, body] of requests) {
    // The method and address are compared as well, so that a failure shows which request it was.
    expect([method, address, (await bo.send(method, address, body)).status]).toEqual([method, address, 403]);
    // A client without a token is unknown and gets 401, while Bo is known but no administrator and
    // gets 403.
    expect((await new TestClient(engine.url).send(method, address, body)).status).toBe(401);
  }
  // The same list as before shows that none of the refused requests changed an account.
  expect((await ada.get("/api/admin/users")).body.users).toEqual(users);
});

test("a new account signs in; a changed, disabled or deleted one loses what it may at once", async () => {
  const engine = await openEngine();
  const ada = await signIn(engine, "Ada");
  const fay = { name: "Fay", email: "fay@test.example", password: "long enough", role: "user" };
  expect((await ada.post("/api/admin/users", { ...fay, password: "short" })).status).toBe(400);
  // The address differs from Ada's only in its capitals and still counts as taken; the error names
  // her.
  expect((await ada.post("/api/admin/users", { ...fay, email: "ADA@test.example" })).body.error).toContain("Ada");
  const { id } = (await ada.post("/api/admin/users", fay)).body;
  const { body } = await ada.post("/api/auth/login", fay);
  const fays = new TestClient(engine.url, body.token);
  const change = (changes: object) => ada.put(`/api/admin/users/${id}`, changes).then(({ status }) => status);

  // An empty change succeeds and leaves the role alone, as the 403 after it shows.
  expect(await change({})).toBe(200);
  expect((await fays.get("/api/admin/users")).status).toBe(403);
  expect(await change({ role: "admin" })).toBe(200);
  // Not awaited yet: the stream is opened while Fay is an administrator and has to end by itself
  // when the role is taken away below.
  const approvals = fays.events("/api/admin/approvals/stream");
  expect((await fays.get("/api/admin/users")).status).toBe(200);
  expect(await change({ role: "user" })).toBe(200);
  expect((await approvals).events).toEqual([{ type: "heartbeat", reconnect: true }]);
  // A new password ends the session that was opened with the old one, and the old password no
  // longer signs in.
  expect(await change({ password: "another one" })).toBe(200);
  expect((await fays.get("/api/auth/me")).status).toBe(401);
  expect((await ada.post("/api/auth/login", fay)).status).toBe(400);

  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  const bos = (await bo.get("/api/auth/me")).body.user.id;
  expect((await ada.put(`/api/admin/users/${bos}`, { status: "disabled" })).status).toBe(200);
  // Waits for the server to close a socket that was already open; the test would hang here if
  // disabling only affected new requests.
  await socket.closed;
  expect((await bo.get("/api/auth/me")).status).toBe(401);
  // A token of a disabled account cannot be exchanged for a fresh one either.
  expect((await bo.post("/api/auth/refresh", { token: bo.token })).status).toBe(401);

  expect((await ada.send("DELETE", `/api/admin/users/${id}`)).status).toBe(200);
  expect((await fays.get("/api/auth/me")).status).toBe(401);
  expect((await ada.send("DELETE", `/api/admin/users/${id}`)).status).toBe(404);
  const own = (await ada.get("/api/auth/me")).body.user.id;
  // Administrators can neither disable themselves nor give up their own role.
  for (const lockedOut of [{ status: "disabled" }, { role: "user" }])
    expect((await ada.put(`/api/admin/users/${own}`, lockedOut)).status).toBe(409);
});

test("the agents of a user are those that restricted agents admit", async () => {
  const engine = await openSample();
  const [jonas, ines] = await Promise.all([signIn(engine, "Jonas"), signIn(engine, "Ines")]);
  const { agents } = (await jonas.get("/api/admin/agents")).body;
  const { id } = (await ines.get("/api/auth/me")).body.user;
  const [agent] = agents;
  // Has to come first, since the list of admitted people only matters for a restricted agent.
  await jonas.put(`/api/admin/agents/${agent.id}`, { restricted: true });
  const set = (agentIds: string[]) => jonas.put(`/api/admin/users/${id}/agents`, { agentIds });
  const mayUse = async () => (await ines.get(`/api/admin/agents/${agent.id}/tools`)).status;

  await set([]);
  expect(await mayUse()).toBe(403);
  // One unknown agent among the ids is enough for a 404, whereas the list of an agent's users
  // silently drops unknown people.
  expect((await set([agent.id, "nobody"])).status).toBe(404);
  await set([agent.id, agents[1].id]);
  expect(await mayUse()).toBe(200);
  expect((await jonas.get(`/api/admin/users/${id}/agents`)).body.agents).toHaveLength(2);
  // The search ignores capitals. The count takes in both agents of the list, though only the first
  // was restricted here.
  const { users } = (await jonas.get("/api/admin/users?search=INES")).body;
  expect(users).toMatchObject([{ id, agent_count: 2 }]);

  // What the person said stays, and so do the lists in which they stood.
  await jonas.send("DELETE", `/api/admin/users/${id}`);
  for (const path of ["/api/channels", "/api/dms", "/api/users", "/api/admin/agent-access-requests"])
    expect([path, (await jonas.get(path)).status]).toEqual([path, 200]);
  const { dms } = (await jonas.get("/api/dms")).body;
  // The direct conversation is still listed under the name of the deleted person; only writing to
  // it is refused.
  const left = dms.find(({ name }: { name: string }) => name === "Ines Haverkamp");
  const socket = await jonas.socket(left.slug);
  socket.send({ type: "message", content: "Are you still there?" });
  expect(await socket.next("error")).toMatchObject({ error: "Ines Haverkamp has left, so nobody would read this." });
});

test("what people and agents wrote and have to do bears their new name", async () => {
  const engine = await openSample();
  const [jonas, tomasz] = await Promise.all([signIn(engine, "Jonas"), signIn(engine, "Tomasz")]);
  const room = "/api/channels/frost-alerts";
  const socket = await tomasz.socket("frost-alerts");
  socket.send({ type: "message", content: "The probes are packed." });
  // The message is sent before the renaming, so its author's name has to change afterwards.
  const { id } = await socket.next("message");
  const { members } = (await jonas.get(room)).body;
  const idOf = (name: string) => members.find((member: { name: string }) => member.name.startsWith(name)).member_id;
  // The ids are looked up by the old names and kept, because after the renaming those names would
  // find nobody.
  const renamed = [
    { path: `/api/admin/users/${idOf("Tomasz")}`, member: idOf("Tomasz"), name: "Tomek Kern" },
    { path: `/api/admin/agents/${idOf("Almanac")}`, member: idOf("Almanac"), name: "Yearbook" },
  ];
  for (const { path, member, name } of renamed) {
    // Assigned while the old name still holds. The title is the new name, only so that the task
    // can be found again below.
    await jonas.post(`${room}/tasks`, { title: name, assignedTo: member });
    expect((await jonas.put(path, { name })).status).toBe(200);
  }
  const { tasks } = (await jonas.get(`${room}/tasks`)).body;
  for (const { name } of renamed)
    expect(tasks.find(({ title }: { title: string }) => title === name).assigned_name).toBe(name);
  const { messages } = (await jonas.get(`${room}/messages?around=${id}`)).body;
  expect(messages.find((message: { id: string }) => message.id === id).author_name).toBe("Tomek Kern");
  // Whoever reads the new name mentions them by it.
  expect((await jonas.get(room)).body.members.map(({ slug }: { slug: string }) => slug)).toContain("tomek-kern");
});
