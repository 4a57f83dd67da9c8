import { createHmac } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import { expect, onTestFinished, test } from "vitest";
import { isOwnNetwork } from "../core/outside-request";
import { openEngine, openSample, signIn, TestClient } from "../test-client";

/** Somebody outside who writes down what comes, and refuses the first request. */
async function openOutside() {
  const received: { body: string; signature: string | undefined }[] = [];
  const server = createServer(async (request, response) => {
    let body = "";
    for await (const piece of request) body += piece;
    received.push({ body, signature: request.headers["x-webhook-signature"]?.toString() });
    // The request is already in the list here, so a length of 1 means the first one: it gets 503,
    // and every later one 200.
    response.writeHead(received.length === 1 ? 503 : 200).end("{}");
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  return { received, url: `http://127.0.0.1:${port}` };
}

// Covers the way in: token, event filter, template, and which agents start. The empty entry in
// `triggerAgents` must be skipped, not looked up.
test("what comes in is posted, with the right token only, and starts the connector's own agents", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const made = await jonas.post("/api/channels/frost-alerts/connectors", {
    name: "Forecast",
    type: "inbound_webhook",
    config: { authorName: "Forecast", triggerAgents: ["almanac", ""], filterEvents: ["frost"] },
  });
  const socket = await jonas.socket("frost-alerts");
  const outside = new TestClient(engine.url);
  const send = (token: string, event: string) =>
    outside.post(`${made.body.webhookUrl}?token=${token}`, { event, message: "@dispatch station 3 is cold" });
  expect((await send("guess", "frost")).status).toBe(401);
  // Both calls are answered 200, but "hail" is not in `filterEvents` and is dropped silently. The
  // next message on the socket must therefore be the one for "frost".
  for (const event of ["hail", "frost"]) expect((await send(made.body.token, event)).status).toBe(200);
  const text = "**Forecast**: @dispatch station 3 is cold";
  expect(await socket.next("message")).toMatchObject({
    authorType: "system",
    content: text,
    metadata: { source: "webhook", event: "frost", blocks: [{ type: "section", text: text.replaceAll("**", "*") }] },
  });
  expect(await socket.next("message")).toMatchObject({ authorName: "Almanac" });
  expect(socket.frames.flatMap((frame) => (frame.type === "typing" ? frame.userName : []))).toEqual(["Almanac"]);
  const { connectors } = (await jonas.get("/api/channels/frost-alerts/connectors")).body;
  // One success, not two: a filtered event returns before anything is noted.
  expect(connectors.at(-1)).toMatchObject({ id: made.body.id, success_count: 1, enabled: 1 });
  expect(JSON.stringify(connectors)).not.toContain(made.body.token);
});

test("what goes out is signed, safe in its template, and tried again; addresses inside are refused", async () => {
  const outside = await openOutside();
  const engine = await openEngine({ letThrough: [outside.url] });
  const bo = await signIn(engine, "Bo");
  const connect = async (config: object, type = "outbound_webhook") =>
    (await bo.post("/api/channels/lab/connectors", { name: "Out", type, config, sign: true })).body;
  const bodyTemplate = '{"text": "{{data.content}}", "by": "{{data.author}}"}';
  const { secret } = await connect({ url: `${outside.url}/hook`, events: ["post_message"], bodyTemplate });
  // Quotes and a line break would break the JSON of the template if they went in raw, and the
  // placeholder in the message must stay as written, not be filled in a second time.
  const content = 'He said "go"\n{{data.author}}';
  (await bo.socket("lab")).send({ type: "message", content });
  // One message makes two requests, as the first is answered 503 and tried again.
  await expect.poll(() => outside.received.length).toBe(2);
  const [, second] = outside.received;
  expect(JSON.parse(second?.body ?? "")).toEqual({ text: content, by: "Bo" });
  // Computed over the raw text that arrived, as a receiver would do it; parsing and writing the
  // JSON anew could change the bytes and so the signature.
  const signature = createHmac("sha256", secret)
    .update(second?.body ?? "")
    .digest("hex");
  expect(second?.signature).toBe(`sha256=${signature}`);

  // The engine's own address is on this machine and not in `letThrough`, so the call has to be
  // refused, and the test route reports that as an ordinary failure.
  const inside = await connect({ baseUrl: engine.url, authType: "bearer", authValue: "k3y" }, "api");
  const tried = (await bo.post(`/api/channels/lab/connectors/${inside.id}/test`)).body;
  expect(tried).toMatchObject({
    ok: false,
    error: "Addresses of this machine or its network cannot be called, unless QOR_ENGINE_LET_THROUGH names them.",
  });
  expect(JSON.stringify((await bo.get("/api/channels/lab/connectors")).body)).not.toContain("k3y");
});

test("what is switched off while it tries again sends no more", async () => {
  // A placeholder at first: the server has to run before the connector exists, and the real
  // function needs the connector's id.
  let switchOff = async () => {};
  let calls = 0;
  const outside = createServer(async (_, response) => {
    calls++;
    // Waits until the connector is off before answering 503, so the failure reaches the engine
    // with the switch already made. With `retryCount` 2 there would otherwise be up to three
    // calls.
    await switchOff();
    response.writeHead(503).end();
  });
  await new Promise<void>((resolve) => outside.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void outside.close());
  const url = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
  const bo = await signIn(await openEngine({ letThrough: [url] }), "Bo");
  const connectors = "/api/channels/lab/connectors";
  const config = { url, events: ["post_message"], retryCount: 2 };
  const { id } = (await bo.post(connectors, { name: "Out", type: "outbound_webhook", config })).body;
  switchOff = async () => void (await bo.put(`${connectors}/${id}`, { enabled: false }));
  (await bo.socket("lab")).send({ type: "message", content: "Frost" });
  await expect.poll(async () => (await bo.get(`${connectors}/${id}/logs`)).body.logs.length).toBe(1);
  // Leaves time for a second attempt that should not come; the log entry alone would not prove its
  // absence.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(calls).toBe(1);
});

test("hosts that don't answer keep no other webhook of the same person waiting", async () => {
  let failed = 0;
  // Eight webhooks with three attempts each make 24 refusals for the first message. From the 25th
  // request on nothing is answered, and the connection hangs.
  const down = createServer((_, response) => void (++failed <= 24 && response.writeHead(503).end()));
  await new Promise<void>((resolve) => down.listen(0, "127.0.0.1", resolve));
  // The hanging requests never end by themselves, so `close` alone would wait for them.
  onTestFinished(() => {
    down.closeAllConnections();
    down.close();
  });
  const downUrl = `http://127.0.0.1:${(down.address() as AddressInfo).port}`;
  const outside = await openOutside();
  const bo = await signIn(await openEngine({ letThrough: [downUrl, outside.url] }), "Bo");
  // Eight failing webhooks are as many as `toldAtOnce` in connectors.ts, enough to fill all places
  // of one group. The ninth goes to the host that recovers.
  for (const url of [...Array(8).fill(downUrl), outside.url]) {
    const config = { url, events: ["post_message"], retryCount: 2 };
    await bo.post("/api/channels/lab/connectors", { name: "Out", type: "outbound_webhook", config });
  }
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "Frost" });
  // After this the eight hosts count as failing and the ninth as answering, since its second
  // attempt got 200. The two groups have separate places.
  await expect.poll(() => [failed, outside.received.length]).toEqual([24, 2]);
  socket.send({ type: "message", content: "Hail" });
  // The eight now hold their places without an end, and the third request must still get through.
  // If all shared the same places, this would time out.
  await expect.poll(() => outside.received.length).toBe(3);
});

test("agents of a channel use its interfaces, without seeing the credential", async () => {
  const asked: (string | undefined)[] = [];
  const outside = createServer((request, response) => {
    asked.push(`${request.url} ${request.headers.authorization}`);
    response.end('{"growers":14}');
  });
  await new Promise<void>((resolve) => outside.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void outside.close());
  const url = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
  const engine = await openSample({ letThrough: [url] });
  const jonas = await signIn(engine, "Jonas");
  const config = { baseUrl: `${url}/v1/`, authType: "bearer", authValue: "k3y" };
  await jonas.post("/api/channels/frost-alerts/connectors", { name: "Address book", type: "api", config });
  const socket = await jonas.socket("frost-alerts");
  socket.send({ type: "message", content: "@almanac call the connector address book /growers" });
  // The first message is Jonas's own, coming back over the socket; the agent's answer is the
  // second.
  await socket.next("message");
  expect((await socket.next("message")).content).toContain('{"growers":14}');
  // The base ends in a slash and the path begins with one, but exactly one stands between them.
  // The name was also found despite its different case.
  expect(asked).toEqual(["/v1/growers Bearer k3y"]);
  expect(JSON.stringify(socket.frames)).not.toContain("k3y");

  // Below `/v1/` this path resolves to `/keys`, outside the base address, so `apiRequest` throws
  // before anything is sent. That is why `asked` still has one entry at the end.
  socket.send({ type: "message", content: "@almanac call the connector address book /../keys" });
  await socket.next("message");
  expect((await socket.next("message")).content).toContain("leads out of the connector's address");
  expect(asked).toHaveLength(1);
});

test("of what a host sends without an end only the beginning is read", async () => {
  // Writes 50,000 characters and never ends the response. The engine stops after `longestAnswer`,
  // 10,000; if it waited for the end, the test route would not answer.
  const outside = createServer((_, response) => void response.write("a".repeat(50_000)));
  await new Promise<void>((resolve) => outside.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void outside.close().closeAllConnections());
  const url = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
  const bo = await signIn(await openEngine({ letThrough: [url] }), "Bo");
  const path = "/api/channels/lab/connectors";
  const { id } = (await bo.post(path, { name: "Book", type: "api", config: { baseUrl: url } })).body;
  expect((await bo.post(`${path}/${id}/test`)).body).toMatchObject({ ok: true });
});

// Two ways to lose the right to read a channel, each with the path that brings it about. Both must
// have the same effect on the webhooks left behind.
test.each([
  ["has left the private channel", "vault", (id: string) => `/api/channels/vault/members/${id}`],
  ["has no account any more", "lab", (id: string) => `/api/admin/users/${id}`],
])("a webhook whose maker %s is switched off, until somebody else wants it", async (_, slug, leaving) => {
  const outside = await openOutside();
  const engine = await openEngine({ letThrough: [outside.url] });
  const [ada, cy] = [await signIn(engine, "Ada"), await signIn(engine, "Cy")];
  const cyId = (await cy.get("/api/auth/me")).body.user.id;
  await ada.post(`/api/channels/${slug}/members`, { memberId: cyId, memberType: "user" });
  const path = `/api/channels/${slug}/connectors`;
  // Without retries there is a single attempt, so the 503 for the first request does not lead to a
  // second one that would upset the count below.
  const config = { url: outside.url, events: ["post_message"], retryCount: 0 };
  const { id } = (await cy.post(path, { name: "Out", type: "outbound_webhook", config })).body;
  const inbound = (await cy.post(path, { name: "In", type: "inbound_webhook", config: {} })).body;
  expect((await ada.send("DELETE", leaving(cyId))).status).toBe(200);

  const socket = await ada.socket(slug);
  const say = async (content: string) => {
    socket.send({ type: "message", content });
    await socket.next("message");
  };
  // This message makes the engine look whether the maker may still read the channel. It switches
  // the webhook off instead of sending, so the text must never reach the outside.
  await say("The code is 4711.");
  // The token is still right, but its connector's maker is gone: the call switches the inbound one
  // off too and posts nothing.
  await cy.post(`${inbound.webhookUrl}?token=${inbound.token}`, { message: "Hello" });
  const { connectors } = (await ada.get(path)).body;
  expect(connectors).toMatchObject([{ enabled: 0 }, { enabled: 0 }]);
  expect((await ada.get(`${path}/${id}/logs`)).body.logs[0].error).toContain("can't read the channel any more");

  // Ada becomes its maker by this, so the same check now passes for her.
  await ada.put(`${path}/${id}`, { enabled: true });
  await say("Water the beds.");
  await expect.poll(() => outside.received).toHaveLength(1);
  expect(outside.received[0]?.body).toContain("Water the beds.");
  // Just Ada's two messages; "Hello" from the inbound webhook is not among them.
  expect((await ada.get(`/api/channels/${slug}/messages?limit=10`)).body.messages).toHaveLength(2);
});

test("one whose answer was lost is there once, and the repeat still tells its secret", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const wanted = { name: "In", type: "inbound_webhook", config: {} };
  // The same request id both times, as a client would send when it never got the first answer.
  const make = () => bo.post("/api/channels/lab/connectors", wanted, { "X-Client-Request-Id": "k-1" });
  const { token } = (await make()).body;
  expect(token).toEqual(expect.any(String));
  expect((await make()).body.token).toBe(token);
  expect((await bo.get("/api/channels/lab/connectors")).body.connectors).toHaveLength(1);
});

test("those of an archived channel can still be read, by its members", async () => {
  const engine = await openEngine();
  const [ada, bo, dee] = [await signIn(engine, "Ada"), await signIn(engine, "Bo"), await signIn(engine, "Dee")];
  const connectors = "/api/channels/lab/connectors";
  const { id } = (await bo.post(connectors, { name: "Rain", type: "inbound_webhook", config: {} })).body;
  const { channels } = (await ada.get("/api/admin/channels?search=lab")).body;
  await ada.put(`/api/admin/channels/${channels[0].id}`, { status: "archived" });
  // Bo is a member and may read both list and log; Dee is not, and gets 403. Changing is refused
  // even to Bo, with 400.
  const reads = [await bo.get(connectors), await bo.get(`${connectors}/${id}/logs`), await dee.get(connectors)];
  expect(reads.map(({ status }) => status)).toEqual([200, 200, 403]);
  expect((await bo.put(`${connectors}/${id}`, { enabled: false })).status).toBe(400);
});

test("whoever knows a connector's address can't fill its channel without end", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const config = { type: "inbound_webhook", name: "Rain", config: {} };
  const { webhookUrl, token } = (await bo.post("/api/channels/lab/connectors", config)).body;
  const outside = new TestClient(engine.url);
  const send = () => outside.post(`${webhookUrl}?token=${token}`, { message: "It rains" });
  const answers = await Promise.all(Array.from({ length: 150 }, send));
  const refused = answers.filter(({ status }) => status === 429);
  // A burst of 100 with one more each second leaves about 50 of 150 refused. The lower bound
  // allows for places that come free while the requests run.
  expect(refused.length).toBeGreaterThan(20);
  expect(refused[0]?.headers.get("retry-after")).toBeTruthy();
});

test("a custom header needs a name: without one the key would stand there, and in the log", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  const create = (authValue: string) => {
    const config = { baseUrl: "https://api.example", authType: "header", authValue };
    return jonas.post("/api/channels/frost-alerts/connectors", { name: "Growers", type: "api", config });
  };
  // In turn: no name at all, a space in the name, a line break in the value, and one that is
  // right.
  const answers = await Promise.all(["k3y", "my key: k3y", "X-Key: k3\r\ny", "X-Key: k3y"].map(create));
  expect(answers.map(({ status }) => status)).toEqual([400, 400, 400, 200]);
});

test.each([
  ["127.0.0.1", true],
  ["10.1.2.3", true],
  ["169.254.169.254", true],
  ["::1", true],
  ["::ffff:192.168.0.1", true],
  ["fd00::1", true],
  ["::ffff:7f00:1", true],
  ["64:ff9b::a01:203", true],
  ["93.184.216.34", false],
  ["2606:2800:220:1::1", false],
])("%s belongs to this machine's networks: %s", (address, isOwn) => {
  expect(isOwnNetwork(address)).toBe(isOwn);
});

test("each address of this machine does, also a public one", () => {
  const own = Object.values(networkInterfaces()).flatMap((all = []) => all.map(({ address }) => address));
  // Compares the list of addresses that were missed with an empty one, so a failure names them.
  expect(own.filter((address) => !isOwnNetwork(address))).toEqual([]);
});
