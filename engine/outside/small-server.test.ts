/*
 * Tries over real HTTP what the small servers must refuse, and whether they still answer
 * afterwards. Every test starts its own servers on port 0, so none depends on a port being free.
 * The wiki stands for the limits that all of them get from `serveAll`, and its `/?signedOut=1`
 * page serves as the probe, because it answers 200 without a session. The mailbox is tried for its
 * own rule about recipients.
 */
import { request } from "node:http";
import { expect, onTestFinished, test } from "vitest";
import { workedMs } from "../../src/shared/worked-ms";
import { startMailbox } from "./services";
import { startWiki } from "./tool-pages";

test("what a tool can't read is refused, and the tool goes on", async () => {
  const wiki = await startWiki(0, "http://127.0.0.1:9", () => null);
  const statusOf = (path: string, headers = {}) =>
    new Promise<number | undefined>((resolve, reject) => {
      const visit = request(wiki.url, { path, headers }, (answer) => {
        // An unread body would hold on to the connection; only the status matters here.
        answer.resume();
        resolve(answer.statusCode);
      });
      // A timeout alone does not end a request. Destroying it with an error is what makes the
      // promise reject.
      visit.setTimeout(2_000, () => visit.destroy(new Error("no answer")));
      visit.on("error", reject).end();
    });
  // A lone % makes `decodeURIComponent` throw, and 1000 passes the check for 400 or more but is no
  // valid HTTP status. Both errors end in the same catch, which answers 400.
  expect([await statusOf("/", { cookie: "other=%" }), await statusOf("/?status=1000")]).toEqual([400, 400]);
  expect(await statusOf("/?signedOut=1")).toBe(200);

  // Read as the name of a host, each of these takes 40 ms.
  const letters = String.fromCharCode(...Array.from({ length: 900 }, (_, at) => 0x4e00 + at));
  // Each letter becomes nine characters when encoded, so this is 8,100 plus 7,000 and the scheme,
  // just under the 16 KiB that Node allows for headers by default. The ½ signs can go unencoded
  // because they fit in one byte.
  const origin = `http://${encodeURIComponent(letters)}${"\u00bd".repeat(7_000)}`;
  const begun = workedMs();
  for (let visit = 0; visit < 25; visit++) expect(await statusOf("/", { origin })).toBe(403);
  // At 40 ms each, 25 visits would cost 1,000 ms, twice what is allowed here.
  expect(workedMs() - begun, "time of the processor for names of hosts").toBeLessThan(500);
  await wiki.close();
});

test("other pages in the browser send a tool nothing, and strangers' bodies have the engine's limits", async () => {
  const wiki = await startWiki(0, "http://127.0.0.1:9", () => null);
  onTestFinished(wiki.close);
  const send = async (body: string, origin?: string) =>
    (await fetch(`${wiki.url}/?signedOut=1`, { method: "POST", body, headers: origin ? { origin } : {} })).status;
  expect(await Promise.all([send("{}"), send("{}", wiki.url)])).toEqual([200, 200]);
  // The second is this same machine on another port: the port is part of the comparison with
  // `host`.
  const others = ["null", "http://127.0.0.1:1", "https://elsewhere.example"].map((origin) => send("{}", origin));
  expect(await Promise.all(others)).toEqual([403, 403, 403]);
  // About 319 KB in 30,000 tiny entries, sent next to one string of over 1 MiB: many names are
  // refused as well as many bytes.
  const names = JSON.stringify(Object.fromEntries(Array.from({ length: 30_000 }, (_, at) => [`n${at}`, 0])));
  expect(await Promise.all([send(names), send(`"${"a".repeat(1024 * 1024)}"`)])).toEqual([413, 413]);

  // The tools have room for so much together, not each for itself.
  const other = await startWiki(0, "http://127.0.0.1:9", () => null);
  onTestFinished(other.close);
  // Together they announce 22,800,000 bytes, more than the shared 16 MiB, while each server's half
  // of 11,400,000 would fit. So an upload is cut only if both servers count together.
  const begun = Array.from({ length: 60 }, (_, number) => {
    const upload = request(number % 2 ? wiki.url : other.url, {
      method: "POST",
      headers: { "content-length": 380_000 },
    });
    onTestFinished(() => void upload.destroy());
    const end = new Promise((resolve) => upload.on("error", resolve));
    // One byte of the announced 380,000 keeps the upload open and its room taken.
    upload.write("{");
    return end;
  });
  await Promise.race(begun);
  expect(await send("{}")).toBe(200);
});

test.each([
  ["/second?a=1", "/second?a=1"],
  ["//evil.example/", "/"],
  ["/\t/evil.example/", "/"],
])("a sign-in that was to lead to %j leads to %s", async (state, place) => {
  const wiki = await startWiki(0, "http://127.0.0.1:9", () => "Ines");
  onTestFinished(wiki.close);
  const back = `${wiki.url}/auth/callback?${new URLSearchParams({ code: "c", state })}`;
  // Followed by itself, the redirect would hide the `location` header.
  expect((await fetch(back, { redirect: "manual" })).headers.get("location")).toBe(place);
});

test("a letter to somebody outside the team is refused, not kept as sent", async () => {
  const mailbox = await startMailbox(0, "the token", "team.example");
  onTestFinished(mailbox.close);
  const ask = async (path: string, init: RequestInit = {}) => {
    const answer = await fetch(mailbox.url + path, { ...init, headers: { authorization: "Bearer the token" } });
    return { status: answer.status, content: await answer.json() };
  };
  const send = async (to: string) =>
    (await ask("/internal-send", { method: "POST", body: JSON.stringify({ from: "ines@team.example", to }) })).status;
  expect(
    await Promise.all(["Bo@team.example", "bo", "bo@", "bo@other.example", "bo b@team.example"].map(send)),
  ).toEqual([200, 400, 400, 400, 400]);
  const { content } = await ask("/messages?address=ines@team.example&folder=sent");
  // Lists match only at equal length, so this also proves that the four refused letters left no
  // copy. The seeded letters were sent from another address.
  expect(content).toMatchObject({ messages: [{ to: "bo@team.example" }] });
});
