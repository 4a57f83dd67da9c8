/*
 * Runs message search over HTTP and over the channel socket, and channel search by name, against
 * engines with known contents. The paging tests follow cursors until none comes back and compare
 * the hits with what each person may read, since hits in a closed channel must neither show up nor
 * cut a page short. The others cover a deletion in mid-search, the time that a search takes and
 * letters outside ASCII.
 */
import { expect, test, vi } from "vitest";
import { Searches } from "../core/searches";
import { openEngine, signIn } from "../test-client";

/** Bo reads an open channel and a closed one with better hits, Dee only the open one. */
const openWithClosed = (messages: number) =>
  openEngine({
    extra: {
      people: ["Bo", "Dee"].map((name) => ({ name, email: `${name}@test.example`, password: "correct horse" })),
      channels: [
        { name: "open", messages: 30 },
        { name: "closed", isPrivate: true, members: ["Bo@test.example"], messages },
      ],
    },
  });

test("a search goes through all hits that a person may read, page by page", async () => {
  // More that Dee may not see than are looked at first.
  const engine = await openWithClosed(1200);
  const [bo, dee] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Dee")]);
  const socket = await dee.socket("open");
  for (let index = 0; index < 5; index++) {
    socket.send({ type: "message", content: `a much longer text that speaks of the row only once, number ${index}` });
    // Waiting for the echo keeps the five in order, so that number 4 is surely the newest.
    await socket.next("message");
  }
  const pages = async (client: typeof dee, query: string) => {
    const found: string[] = [];
    for (let cursor = ""; ; ) {
      const { body } = await client.get(`/api/me/search/messages?q=row&limit=20${query}${cursor}`);
      found.push(...body.results.map(({ messageId }: { messageId: string }) => messageId));
      if (!body.nextCursor) return found;
      cursor = `&cursor=${body.nextCursor}`;
    }
  };
  const ofDee = await pages(dee, "");
  // 30 messages from the setup and the 5 just sent, in pages of 20 and 15; the set shows that no
  // page repeats a hit of another.
  expect([ofDee.length, new Set(ofDee).size]).toEqual([35, 35]);
  expect(await pages(dee, "&channel=open")).toEqual(ofDee);
  // 1200 + 30 + 5. The last page has only 15 hits, and as Bo may read more than 1000 messages, the
  // route then picks once more without a bound on candidates.
  expect(new Set(await pages(bo, "")).size).toBe(1235);
  socket.send({ type: "search", query: "row", limit: 3 });
  const { results, total } = await socket.next("search_results");
  // The total counts all hits although only 3 were asked for, and the socket puts the newest
  // first, however little it weighs.
  expect([total, (results as { content: string }[])[0]?.content]).toEqual([35, expect.stringContaining("number 4")]);
});

test("a whole sentence finds the newest messages that hold it, page by page, and by who wrote them", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const socket = await bo.socket("lab");
  const sent: unknown[] = [];
  // By weight the shorter ones would come first.
  for (const more of ["", " and more", "", " and much more of it", " again"]) {
    socket.send({ type: "message", content: `the sensor at the gate was cleaned today${more}` });
    sent.unshift((await socket.next("message")).id);
  }
  const found: string[] = [];
  // Five hits at two a page make pages of 2, 2 and 1; "end" stands for the missing cursor and
  // stops the loop.
  for (let cursor = ""; cursor !== "end"; ) {
    // Six different words are more than the three that are still weighed, so the newest come
    // first. "clean" finds "cleaned" because the last letters of a word may be missing.
    const query = `q=the+sensor+at+the+gate+was+clean&author_type=user&limit=2${cursor}`;
    const { body } = await bo.get(`/api/me/search/messages?${query}`);
    for (const { messageId, snippet } of body.results) {
      expect(snippet).toContain("«cleaned»");
      found.push(messageId);
    }
    cursor = body.nextCursor ? `&cursor=${body.nextCursor}` : "end";
  }
  expect(found).toEqual(sent);
  const others = await bo.get("/api/me/search/messages?q=sensor&author_type=agent");
  expect(others.body).toEqual({ results: [], nextCursor: null });
});

test("a message that is deleted while it is searched for gives its place to none of another channel", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const [searching, lab, vault] = [await bo.socket("lab"), await bo.socket("lab"), await bo.socket("vault")];
  lab.send({ type: "message", content: "the key is gone" });
  const { id: messageId } = await lab.next("message");
  const { run } = Searches.prototype;
  vi.spyOn(Searches.prototype, "run").mockImplementationOnce(async function (this: Searches, ...search) {
    // The real search runs first, so its result still holds the number of the message that is
    // deleted next.
    const found = await run.apply(this, search);
    lab.send({ type: "message_delete", messageId });
    await lab.next("message_deleted");
    // Sent only after the deletion, when the old number is free to be given again. This text holds
    // the word too, and Bo reads both channels, so only the check of the channel can keep it out.
    vault.send({ type: "message", content: "the key lies under the stone" });
    await vault.next("message");
    return found;
  });
  searching.send({ type: "search", query: "key" });
  expect((await searching.next("search_results")).results).toEqual([]);
});

test("whoever may read little waits no longer for a common word than those who may read all", async () => {
  const engine = await openWithClosed(20_000);
  const shortest = async (name: string) => {
    const client = await signIn(engine, name);
    const times: number[] = [];
    for (let time = 0; time < 5; time++) {
      const started = performance.now();
      expect((await client.get("/api/me/search/messages?q=row")).body.results).toHaveLength(20);
      times.push(performance.now() - started);
    }
    // The shortest of five runs is the one least disturbed by whatever else the machine does.
    return Math.min(...times);
  };
  // Both get a full page, but Dee's comes from 30 readable hits and Bo's from 20,030. Comparing
  // the two needs no fixed limit that a slow machine would miss.
  expect(await shortest("Dee")).toBeLessThan(await shortest("Bo"));
});

test("a channel is found by its name in small letters, also beyond the English ones", async () => {
  const ada = await signIn(await openEngine(), "Ada");
  const { status } = await ada.post("/api/channels", { name: "Übersicht" });
  expect(status).toBe(200);
  // SQLite's own lower() changes only ASCII letters and would leave the "Ü" as it is. The list
  // must hold exactly this one channel.
  for (const path of ["/api/channels/discover?includeJoined=1&search=", "/api/admin/channels?search="])
    expect((await ada.get(`${path}${encodeURIComponent("übers")}`)).body.channels).toMatchObject([
      { name: "Übersicht" },
    ]);
});
