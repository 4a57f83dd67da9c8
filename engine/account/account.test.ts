/*
 * Tests accounts over HTTP and sockets: passwords, sign-in with Slack, connected accounts,
 * personal keys and saved items. Each test opens an engine of its own, so what one changes is not
 * there for the next. `signIn` gives a client that acts as that person, while a bare `TestClient`
 * is a stranger or carries a personal key. Where time, processor use or a race matters, a test
 * replaces a function of the running process, which works because the engine runs in that same
 * process.
 */
import { createHash, randomBytes } from "node:crypto";
import { request } from "node:https";
import { expect, test, vi } from "vitest";
import { Searches } from "../core/searches";
import { openEngine, openSample, signIn, TestClient, temporaryFolder } from "../test-client";

/**
 * Encodes fields as a browser does when it submits a form, for the pages that are not JSON.
 */
const form = (fields: Record<string, string>) => new URLSearchParams(fields).toString();
const formType = { "Content-Type": "application/x-www-form-urlencoded" };

test("a changed password needs the old one and leaves the person signed in", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const change = (body: object) => bo.put("/api/auth/me", body).then(({ status }) => status);
  expect(await change({ password: "a new password", currentPassword: "wrong" })).toBe(403);
  // Too short is refused even with the right old password, and with another status than a wrong
  // old one.
  expect(await change({ password: "short", currentPassword: "correct horse" })).toBe(400);
  expect(await change({ password: "a new password", currentPassword: "correct horse" })).toBe(200);
  // The client still uses the token from before the change.
  expect((await bo.get("/api/auth/me")).status).toBe(200);
  // The address is in capitals on purpose: upper and lower case must not matter at sign-in.
  const login = (password: string) => bo.post("/api/auth/login", { email: "BO@test.example", password });
  expect((await login("correct horse")).body.token).toBeUndefined();
  expect((await login("a new password")).body.user).toMatchObject({ name: "Bo", role: "user", has_password: true });
});

test("a password is changed once at a time, so that nobody fills the threads that all need", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  // Old and new are the same, so each request stays valid whichever of them is carried out first.
  const change = { password: "correct horse", currentPassword: "correct horse" };
  const all = await Promise.all(Array.from({ length: 20 }, () => bo.put("/api/auth/me", change)));
  const statuses = new Set(all.map(({ status }) => status));
  // A set drops the counts: what matters is that some got through, some were turned away, and
  // nothing else happened.
  expect(statuses).toEqual(new Set([200, 429]));
  // Once the crowd is gone a change works again, so the limit does not stick.
  expect((await bo.put("/api/auth/me", change)).status).toBe(200);
});

test("Slack sign-in gives one token for one code and its verifier", async () => {
  const engine = await openSample();
  const client = new TestClient(engine.url);
  const codeVerifier = randomBytes(32).toString("base64url");
  // The engine first sees just the hash; the verifier follows with the code. Whoever catches the
  // code alone cannot use it.
  const codeChallenge = createHash("sha256").update(codeVerifier).digest("base64url");
  const begin = (redirect: string) => client.post("/api/slack-login/begin", { redirect, codeChallenge });
  expect((await begin("https://elsewhere.example/")).status).toBe(400);

  // Goes the whole way that a browser would: begin, open the page, submit its form. Each call
  // begins anew and so has its own `state`. The answer comes back as it is, so a success shows as
  // 303 with its `location`.
  const enter = async (password: string, email = "chiara@halmwetter.example") => {
    const page = new URL((await begin("qor://auth-callback")).body.authorizeUrl);
    expect((await client.get(page.pathname + page.search)).body).toContain("Sign in with Slack");
    const state = page.searchParams.get("state") ?? "";
    return client.send("POST", page.pathname, form({ state, email, password }), formType);
  };
  // Without a password of its own the page would hand any website a token for this engine.
  expect((await enter("guess")).status).toBe(403);
  // Nor may the common one open the account of somebody who chose their own.
  const { email = "", password: common = "" } = engine.people.find(({ name }) => name.startsWith("Ines")) ?? {};
  const change = { password: "only Ines knows", currentPassword: common };
  expect((await (await signIn(engine, "Ines")).put("/api/auth/me", change)).status).toBe(200);
  // Her own password has replaced the common one on this page too: the common one gives 403, hers
  // 303.
  expect([(await enter(common, email)).status, (await enter(change.password, email)).status]).toEqual([403, 303]);
  // Signs in, takes the code from the redirect and exchanges it twice, so one call shows both the
  // first use and the second.
  const exchange = async (verifier: string) => {
    const back = new URL((await enter(engine.people[0]?.password ?? "")).headers.get("location") ?? "");
    const code = back.searchParams.get("code");
    const first = await client.post("/api/slack-login/exchange", { code, codeVerifier: verifier });
    return [first, await client.post("/api/slack-login/exchange", { code, codeVerifier: verifier })];
  };
  const [right, again] = await exchange(codeVerifier);
  expect(right?.body.user).toMatchObject({ name: "Chiara Montefusco", has_password: false });
  // The code was spent by the first exchange.
  expect(again?.status).toBe(400);
  // The code is fresh, but the verifier does not belong to the challenge that the sign-in began
  // with, so already the first exchange fails.
  expect((await exchange(randomBytes(32).toString("base64url")))[0]?.status).toBe(400);
});

test("whoever makes up addresses on the Slack page keeps nobody waiting who signs in", async () => {
  const engine = await openEngine();
  const client = new TestClient(engine.url);
  // 43 characters is the length of a SHA-256 hash in base64url. No code is exchanged here, so no
  // verifier has to match it.
  const start = { redirect: "qor://auth-callback", codeChallenge: "a".repeat(43) };
  const { authorizeUrl } = (await client.post("/api/slack-login/begin", start)).body;
  const state = new URL(authorizeUrl).searchParams.get("state");
  let refused = 0;
  // Thirty attempts start at once and are not awaited yet; each counts itself when it is refused.
  const strangers = Array.from({ length: 30 }, async (_, at) => {
    const { status } = await client.post("/sign-in/slack", { state, email: `${at}@made.up`, password: "x" });
    if (status === 403) refused++;
  });
  // Looks every millisecond for the first refusal, so that the sign-in below falls into the middle
  // of the rush.
  await vi.waitFor(() => expect(refused).toBeGreaterThan(0), { interval: 1 });
  await signIn(engine, "Bo");
  // Fewer than 15 of the 30 were done by then, so the sign-in did not have to queue behind them.
  expect(refused).toBeLessThan(strangers.length / 2);
  await Promise.all(strangers);
  // In the end all 30 got their 403; none was answered in another way.
  expect(refused).toBe(strangers.length);
});

test("a sign-in with Slack that was begun takes no place in the engine: it outlives a restart, not its time", async () => {
  // The folder is all that the two engines share.
  const dataDir = temporaryFolder();
  const engine = await openEngine({ dataDir });
  const start = { redirect: "qor://auth-callback", codeChallenge: "a".repeat(43) };
  const { authorizeUrl } = (await new TestClient(engine.url).post("/api/slack-login/begin", start)).body;
  await engine.close();
  // The second engine has its own address, so just the path and the query are taken over.
  const { pathname, search } = new URL(authorizeUrl);
  const visit = new TestClient((await openEngine({ dataDir, extra: {} })).url);
  expect((await visit.get(pathname + search)).status).toBe(200);
  // The clock now stands six minutes ahead, for the engine too. The same link that gave 200 is
  // then answered with 410.
  const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 6 * 60_000);
  expect((await visit.get(pathname + search)).status).toBe(410);
  // Otherwise the tests after this one would run with the frozen clock.
  clock.mockRestore();
});

test("web pages that try many passwords lock nobody's client out, nor a person who changes theirs", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const guess = (at: number) =>
    new TestClient(engine.url).post(
      "/api/auth/login",
      { email: `${" ".repeat(at)}bo@test.example`, password: `guess ${at}` },
      { Origin: "https://elsewhere.example" },
    );
  const tries = await Promise.all(Array.from({ length: 40 }, (_, at) => guess(at)));
  // How many are turned away is left open; it has to be at least one.
  expect(tries.filter(({ status }) => status === 429)).not.toHaveLength(0);
  expect((await signIn(engine, "Bo")).token).toBeTruthy();
  const change = { password: "a new password", currentPassword: "correct horse" };
  // Changing a password checks the old one as well, and the flood must not block that either.
  expect((await bo.put("/api/auth/me", change)).status).toBe(200);
});

test("an account is connected over https by the person who began", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  // The return address normally names the same provider; a second argument makes the two differ,
  // which must be refused.
  const start = (slug: string, back = slug) =>
    bo.post("/api/connections/start", { provider_slug: slug, return_to: `qor://connections/${back}` });
  expect((await start("nothing")).body.error).toBe("provider_not_found");
  expect((await start("github", "elsewhere")).body.error).toBe("invalid_return_to");

  const page = new URL((await start("github")).body.authorize_url);
  // Node's own `request` can be told to accept the engine's certificate, and it does not follow
  // redirects, so the target can be read from `location`.
  const answer = await new Promise<string | undefined>((resolve, reject) => {
    const options = { method: "POST", ca: engine.certificate, headers: formType };
    // Keeps the path but drops the query; `state` travels in the form instead.
    const sent = request(new URL(page.pathname, page), options, (response) => resolve(response.headers.location));
    sent.on("error", reject);
    sent.end(form({ state: page.searchParams.get("state") ?? "", account: "bo-codes" }));
  });
  // The ticket is the one group in the pattern. If the address looks different, `ticket` stays
  // undefined and the calls below fail.
  const [, ticket] = /^qor:\/\/connections\/github\?status=authorized&ticket=([\w-]{43})$/.exec(answer ?? "") ?? [];
  const finalize = (client: TestClient) => client.post("/api/connections/finalize", { ticket });
  // The order matters: the wrong person is refused without using up the ticket, the right one then
  // succeeds, and a second try finds it used.
  expect((await finalize(cy)).body.error).toBe("user_mismatch");
  expect((await finalize(bo)).body).toMatchObject({ status: "connected", connection: { account_label: "bo-codes" } });
  expect((await finalize(bo)).body.error).toBe("ticket_used");
});

test("a personal key reads what its owner can see, writes only with leave, and ends when revoked", async () => {
  const engine = await openEngine();
  const dee = await signIn(engine, "Dee");
  const make = async (write: boolean) =>
    new TestClient(engine.url, (await dee.post("/api/user/api-keys", { name: "laptop", write })).body.key);
  const call = async (client: TestClient, name: string, args: object) => {
    const { body } = await client.post("/workspace/mcp", {
      jsonrpc: "2.0",
      id: 1,
      method: "tools/call",
      params: { name, arguments: args },
    });
    // A call can fail in the protocol, answer with a text, or be refused before either; whichever
    // it is comes back, so the tests can compare strings.
    return body.error?.message ?? body.result?.content[0].text ?? body.error;
  };
  // The keys see what their owner sees, so she has to be in this channel. She does not join
  // "vault", which is refused below.
  await dee.post("/api/channels/lab/join", "");
  const [reader, writer] = [await make(false), await make(true)];
  // Without leave to write, the tool is not merely forbidden but unknown.
  expect(await call(reader, "post_message", { channel: "lab", text: "hello" })).toBe("There is no such tool.");
  expect(await call(writer, "post_message", { channel: "lab", text: "hello" })).toContain("cmsg_");
  expect(await call(reader, "read_messages", { channel: "lab" })).toContain("hello");
  expect(await call(reader, "read_messages", { channel: "vault" })).toBe("Only members can see this channel.");
  // A personal key works for the tools, yet does not count as a session for the account itself.
  expect((await reader.get("/api/auth/me")).status).toBe(401);

  const { keys } = (await dee.get("/api/user/api-keys")).body;
  expect(keys[0].last_used_at).not.toBeNull();
  // The first in the list is the reading key, and it is the one refused afterwards.
  await dee.send("DELETE", `/api/user/api-keys/${keys[0].id}`);
  expect((await reader.post("/workspace/mcp", { id: 1, method: "ping" })).status).toBe(401);
});

test("whoever revokes a key that they never saw, and makes it again, gets one that works", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  // Both the name and the request id stay the same, as when a client repeats a request whose
  // answer got lost.
  const make = async () =>
    (await bo.post("/api/user/api-keys", { name: "laptop" }, { "X-Client-Request-Id": "k-1" })).body.key;
  const lost = await make();
  // The repeat returns the same key, and the list below shows that no second one was made.
  expect(await make()).toBe(lost);
  const { keys } = (await bo.get("/api/user/api-keys")).body;
  expect(keys).toHaveLength(1);
  await bo.send("DELETE", `/api/user/api-keys/${keys[0].id}`);
  // After the revocation the same request id must lead to a new key, not to the remembered one,
  // which no longer works.
  const ping = await new TestClient(engine.url, await make()).post("/workspace/mcp", { id: 1, method: "ping" });
  expect(ping.status).toBe(200);
});

test("a tool with a personal key that takes too much of the engine's time has to wait, and its owner has not", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const tool = new TestClient(engine.url, (await bo.post("/api/user/api-keys", { name: "laptop" })).body.key);
  const search = async () => {
    const params = { name: "search_messages", arguments: { channel: "lab", query: "frost" } };
    return (await tool.post("/workspace/mcp", { id: 1, method: "tools/call", params })).body.result;
  };
  let looks = 0;
  // Readings are in microseconds and grow by 12 seconds with each look: 0, 12, 24 and so on. Any
  // work measured between two looks therefore seems to have cost at least 12 seconds.
  const processor = vi.spyOn(process, "cpuUsage").mockImplementation(() => ({ user: 12e6 * looks++, system: 0 }));
  // The first search still succeeds, since its cost is known only afterwards.
  expect((await search()).isError).toBeUndefined();
  processor.mockRestore();
  // The processor reads normally again, so this refusal comes from what was counted before.
  expect(await search()).toMatchObject({ isError: true, content: [{ text: expect.stringContaining("Try again") }] });
  // Her or his own session is not charged for what the tool used.
  expect((await bo.get("/api/channels")).status).toBe(200);
});

test("a tool finds nothing in a closed channel whose owner is taken out of it while it searches", async () => {
  const engine = await openEngine();
  const [ada, bo] = [await signIn(engine, "Ada"), await signIn(engine, "Bo")];
  const tool = new TestClient(engine.url, (await bo.post("/api/user/api-keys", { name: "laptop" })).body.key);
  const { id } = (await bo.get("/api/auth/me")).body.user;
  // Taken before the spy is set, so that the real search can still be run from inside it.
  const { run } = Searches.prototype;
  // Replaces one call. The owner is removed after the tool's search has been let in and before it
  // really runs. It has to be a `function`, not an arrow, because `this` must be the instance that
  // `run` is applied to.
  vi.spyOn(Searches.prototype, "run").mockImplementationOnce(async function (this: Searches, ...search) {
    expect((await ada.send("DELETE", `/api/channels/vault/members/${id}`)).status).toBe(200);
    return run.apply(this, search);
  });
  const params = { name: "search_messages", arguments: { channel: "vault", query: "key" } };
  const { result } = (await tool.post("/workspace/mcp", { id: 1, method: "tools/call", params })).body;
  // When the search began the owner was still a member, so the refusal must come from a check made
  // after that.
  expect(result).toMatchObject({ isError: true, content: [{ text: "Only members can see this channel." }] });
});

test("a message that is saved in its channel waits under Later, and is gone from both at once", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "water the quince" });
  const { id } = await socket.next("message");
  // Two views of one thing: the list under Later and the bookmarks of the channel. What is done in
  // one must show in the other.
  const saved = async () => (await bo.get("/api/me/saved-items")).body.items;
  const bookmarks = async () => (await bo.get("/api/channels/lab/bookmarks")).body.bookmarks;
  const bookmark = `/api/channels/lab/messages/${id}/bookmark`;
  await bo.post(bookmark);
  // Saving twice is harmless: the list still has one item, and `others` is empty.
  await bo.post(bookmark);
  const [item, ...others] = await saved();
  expect([item.preview, item.ref, others]).toEqual(["water the quince", { channelSlug: "lab", messageId: id }, []]);
  socket.send({ type: "message_edit", messageId: id, content: "water the pear" });
  await socket.next("message_edited");
  // The preview follows the message when its text is edited.
  expect(await saved()).toMatchObject([{ preview: "water the pear" }]);
  // Removed under Later and gone from the channel; further down it is saved under Later and
  // removed in the channel, the other way round.
  await bo.send("DELETE", `/api/me/saved-items/${item.id}`);
  expect(await bookmarks()).toEqual([]);
  await bo.post("/api/me/saved-items", { kind: "message", ref: { channelSlug: "lab", messageId: id } });
  expect(await bookmarks()).toHaveLength(1);
  await bo.send("DELETE", bookmark);
  expect(await saved()).toEqual([]);
});

test("what somebody has noted at a saved message outlives it", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "water the quince" });
  const { id: messageId } = await socket.next("message");
  // The message id is enough here; the channel is not named.
  const { item } = (await bo.post("/api/me/saved-items", { kind: "message", ref: { messageId } })).body;
  await bo.send("PATCH", `/api/me/saved-items/${item.id}`, { note: "Shelf 3" });
  socket.send({ type: "message_delete", messageId });
  await socket.next("message_deleted");
  const saved = async () => (await bo.get("/api/me/saved-items")).body.items;
  // With a note the item stays when its message is deleted, and a fixed sentence replaces the lost
  // text. It goes when its owner removes it.
  expect(await saved()).toMatchObject([{ note: "Shelf 3", preview: "This message was deleted." }]);
  await bo.send("DELETE", `/api/me/saved-items/${item.id}`);
  expect(await saved()).toEqual([]);
});

test("saved items keep their place while entries leave the list", async () => {
  const engine = await openEngine();
  const [bo, dee] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Dee")]);
  const socket = await bo.socket("vault");
  const save = (client: TestClient, id: unknown) =>
    client.post("/api/me/saved-items", { kind: "message", ref: { channelSlug: "vault", messageId: id } });
  const saved: string[] = [];
  for (const content of ["one", "two", "three", "four"]) {
    socket.send({ type: "message", content });
    const { id } = await socket.next("message");
    // Somebody outside the closed channel gets 404, not a hint that the message exists.
    expect((await save(dee, id)).status).toBe(404);
    const made = await save(bo, id);
    // The first save creates the item with 201; saving again answers 200 and adds nothing.
    expect([made.status, (await save(bo, id)).status]).toEqual([201, 200]);
    saved.push(made.body.item.id);
  }
  // Pages of two entries; the first is asked for without a cursor.
  const page = async (cursor?: string) =>
    (await bo.get(`/api/me/saved-items?status=in_progress&limit=2${cursor ? `&cursor=${cursor}` : ""}`)).body;
  const first = await page();
  expect(first.items.map(({ preview }: { preview: string }) => preview)).toEqual(["four", "three"]);
  // `saved` runs from oldest to newest, so index 3 is "four". It leaves the list, which is now
  // three, two, one. A cursor that merely counted two entries would go on at "one" and lose "two".
  await bo.send("PATCH", `/api/me/saved-items/${saved[3]}`, { status: "done" });
  const second = await page(first.nextCursor);
  expect(second.items.map(({ preview }: { preview: string }) => preview)).toEqual(["two", "one"]);
  // No cursor means that there is no further page.
  expect(second.nextCursor).toBeNull();
});

test("what the client's menus open in the browser is there, also for somebody who is not signed in", async () => {
  const { url } = await openEngine();
  for (const path of ["", "/releases", "/releases/latest", "/releases/tag/v9.9.9"]) {
    const page = await fetch(url + path);
    // The path is compared along with the rest, so a failure tells which page it was.
    expect([path, page.status, page.headers.get("content-type")]).toEqual([path, 200, "text/html; charset=utf-8"]);
  }
});
