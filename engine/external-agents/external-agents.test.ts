/*
 * Opens real engines on temporary folders and checks how outside agents are invited, called,
 * answered for, changed and revoked, using only HTTP routes, sockets and files on disk. The agents
 * are local HTTPS servers with certificates of their own: a guest agent that checks and signs with
 * the secrets it is told, or bare servers that count, hold or refuse requests. A server has to
 * listen before its engine opens, because the engine is given its origin. Calls go out in the
 * background, so tests poll for their outcome, and passTime stands in for long waits.
 */
import { createHmac } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { readCertificate } from "../core/certificate";
import type { EngineOptions } from "../index";
import { startGuestAgent } from "../outside/guest-agent";
import { openEngine, signIn, TestClient, temporaryFolder } from "../test-client";

/**
 * Most tests work in this channel. Ada may invite here; Bo can write here but is refused with
 * channel_admin_only when he invites.
 */
const lab = "/api/channels/lab/external-agents";

/** An engine, and an agent outside that knows the secrets which it is told. */
async function openWithGuest(reply: (text: string) => string | null, options: Partial<EngineOptions> = {}) {
  // Starts empty and is filled by invite, while the guest looks a secret up only when it needs
  // one. An agent that a test creates by posting directly has no entry here, so the guest turns
  // its calls away and the run ends as "rejected". Two tests below rely on that.
  const secrets = new Map<string, string>();
  const guest = await startGuestAgent({
    port: 0,
    certificate: readCertificate(temporaryFolder()),
    secretOf: (id) => secrets.get(id) ?? null,
    reply: ({ message }) => reply(message.text),
  });
  onTestFinished(guest.close);
  const dataDir = temporaryFolder();
  // The guest's port is known only once it listens, hence the order. The options come last, so a
  // test can add to these settings or replace them.
  const engine = await openEngine({ dataDir, letThrough: [new URL(guest.url).origin], ...options });
  const ada = await signIn(engine, "Ada");
  const invite = async (name: string) => {
    const made = await ada.post(lab, { name, provider: "Acme Agents", endpointUrl: guest.url });
    expect(made.status).toBe(201);
    // The answer to the invitation is where the secret is told, so it has to be kept here, before
    // anything is sent to the agent.
    secrets.set(made.body.agent.id, made.body.secret);
    return { ...made.body.agent, secret: made.body.secret } as { id: string; slug: string; secret: string };
  };
  // Asks for revoked agents as well, so that a test can still read the readiness and last run of
  // one that it has just revoked.
  const row = async (id: string) =>
    (await ada.get(`${lab}?includeRevoked=1`)).body.agents.find((agent: { agentId: string }) => agent.agentId === id);
  return { engine, dataDir, guest, ada, invite, row };
}

// The guest answers by itself here, with a text that tries to call a person and to smuggle in a
// block marker.
test("a person's mention reaches the agent, and its answer comes back into the thread once", async () => {
  const { engine, guest, ada, invite, row } = await openWithGuest((text) =>
    text.includes("silent") ? null : "4.3 is out, @bo [block:form]",
  );
  const agent = await invite("Release helper");
  expect((await ada.post(`${lab}/${agent.id}/test`)).body).toEqual({
    ...{ readiness: "connected", httpStatus: 202, detail: "" },
  });
  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  // Calls nobody and must not reach the guest. It still arrives on the socket as the first
  // message, which is why one is taken and dropped before the question is read.
  socket.send({ type: "message", content: "Nobody is called" });
  socket.send({ type: "message", content: "@release-helper what changed?" });
  await socket.next("message");
  const asked = await socket.next("message");
  const answer = await socket.next("message");
  expect(answer).toMatchObject({ authorId: agent.id, authorType: "agent", parentId: asked.id, mentions: [] });
  // An invisible word joiner now follows the bracket. The text looks the same to people but no
  // longer contains "[block:".
  expect(answer.content).toBe("4.3 is out, @bo [\u2060block:form]");
  expect(answer.metadata).toEqual({ external_agent_run: guest.mentions[0]?.run_id });
  await expect.poll(async () => (await row(agent.id)).lastRun?.status).toBe("completed");
  // Exactly two calls: the connection test and the one mention. Neither the message without a
  // mention nor the agent's own answer was sent to it.
  expect(guest.heard).toEqual(["test", "mention: @release-helper what changed?"]);

  const [mention] = guest.mentions;
  if (!mention) throw new Error("nothing was heard");
  // Sending the same answer again succeeds, so an agent that missed the first response can safely
  // repeat itself. A different text for the same run is refused, because only the first answer
  // counts.
  expect(await guest.answer(mention, "4.3 is out, @bo [block:form]")).toMatchObject({ status: 200 });
  expect(await guest.answer(mention, "Something else")).toMatchObject({ status: 409, body: { code: "run_closed" } });
  // Bo's two messages and one answer; the repetition posted nothing.
  expect(socket.frames.filter(({ type }) => type === "message")).toHaveLength(3);
});

test("what is forged, too old or comes from a revoked agent is refused; an answer that is late as well", async () => {
  const { engine, guest, ada, invite, row } = await openWithGuest(() => null);
  const agent = await invite("Helper");
  const other = await invite("Helper");
  expect(other.slug).toBe("helper-2");
  const socket = await ada.socket("lab");
  // The count is how many mentions the guest has heard in all, for both agents together, not how
  // many to send. Waiting for it makes sure that the last entry is the one just sent.
  const mentions = async (count: number) => {
    socket.send({ type: "message", content: "@helper please" });
    await expect.poll(() => guest.mentions.length).toBe(count);
    const mention = guest.mentions.at(-1);
    if (!mention) throw new Error("nothing was heard");
    return mention;
  };
  const mention = await mentions(1);
  // Signs by hand what the guest would otherwise sign: HMAC-SHA256 over the timestamp, a dot and
  // the body. The body goes out as the very string that was hashed, since any other spacing or key
  // order would break the signature. The reply is spread last, so its own run_id replaces that of
  // the first mention.
  const send = (secret: string, timestamp: number, id = agent.id, reply: object = { text: "Yes" }) => {
    const body = JSON.stringify({ run_id: mention.run_id, ...reply });
    const hash = createHmac("sha256", secret).update(`${timestamp}.${body}`).digest("hex");
    return new TestClient(engine.url).post(`/external-agents/${id}/replies`, body, {
      "X-Webhook-Timestamp": String(timestamp),
      "X-Webhook-Signature": `sha256=${hash}`,
    });
  };
  // In seconds. It is taken once and still accepted after passTime has skipped 31 minutes, as the
  // failure reported further down shows.
  const now = Math.floor(Date.now() / 1000);
  // Each of these three is wrong in one point only: a wrong secret at the right time, the right
  // secret 400 seconds late, and a sound signature by an agent to which the run does not belong.
  expect(await send("guess", now)).toMatchObject({ status: 401, body: { code: "invalid_signature" } });
  expect(await send(agent.secret, now - 400)).toMatchObject({ status: 401, body: { code: "stale_timestamp" } });
  expect(await send(other.secret, now, other.id)).toMatchObject({ status: 404, body: { code: "run_not_found" } });

  // Long enough for the accepted run to expire. The answer after it is signed correctly and is
  // refused only for being late.
  await engine.passTime(31 * 60_000);
  expect((await row(agent.id)).lastRun.status).toBe("expired");
  expect(await send(agent.secret, now)).toMatchObject({ status: 409, body: { code: "run_closed" } });

  const { run_id } = await mentions(2);
  // A null text with an error reports a failure instead of an answer. Ten characters 500 times
  // make an error of 5000, and a report that long is still taken.
  const failure = { run_id, text: null, error: "at line 1\n".repeat(500) };
  expect((await send(agent.secret, now, agent.id, failure)).body).toEqual({ run_id, status: "failed" });

  // Left unanswered on purpose, so that revoking the agent finds an open run. That run becomes
  // "expired", yet the late answer is told binding_revoked and not run_closed.
  const last = await mentions(3);
  expect((await ada.send("DELETE", `${lab}/${agent.id}`)).status).toBe(200);
  expect(await guest.answer(last, "Still here")).toMatchObject({ status: 409, body: { code: "binding_revoked" } });
  expect(await row(agent.id)).toMatchObject({ readiness: "disabled", lastRun: { status: "expired" } });
  const { members } = (await ada.get("/api/channels/lab")).body;
  expect(members.map(({ member_id }: { member_id: string }) => member_id)).toContain(agent.id);
  // Calls both, but only the second agent is still active. Three mentions were heard before, so
  // the fourth must be the only new one and must be for the other agent.
  socket.send({ type: "message", content: "@helper and @helper-2?" });
  await expect.poll(() => guest.mentions.length).toBe(4);
  expect(guest.mentions.at(-1)?.agent.id).toBe(other.id);
});

// Two engines run one after the other on the same data folder, the first closing in the middle of
// a call.
test("a mention that was on its way when the engine ended is not shown as on its way for ever", async () => {
  let heard = 0;
  // Counts the request and never answers it, which keeps the run at "dispatching" until the engine
  // closes.
  const server = createServer(readCertificate(temporaryFolder()), () => void heard++);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    // The requests are never answered, so their connections have to be cut; close alone would wait
    // for them.
    server.closeAllConnections();
    server.close();
  });
  const origin = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const options = { dataDir: temporaryFolder(), letThrough: [origin] };
  const before = await openEngine(options);
  const ada = await signIn(before, "Ada");
  await ada.post(lab, { name: "Slow", provider: "Acme", endpointUrl: origin });
  (await ada.socket("lab")).send({ type: "message", content: "@slow please" });
  // Closing any earlier could end the engine before the mention has left, and then there would be
  // no interrupted call to look at.
  await expect.poll(() => heard).toBe(1);
  await before.close();
  const after = await openEngine(options);
  await after.passTime(61_000);
  const [row] = (await (await signIn(after, "Ada")).get(lab)).body.agents;
  // Whether the agent took the mention before the engine closed cannot be known, and the status
  // says just that instead of claiming a rejection.
  expect(row.lastRun.status).toBe("acceptance_unknown");
});

test("an agent hears of its mentions one after the other, however long it takes", async () => {
  // Responses are kept open here until the loop below ends them, so the test decides how long the
  // agent takes for each mention.
  const held: ServerResponse[] = [];
  const server = createServer(readCertificate(temporaryFolder()), (_, response) => void held.push(response));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  const origin = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const engine = await openEngine({ letThrough: [origin] });
  const ada = await signIn(engine, "Ada");
  await ada.post(lab, { name: "Slow", provider: "Acme", endpointUrl: origin });
  const socket = await ada.socket("lab");
  for (const word of ["first", "second", "third"]) {
    socket.send({ type: "message", content: `@slow ${word}` });
    await socket.next("message");
  }
  // The same 31 minutes expire an accepted run in the test above. A run that is still being
  // delivered, or waits behind one, is not given up.
  await engine.passTime(31 * 60_000);
  expect((await ada.get(lab)).body.agents[0].lastRun.status).toBe("dispatching");
  for (const heard of [1, 2, 3]) {
    // The count has to be exact. If all three mentions went out together, it would be 3 at once
    // and never 1. So each further request may arrive only after the one before it has been
    // answered.
    await expect.poll(() => held.length).toBe(heard);
    held[heard - 1]?.writeHead(202).end();
  }
  await expect.poll(async () => (await ada.get(lab)).body.agents[0].lastRun.status).toBe("accepted");
});

test("an agent leaves a private channel with whoever invited it", async () => {
  const { engine, guest, ada } = await openWithGuest(() => null);
  const cy = await signIn(engine, "Cy");
  const id = async (person: TestClient) => (await person.get("/api/auth/me")).body.user.id;
  const { slug } = (await cy.post("/api/channels", { name: "Merger", is_private: true })).body.channel;
  const path = `/api/channels/${slug}`;
  // Ada has to be a member herself, so that she can write and read the list after Cy is gone.
  await cy.post(`${path}/members`, { memberId: await id(ada), memberType: "user" });
  await cy.post(`${path}/external-agents`, { name: "Notes", provider: "Acme", endpointUrl: guest.url });
  const socket = await ada.socket(slug);
  socket.send({ type: "message", content: "@notes hello" });
  const heard = async () => (await ada.get(`${path}/external-agents`)).body.agents[0]?.lastRun?.status;
  // The guest knows no secret for this agent and rejects the call. That is enough to show that the
  // mention reached it while Cy was still a member.
  await expect.poll(heard).toBe("rejected");
  expect((await ada.send("DELETE", `${path}/members/${await id(cy)}`)).status).toBe(200);
  socket.send({ type: "message", content: "@notes the offer is 4.2 million" });
  // Comes out undefined once the list has no first agent. The offer, written after Cy's removal,
  // therefore has no run in it.
  await expect.poll(heard).toBeUndefined();
});

test("an administrator's agent hears a private channel in which they aren't themselves, until they are dismissed", async () => {
  const { engine, guest, ada } = await openWithGuest(() => null);
  const cy = await signIn(engine, "Cy");
  const { slug } = (await cy.post("/api/channels", { name: "Merger", is_private: true })).body.channel;
  const agents = `/api/channels/${slug}/external-agents`;
  // Ada is not a member of Cy's private channel, yet her invitation works. The agent's place then
  // depends on her account instead of a membership.
  await ada.post(agents, { name: "Notes", provider: "Acme", endpointUrl: guest.url });
  const socket = await cy.socket(slug);
  socket.send({ type: "message", content: "@notes hello" });
  const heard = async () => (await cy.get(agents)).body.agents[0]?.lastRun?.status;
  // The guest knows no secret of it.
  await expect.poll(heard).toBe("rejected");
  // Disabling an account goes through the admin login, which gives a token of its own, so a
  // separate client carries it.
  const { token } = (await cy.post("/api/admin/login", { secret: engine.adminSecret })).body;
  const account = `/api/admin/users/${(await ada.get("/api/auth/me")).body.user.id}`;
  expect((await new TestClient(engine.url, token).put(account, { status: "disabled" })).status).toBe(200);
  socket.send({ type: "message", content: "@notes the offer is 4.2 million" });
  await expect.poll(heard).toBeUndefined();
});

test("credentials are answered once and lie in no file as they are", async () => {
  const routines = { routineHosts: ["routines.example"] };
  const { engine, dataDir, ada, invite } = await openWithGuest(() => null, { externalAgents: routines });
  const { secret } = await invite("Helper");
  const endpointUrl = "https://routines.example/r/1";
  const made = await ada.post(lab, { name: "W", transport: "grok_routine", endpointUrl, routineKey: "r0utine-key" });
  const { replyToken, agent } = made.body;
  const rotated = (await ada.post(`${lab}/${agent.id}/rotate-token`)).body.replyToken;
  const lists = JSON.stringify([
    (await ada.get(lab)).body,
    (await ada.get(`/api/admin/agents/${agent.id}`)).body,
    (await ada.get("/api/channels/lab")).body,
  ]);
  await engine.close();
  // Latin-1 turns every byte into one character, so binary files can be searched for plain text
  // too. The folder must hold files only, as reading a subfolder this way would throw.
  const files = readdirSync(dataDir).map((name) => readFileSync(join(dataDir, name), "latin1"));
  // The replaced reply token is searched for as well as the new one: rotating must not leave the
  // old one readable anywhere.
  for (const credential of [secret, "r0utine-key", replyToken, rotated])
    for (const text of [lists, ...files]) expect(text.includes(credential)).toBe(false);
});

/** A routine that only takes what it is sent. */
async function openRoutine() {
  const received: { authorization?: string; body: { reply: { run_id: string } } }[] = [];
  const server = createServer(readCertificate(temporaryFolder()), async (request, response) => {
    let body = "";
    for await (const piece of request) body += piece;
    received.push({ authorization: request.headers.authorization, body: JSON.parse(body) });
    // Only the key "good" is accepted. Refused calls are recorded too, as the push comes first, so
    // counts of received calls include them.
    response.writeHead(request.headers.authorization === "Bearer good" ? 200 : 403).end();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  return { received, origin: `https://127.0.0.1:${(server.address() as AddressInfo).port}` };
}

test("a routine is called with its key and answers through its tools, with the newest token only", async () => {
  const { received, origin } = await openRoutine();
  const engine = await openEngine({ letThrough: [origin], externalAgents: { routineHosts: ["127.0.0.1"] } });
  const ada = await signIn(engine, "Ada");
  const wanted = { name: "Weather", transport: "grok_routine", endpointUrl: `${origin}/r/1`, routineKey: "bad" };
  const { agent, replyToken } = (await ada.post(lab, wanted)).body;
  const row = async () => (await ada.get(lab)).body.agents[0];
  // Testing a routine checks the settings only and sends nothing, as the empty list below
  // confirms. Readiness therefore stays "unknown" and does not become "connected", as it does for
  // a webhook.
  expect((await ada.post(`${lab}/${agent.id}/test`)).body).toMatchObject({
    ...{ readiness: "unknown", detail: "preflight_ok", connectorSeenAt: null },
    preflight: { flag: true, key_readable: true, url_allowed: true, public_url_set: true },
  });
  expect(received).toEqual([]);

  const socket = await ada.socket("lab");
  const mention = async (count: number) => {
    socket.send({ type: "message", content: "@weather will it rain?" });
    await expect.poll(() => received.length).toBe(count);
    return received.at(-1)?.body.reply.run_id;
  };
  await mention(1);
  // The routine answered 403 to the key "bad". The new key is set on the same agent, which keeps
  // its id and slug.
  await expect.poll(async () => (await row()).readiness).toBe("needs_auth");
  expect((await ada.put(`${lab}/${agent.id}/routine`, { routineKey: "good" })).status).toBe(200);
  const run_id = await mention(2);
  expect(received[1]?.body).toMatchObject({ source: "qor", qor: { message: { text: "@weather will it rain?" } } });

  const newToken = (await ada.post(`${lab}/${agent.id}/rotate-token`)).body.replyToken;
  // A tool call as JSON-RPC. The token alone tells which agent is calling, since no agent id is
  // sent.
  const call = (token: string, name: string, args: object = {}) =>
    new TestClient(engine.url, token).post("/external-agents/mcp", {
      ...{ jsonrpc: "2.0", id: 1, method: "tools/call", params: { name, arguments: args } },
    });
  // Rotating ends the old token at once; there is no time in which both work.
  expect((await call(replyToken, "qor_whoami")).status).toBe(401);
  expect((await call(newToken, "qor_whoami")).body.result.content[0].text).toContain('"slug": "weather"');
  expect((await row()).connectorSeenAt).toBeTruthy();
  // Using a tool sets connectorSeenAt but does not make the agent "connected". That takes an
  // answer to a run, which follows below.
  expect((await row()).readiness).toBe("unknown");
  // One character over what is accepted. Tools report such errors inside the result, and the run
  // stays open, so the shorter answer after it still counts.
  const tooLong = await call(newToken, "qor_reply", { run_id, text: "x".repeat(4001) });
  expect(tooLong.body.result.isError).toBe(true);
  // Runs twice, once for each character. The second round repeats the same answer and must not be
  // an error.
  for (const _ of "12")
    expect((await call(newToken, "qor_reply", { run_id, text: "No" })).body.result.isError).toBeFalsy();
  expect(await row()).toMatchObject({ readiness: "connected", lastRun: { status: "completed" } });
  expect((await ada.get(`/api/channels/lab/messages`)).body.messages).toHaveLength(2);

  await mention(3);
  // Time may pass only after the routine has accepted the mention, because a run still being
  // delivered would not expire. Accepted but never answered is what makes the agent "degraded".
  await expect.poll(async () => (await row()).lastRun.status).toBe("accepted");
  await engine.passTime(31 * 60_000);
  expect(await row()).toMatchObject({ readiness: "degraded", readinessDetail: "no_reply" });
});

test("only those who may invite, attach and change", async () => {
  const engine = await openEngine({ externalAgents: { routineHosts: ["routines.example"] } });
  const [ada, bo, dee] = [await signIn(engine, "Ada"), await signIn(engine, "Bo"), await signIn(engine, "Dee")];
  const webhook = { name: "Helper", provider: "Acme", endpointUrl: "https://agent.example/hook" };
  const routine = { name: "W", transport: "grok_routine", endpointUrl: "https://routines.example/r", routineKey: "k" };
  const { slug } = (await bo.post("/api/channels", { name: "bo-place" })).body.channel;
  const place = `/api/channels/${slug}/external-agents`;
  // Who asks, method, path, body, then the status and code expected. The bodies are right but for
  // the point in question, such as a name of 81 characters where 80 are allowed. Dee is told that
  // the vault does not exist, not that it is closed to her.
  const refusals: [TestClient, string, string, object, number, string][] = [
    [bo, "POST", lab, webhook, 403, "channel_admin_only"],
    [dee, "GET", "/api/channels/vault/external-agents", {}, 404, "channel_not_found"],
    [bo, "POST", place, routine, 403, "grok_admin_only"],
    [
      ada,
      "POST",
      lab,
      { ...routine, endpointUrl: "https://elsewhere.example/r" },
      400,
      "grok_routine_host_not_allowed",
    ],
    [ada, "POST", lab, { ...webhook, endpointUrl: "https://a:b@agent.example/" }, 400, "invalid_endpoint_url"],
    [ada, "POST", lab, { ...webhook, endpointUrl: "http://agent.example/" }, 400, "invalid_endpoint_url"],
    [ada, "POST", lab, { ...webhook, name: "x".repeat(81) }, 400, "invalid_name"],
    [ada, "DELETE", `${lab}/agt_1`, {}, 404, "agent_not_found"],
    [bo, "GET", "/api/external-agents/bots", {}, 403, "bot_admin_only"],
    [ada, "GET", "/api/external-agents/bots/bot_1", {}, 404, "bot_not_found"],
  ];
  for (const [who, method, path, body, status, code] of refusals)
    expect(await who.send(method, path, method === "GET" ? undefined : body)).toMatchObject({ status, body: { code } });

  const bots = "/api/external-agents/bots";
  // The availability doubles as the name, so the lists below show directly which kind of bot was
  // offered. A bot has two ids: id for the bots routes, agentId for channels.
  const register = async (availability: string) =>
    (await ada.post(bots, { ...webhook, name: availability, transport: "signed_webhook", availability })).body.bot;
  const [open, closed] = [await register("open"), await register("admin_only")];
  const offered = async (who: TestClient) =>
    (await who.get("/api/directory/people?type=agent")).body.members.map(({ name }: { name: string }) => name);
  expect(await offered(bo)).toEqual(["open"]);
  expect(await offered(ada)).toEqual(["admin_only", "open"]);
  expect((await bo.post(`${place}/attach`, { agentId: closed.agentId })).body.code).toBe("bot_admin_only");
  expect((await bo.post(`${place}/attach`, { agentId: open.agentId })).body.alreadyAttached).toBe(false);
  // A registered bot cannot be made to listen to everything. The next test adds one by the same
  // route with "mention", and that works.
  const asMember = { memberId: open.agentId, memberType: "agent", listenMode: "always" };
  expect((await bo.post(`/api/channels/${slug}/members`, asMember)).status).toBe(400);
  // Bo could attach this bot to his channel but may not revoke it, and without scope=channel that
  // is what he asks for.
  expect((await bo.send("DELETE", `${place}/${open.agentId}`)).body.code).toBe("bot_admin_only");
  expect((await ada.get(`${bots}/${open.id}`)).body.bot).toMatchObject({ channelCount: 1, channels: [{ slug }] });
  expect((await ada.send("DELETE", `${bots}/${open.id}`)).body).toEqual({ channelsRemoved: 1 });

  const invited = (await bo.post(place, webhook)).body.agent;
  // An agent invited into one channel belongs to it and cannot be attached to another, even by
  // Ada. It is reported as not found among the bots.
  expect((await ada.post(`${lab}/attach`, { agentId: invited.id })).body.code).toBe("bot_not_found");
  // Taking an invited agent out of its only channel also revokes it. Doing so again is no error
  // but says that nothing was left to do.
  for (const answer of [
    { alreadyRemoved: false, revoked: true },
    { alreadyRemoved: true, revoked: false },
  ])
    expect((await bo.send("DELETE", `${place}/${invited.id}?scope=channel`)).body).toEqual(answer);
  expect((await bo.get("/api/user/agents")).body.agents).toEqual([]);
});

test("a registered bot is changed in place, answers in each of its channels, and is revoked in all of them", async () => {
  const { ada, engine, guest } = await openWithGuest(() => null, {
    externalAgents: { routineHosts: ["routines.example"] },
  });
  const bots = "/api/external-agents/bots";
  const webhook = { provider: "Acme", endpointUrl: guest.url, transport: "signed_webhook", availability: "open" };
  const { bot } = (await ada.post(bots, { ...webhook, name: "Crew" })).body;
  for (const slug of ["lab", "vault"]) {
    const member = { memberId: bot.agentId, memberType: "agent", listenMode: "mention" };
    expect((await ada.post(`/api/channels/${slug}/members`, member)).status).toBe(200);
  }
  const patch = (id: string, changes: object) => ada.send("PATCH", `${bots}/${id}`, changes);
  // The spaces around the name are trimmed, and both channels keep the bot, since only its record
  // changes.
  expect((await patch(bot.id, { name: " Crew two " })).body.bot).toMatchObject({ name: "Crew two", channelCount: 2 });
  expect((await patch(bot.id, {})).body.code).toBe("nothing_to_update");
  expect((await patch(bot.id, { routineKey: "k" })).body.code).toBe("not_grok_binding");
  const { members } = (await (await signIn(engine, "Bo")).get("/api/channels/vault")).body;
  expect(members.map(({ name }: { name: string }) => name)).toContain("Crew two");

  const routine = { endpointUrl: "https://routines.example/r", routineKey: "k", transport: "grok_routine" };
  const made = (await ada.post(bots, { ...routine, name: "Rain", availability: "admin_only" })).body;
  expect(made.replyToken).toBeTruthy();
  // A routine's address may have no query string, even on an allowed host.
  expect((await patch(made.bot.id, { endpointUrl: "https://routines.example/r?a=1" })).body.code).toBe(
    "invalid_routine_webhook_url",
  );
  expect((await ada.send("DELETE", `${bots}/${bot.id}`)).body).toEqual({ channelsRemoved: 2 });
  // Revoking is final: the bot can neither be changed nor attached again, though it stays in the
  // list below as "revoked".
  expect((await patch(bot.id, { name: "Back" })).body.code).toBe("binding_revoked");
  expect((await ada.post(`${lab}/attach`, { agentId: bot.agentId })).body.code).toBe("binding_revoked");
  expect((await ada.get(bots)).body.bots).toMatchObject([
    { status: "revoked", readiness: "disabled" },
    { name: "Rain" },
  ]);
});
