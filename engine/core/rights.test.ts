/*
 * Asks a running engine, over HTTP and WebSocket, what each kind of credential opens, and what
 * becomes of it when it expires, when a password is changed or when a right is taken away. Every
 * test opens an engine of its own, so limits that one has used up or passwords that it has changed
 * don't reach the next. Clients come from `signIn` with a person's token, or from `new TestClient`
 * with a token that the test picks, or with none. Several tests depend on order: a credential is
 * first obtained or used while it is good, then something changes, and then the same credential is
 * tried again.
 */
import { createHmac } from "node:crypto";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { request } from "node:http";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { WebSocket } from "ws";
import { openEngine, openSample, signIn, TestClient, temporaryFolder } from "../test-client";

test("each credential opens only what it is good for", async () => {
  const engine = await openEngine();
  const [ada, bo] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Bo")]);
  const nobody = new TestClient(engine.url);
  const admin = await nobody.post("/api/admin/login", { secret: engine.adminSecret });
  // Five seconds are asked for and the answer below says 60: a lifetime that is too short is
  // raised, not refused.
  const app = await bo.post("/api/auth/app-token", {
    audience: "dev.tamberlyn.wiki",
    scopes: ["wiki.read"],
    ttlSeconds: 5,
  });
  expect(app.body.expiresIn).toBe(60);

  const own = "/api/auth/me";
  const console = "/api/admin/channels";
  // 401 stands where the credential doesn't count at that address at all, 403 where the person is
  // known but lacks the right. So Bo's own token gets 403 from the console, while his app token
  // gets 401 from it. The changed token keeps its head and claims and loses only the last four
  // characters of its signature, so nothing but the signature can give it away.
  const cases: [string, string | null, string, number][] = [
    ["no credential", null, own, 401],
    ["a user token", bo.token, own, 200],
    ["a user token whose signature was changed", `${bo.token?.slice(0, -4)}AAAA`, own, 401],
    ["an app token", app.body.token, own, 401],
    ["an app token", app.body.token, console, 401],
    ["the administrator's token", admin.body.token, console, 200],
    ["the administrator's token", admin.body.token, own, 401],
    ["a plain user's token", bo.token, console, 403],
    ["an administrator's user token", ada.token, console, 200],
  ];
  // The credential and the path are compared along with the status, so that a failure names the
  // case that it belongs to.
  for (const [credential, token, path, status] of cases)
    expect([credential, path, (await new TestClient(engine.url, token).get(path)).status]).toEqual([
      credential,
      path,
      status,
    ]);
  // Looks for the token and not at the status: whatever the answer says, it must not hand one out.
  expect((await nobody.post("/api/admin/login", { secret: "guessed" })).body.token).toBeUndefined();
  // A person's own questions are closed to the console, but 401 would make it drop a good session.
  const answer = await new TestClient(engine.url, admin.body.token).post("/api/admin/ui-actions/ask_1/respond");
  expect(answer.status).toBe(404);
});

test("an expired token is refused but can be renewed; one of another kind cannot", async () => {
  // The test chooses the folder itself, because it has to read the engine's signing key from
  // there.
  const dataDir = temporaryFolder();
  const engine = await openEngine({ dataDir });
  const bo = await signIn(engine, "Bo");
  const { tokenKey } = JSON.parse(readFileSync(join(dataDir, "secrets.json"), "utf8"));
  // The old signature, the third part, is dropped: `sign` makes one that fits the changed claims.
  const [head, body = ""] = bo.token?.split(".") ?? [];
  // Takes Bo's real claims, lays the changes over them and signs head and body anew with the
  // engine's own key. The signature is therefore right each time, and a refusal can come only from
  // the claim that was changed.
  const sign = (changes: object) => {
    const claims = { ...JSON.parse(Buffer.from(body, "base64url").toString()), ...changes };
    const text = `${head}.${Buffer.from(JSON.stringify(claims)).toString("base64url")}`;
    return `${text}.${createHmac("sha256", tokenKey).update(text).digest("base64url")}`;
  };
  // Whether it is read as seconds or as milliseconds, 1 lies at the very beginning of 1970, so
  // this token ran out long ago.
  const old = sign({ exp: 1 });

  expect((await new TestClient(engine.url, old).get("/api/auth/me")).status).toBe(401);
  const renewed = await bo.post("/api/auth/refresh", { token: old });
  // It isn't enough that a token comes back: it must open the page that the old one no longer did,
  // and for the same person.
  expect((await new TestClient(engine.url, renewed.body.token).get("/api/auth/me")).body.user.name).toBe("Bo");
  // Only `kind` differs here, and the end is left as it was. The refusal is thus about the kind,
  // not about the signature or the time.
  expect((await bo.post("/api/auth/refresh", { token: sign({ kind: "admin" }) })).status).toBe(401);
});

test("a new password ends every other sign-in, also renewed ones, and no renewal of the one in which it was chosen", async () => {
  const engine = await openEngine();
  // The same person twice: two separate sign-ins, of which only the one that chooses the new
  // password may outlast it.
  const [own, stolen] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Bo")]);
  // The token to renew travels in the body, so `own` can ask for the renewal of another client's
  // token too. What comes back is a client with the new token; the one that was passed in keeps
  // its old one.
  const renew = async ({ token }: TestClient) =>
    new TestClient(engine.url, (await own.post("/api/auth/refresh", { token })).body.token);
  // Renewed before the password changes, so that there are descendants of both sign-ins which must
  // share the fate of their origin.
  const [ownRenewed, stolenRenewed] = await Promise.all([renew(own), renew(stolen)]);
  const socket = await stolen.socket("lab");
  // The ticket is fetched while the sign-in is still good and used only after the change: what was
  // handed out earlier must end with it.
  const { ticket } = (await stolen.post("/api/channels/lab/ws-ticket")).body;
  const { password } = engine.people.find(({ name }) => name === "Bo") ?? {};
  // The password is changed with the renewed token, not with the first one. Below, `own` must
  // still work as well, so what is kept is the whole sign-in and not just the token that made the
  // request.
  expect((await ownRenewed.put("/api/auth/me", { currentPassword: password, password: "another one" })).status).toBe(
    200,
  );

  // The engine has to close the open socket by itself. If it didn't, this would wait until the
  // test runs out of time.
  await socket.closed;
  const late = new WebSocket(`${engine.url.replace("http", "ws")}/api/channels/lab/ws?ticket=${ticket}`);
  // Asked for "error" by name, `once` resolves with the event's arguments instead of rejecting,
  // hence a list of one. If the ticket still opened the socket, no error would come and the test
  // would time out.
  expect((await once(late, "error")).length).toBe(1);
  // Gives two statuses, for using the token and for renewing it. Both matter: a token that is
  // refused but can still be renewed would lead straight back in.
  const mayStill = async (client: TestClient) => [
    (await client.get("/api/auth/me")).status,
    (await client.post("/api/auth/refresh", { token: client.token })).status,
  ];
  // The third client is renewed only now, after the change, and must be as good as the two from
  // before it.
  for (const client of [own, ownRenewed, await renew(own)]) expect(await mayStill(client)).toEqual([200, 200]);
  for (const client of [stolen, stolenRenewed]) expect(await mayStill(client)).toEqual([401, 401]);
});

test("an administrator's credential that has run out hears of no more approvals", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { token } = (await jonas.post("/api/admin/login", { secret: engine.adminSecret })).body;
  // Not awaited yet: the stream has to be open while the clock moves, and its events are collected
  // until it ends.
  const stream = new TestClient(engine.url, token).events("/api/admin/approvals/stream");
  // Shows that the credential is good before the clock is moved; otherwise the stream might end
  // for another reason than its age.
  await vi.waitFor(async () =>
    expect((await new TestClient(engine.url, token).get("/api/admin/approvals")).status).toBe(200),
  );
  // Only `Date` is replaced. Timers go on in real time, so connections and intervals keep working
  // while the date jumps nine hours ahead, past the end of the credential.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 9 * 60 * 60_000 });
  // Registered as a clean-up, so that the real clock comes back even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  // Signs in again after the jump, so that this token is dated by the new time and not by the old.
  const later = await signIn(engine, "Jonas");
  // What becomes of the chat doesn't matter here. The `catch` keeps its failure from counting as
  // an unhandled rejection when the engine goes away.
  void later.chat("dispatch", "tell the growers").catch(() => undefined);
  // The whole list is compared: the stream ends with one request to reconnect, and a single
  // approval before or after it would fail the test.
  expect((await stream).events).toEqual([{ type: "heartbeat", reconnect: true }]);
});

test("whoever loses the administrator's right while their request is on its way changes nothing", async () => {
  const engine = await openEngine();
  const ada = await signIn(engine, "Ada");
  const { token } = (await ada.post("/api/admin/login", { secret: engine.adminSecret })).body;
  const console = new TestClient(engine.url, token);
  // `Content-Length` below takes the number of characters for the number of bytes, which holds
  // only as long as this text is plain ASCII.
  const body = JSON.stringify({ name: "Eve", email: "eve@test.example", password: "another one", role: "admin" });
  // Made with Node's own `request`, because the body has to go out in two pieces with something
  // happening in between.
  const creating = request(`${engine.url}/api/admin/users`, {
    method: "POST",
    headers: {
      Authorization: `Bearer ${ada.token}`,
      "Content-Type": "application/json",
      "Content-Length": body.length,
    },
  });
  // The first piece takes the headers along. The engine now has Ada's token, from a time when she
  // was still an administrator, and waits for the rest of the body.
  creating.write(body.slice(0, 5));
  // Gives the beginning of the request time to arrive. Without it the right might be gone before
  // the engine has seen anything, and the test would show less than it says.
  await new Promise((resolve) => setTimeout(resolve, 100));
  const { users } = (await console.get("/api/admin/users")).body;
  const { id } = users.find(({ name }: { name: string }) => name.startsWith("Ada"));
  // Done with the token from the administrator's secret, which doesn't hang on Ada's role.
  expect((await console.put(`/api/admin/users/${id}`, { role: "user" })).status).toBe(200);
  creating.end(body.slice(5));
  const [response] = await once(creating, "response");
  // The right has to be looked at once the body is complete. Looked at only when the headers came,
  // it would still have been there.
  expect(response.statusCode).toBe(403);
});

test("a password can't be found by trying, and other people still get in", async () => {
  const engine = await openEngine();
  const nobody = new TestClient(engine.url);
  let guessed = 0;
  // Counts up, so that no two guesses are alike and a repeated password can't be the reason for a
  // refusal.
  const guess = (email: string) => nobody.post("/api/auth/login", { email, password: `guess ${guessed++}` });
  for (const email of ["bo@test.example", "nobody@test.example"]) {
    const all = await Promise.all(Array.from({ length: 40 }, () => guess(email)));
    // At least 8 of 40 simultaneous guesses are turned away, so at most 32 were tried, though none
    // of them could wait for another's result. The same is asked for both addresses.
    expect(all.filter(({ status }) => status === 429).length).toBeGreaterThanOrEqual(8);
  }
  expect((await guess(" BO@test.example")).body.error).toContain("too many wrong passwords");
  // By now 81 guesses have come from this same machine. Cy still gets in, so the limit can't be
  // for the sender alone.
  expect((await signIn(engine, "Cy")).token).toBeTruthy();
});

test("pages of another origin can read every answer, refusals too", async () => {
  const engine = await openEngine();
  const nobody = new TestClient(engine.url);
  // One answer from each stage at which a request can end: the browser's question beforehand, the
  // missing credential, an unknown address, an address that can't be decoded ("%zz" is no
  // percent-encoding) and a body that breaks off.
  const answers = [
    await nobody.send("OPTIONS", "/api/auth/me"),
    await nobody.get("/api/auth/me"),
    await nobody.get("/api/nowhere"),
    await nobody.get("/api/channels/%zz"),
    await nobody.post("/api/auth/login", "{"),
  ];
  // Browsers send the OPTIONS request without credentials, so it has to succeed where the GET of
  // the same address gets 401.
  expect(answers.map(({ status }) => status)).toEqual([204, 401, 404, 400, 400]);
  // Without this header a browser hides the answer from the page, which then couldn't tell a
  // refusal from a broken connection.
  for (const { headers } of answers) expect(headers.get("access-control-allow-origin")).toBe("*");
});

test("bodies are read as the pages send them", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  // 409 and not 400: the empty body was accepted, and the refusal is about the state of things.
  expect((await bo.post("/api/channels/lab/join", "")).status).toBe(409);
  expect((await bo.send("DELETE", "/api/channels/lab/messages/cmsg_none/bookmark", "")).body).toEqual({});
  // JSON under the type of plain text. The error below speaks of the person, which it can do only
  // if `userId` was read from the body.
  const plain = await bo.send("POST", "/api/dms", JSON.stringify({ userId: "nobody" }), {
    "Content-Type": "text/plain",
  });
  expect(plain.body.error).toBe("There is no such person.");
});
