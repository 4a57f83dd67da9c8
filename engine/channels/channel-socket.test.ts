/*
 * Plays people at work in a channel against a running engine: they sign in, open sockets, send
 * frames, and the tests compare what comes back with what the HTTP routes report. A test usually
 * sends a frame and then waits with `next` for the type of frame that answers it, so that the
 * following step starts from a state the engine has confirmed. Where something must outlive a
 * restart, two engines are opened one after the other on the same data folder. Limits and presence
 * depend on real time, so those tests wait or poll.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { openEngine, signIn, TestSocket, temporaryFolder } from "../test-client";

/**
 * Without a second argument the key is undefined, which JSON leaves out, so the message goes
 * without any key.
 */
const message = (content: string, clientRequestId?: string) => ({ type: "message", content, clientRequestId });

test("all sockets get the same numbered frames in the same order", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const [one, other] = [await bo.socket("lab"), await cy.socket("lab")];
  // Even numbers go out on Cy's socket and odd ones on Bo's. The two race, so the order of arrival
  // is open; what counts is that both see the same one.
  for (let index = 0; index < 20; index++) (index % 2 ? one : other).send(message(`line ${index}`));
  // Each socket waits for all 20, since a sender is sent their own messages too.
  for (let index = 0; index < 20; index++) await Promise.all([one.next("message"), other.next("message")]);

  expect(one.numbered()).toEqual(other.numbered());
  // Numbers start at 1 and have no gaps, so a client can tell from the last one it saw what it has
  // missed.
  expect(one.numbered().map(({ streamSeq }) => streamSeq)).toEqual(Array.from({ length: 20 }, (_, index) => index + 1));
  // The history has to agree with the order of the stream, oldest first.
  const history = (await bo.get("/api/channels/lab/messages")).body.messages;
  expect(history.map(({ id }: { id: string }) => id)).toEqual(one.numbered().map(({ id }) => id));
});

test("what a socket missed is replayed, over a restart of the engine too", async () => {
  const dataDir = temporaryFolder();
  const first = await openEngine({ dataDir });
  const socket = await (await signIn(first, "Bo")).socket("lab");
  for (const text of ["one", "two", "three"]) {
    socket.send(message(text));
    await socket.next("message");
  }
  // The first engine has to be closed before the second one opens the same folder.
  await first.close();

  const second = await openEngine({ dataDir });
  const bo = await signIn(second, "Bo");
  // A cursor of 1 says that number 1 was seen, so 2 and 3 are replayed: count 2, ending at 3.
  const back = await bo.socket("lab", 1);
  expect(await back.next("replay_complete")).toMatchObject({ streamSeq: 3, since: 1, count: 2 });
  expect(back.numbered().slice(0, 2)).toMatchObject([
    { content: "two", streamSeq: 2, replayed: true },
    { content: "three", streamSeq: 3, replayed: true },
  ]);
  back.send(message("four"));
  // Counting goes on after the restart. Starting again at 1 would make old cursors point at the
  // wrong frames.
  expect((await back.next("message")).streamSeq).toBe(4);

  // The stream ends at 4, so a cursor of 900 cannot belong to it. The answer names 4, from which a
  // client can go on.
  const ahead = await bo.socket("lab", 900);
  expect(await ahead.next("cursor_expired")).toMatchObject({ streamSeq: 4, reason: "cursor_ahead" });
  // A cursor equal to the last number is valid and has nothing to replay, yet the closing frame
  // still comes, so a client need not guess whether it is done.
  const upToDate = await bo.socket("lab", 4);
  expect(await upToDate.next("replay_complete")).toMatchObject({ count: 0 });
});

test("whoever comes later hears nothing of what was deleted, or stood in a message before", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  const ids: unknown[] = [];
  for (const text of ["We agreed on the password 1234", "Otto earns too much", "Hello"]) {
    socket.send(message(text));
    ids.push((await socket.next("message")).id);
  }
  // Two edits in a row, because the text in between must disappear as well as the first one.
  for (const content of ["Otto earns enough", "Budget on Monday"]) {
    socket.send({ type: "message_edit", messageId: ids[1], content });
    await socket.next("message_edited");
  }
  socket.send({ type: "generate_digest", hours: 1 });
  // Shows that the digest did quote the message, or its absence further down would prove nothing.
  expect(JSON.stringify(await socket.next("digest_generated"))).toContain("1234");
  socket.send({ type: "message_delete", messageId: ids[0] });
  await socket.next("message_deleted");

  // A cursor of 0 asks for the whole stream from its beginning.
  const late = await (await signIn(engine, "Cy")).socket("lab", 0);
  await late.next("replay_complete");
  const told = late.numbered().filter(({ type, replayed }) => replayed && type !== "members_changed");
  // The frames keep their places but lose their old content: the first message tells only of its
  // deletion, the second carries its latest text, and the first edit and the digest are
  // superseded. The last entry is the deletion itself.
  expect(told.map(({ type, content }) => [type, content])).toEqual([
    ["message_deleted", undefined],
    ["message", "Budget on Monday"],
    ["message", "Hello"],
    ["superseded", undefined],
    ["message_edited", "Budget on Monday"],
    ["superseded", undefined],
    ["message_deleted", undefined],
  ]);
  // The stored digest is changed too. Its decisions are a list written as JSON text, empty once
  // the deleted message is out, while the summary still holds what remains.
  const { digests } = (await bo.get("/api/channels/lab/digests")).body;
  expect(digests).toMatchObject([{ decisions: "[]", summary: expect.stringContaining("Hello") }]);

  // Now a reply that was pinned and edited goes because its parent is deleted, without being
  // deleted by itself.
  socket.send({ ...message("We agreed"), parentId: ids[2] });
  const { id: reply } = await socket.next("message");
  await bo.post(`/api/channels/lab/messages/${reply}/pin`);
  socket.send({ type: "message_edit", messageId: reply, content: "We agreed on it" });
  await socket.next("message_edited");
  socket.send({ type: "message_delete", messageId: ids[2] });
  await socket.next("message_deleted");
  socket.send({ type: "generate_digest", hours: 1 });
  await socket.next("digest_generated");
  const later = await (await signIn(engine, "Cy")).socket("lab", 0);
  await later.next("replay_complete");
  const left = [later.frames, (await bo.get("/api/channels/lab/pins")).body];
  // Both versions of the reply begin with these words, so one check covers the old and the new
  // text, in the replayed frames and in the pins.
  expect(JSON.stringify(left)).not.toContain("We agreed");
});

test("a digest names no word that only deleted messages held", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  const ids: unknown[] = [];
  for (const text of ["Layoffs at the station", "No word of layoffs", "The station is silent"]) {
    socket.send(message(text));
    ids.push((await socket.next("message")).id);
  }
  socket.send({ type: "generate_digest", hours: 1 });
  await socket.next("digest_generated");
  const topics = async () => JSON.parse((await bo.get("/api/channels/lab/digests")).body.digests[0].topics);
  // "layoffs" stands in the first two messages and "station" in the first and third. "silent"
  // occurs once and is not listed.
  expect(await topics()).toEqual([
    { word: "layoffs", count: 2 },
    { word: "station", count: 2 },
  ]);
  for (const messageId of ids.slice(0, 2)) {
    socket.send({ type: "message_delete", messageId });
    await socket.next("message_deleted");
  }
  // The third message still holds "station", so the word stays, with the count of 2 from when the
  // digest was made. No message that is left holds "layoffs".
  expect(await topics()).toEqual([{ word: "station", count: 2 }]);
});

test("a message is stored once per key, and a key that failed stays free", async () => {
  const dataDir = temporaryFolder();
  const first = await openEngine({ dataDir });
  const early = await (await signIn(first, "Bo")).socket("lab");
  early.send(message("once", "key-1"));
  const { result } = await early.next("command_ack");
  await early.next("message");
  // The acknowledgement comes before the message itself, so a sender knows the outcome before the
  // text arrives as a frame.
  expect(early.frames.map(({ type }) => type)).toEqual(["connected", "command_ack", "message"]);
  await first.close();

  const engine = await openEngine({ dataDir });
  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  // The key is remembered over the restart, and a parentId of null counts as the same request as
  // none. The answer repeats the first result.
  socket.send({ ...message("once", "key-1"), parentId: null });
  expect(await socket.next("command_ack")).toMatchObject({ applied: true, deduplicated: true, result });
  // The same key with other content is a conflict and not a repetition.
  socket.send(message("something else", "key-1"));
  expect(await socket.next("error")).toMatchObject({ code: "idempotency_conflict", clientRequestId: "key-1" });
  // Whoever opens the channel would wait for all of them.
  socket.send(message("[attachment:att_1]".repeat(101)));
  expect(await socket.next("error")).toMatchObject({ error: "A message takes up to 100 files." });

  // The parent does not exist, so nothing is stored. The acknowledgement carries the key, and the
  // error after it does not.
  socket.send({ ...message("lost", "key-2"), parentId: "cmsg_gone" });
  expect(await socket.next("command_ack")).toMatchObject({ applied: false, clientRequestId: "key-2" });
  expect(await socket.next("error")).not.toHaveProperty("clientRequestId");
  // A key is taken only by a message that was stored, so key-2 can still be used.
  socket.send(message("found", "key-2"));
  expect(await socket.next("command_ack")).toMatchObject({ applied: true, deduplicated: false });
  const keysFor = async ({ get }: typeof bo) =>
    (await get("/api/channels/lab/messages")).body.messages.map((row: object) => Reflect.get(row, "client_request_id"));
  // Four further attempts were made, but only one of them added a row.
  expect(await keysFor(bo)).toEqual(["key-1", "key-2"]);
  // Others see the messages without the keys, which are shown to their author alone.
  expect(await keysFor(await signIn(engine, "Cy"))).toEqual([undefined, undefined]);
});

test("a flood is held back without losing a key", async () => {
  const engine = await openEngine();
  const socket = await (await signIn(engine, "Bo")).socket("lab");
  // Far more than the burst of 100 that one socket may send, so some frames have to be put off.
  for (let index = 0; index < 300; index++) socket.send(message("again", `flood-${index}`));
  const { clientRequestId, retryAfterMs } = await socket.next("error");
  expect(Number(retryAfterMs)).toBeGreaterThan(0);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  // The error names the key of the frame it put off. That key was not used up, so the same message
  // can be sent again under it.
  socket.send(message("again", String(clientRequestId)));
  let ack = await socket.next("command_ack");
  // Acknowledgements of frames that got through earlier come first and are skipped.
  while (ack.clientRequestId !== clientRequestId) ack = await socket.next("command_ack");
  expect(ack).toMatchObject({ applied: true, deduplicated: false });
});

test("whose account is disabled writes nothing more, also when their program ignores that it is sent away", async () => {
  const engine = await openEngine();
  const [ada, bo] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Bo")]);
  const socket = await bo.socket("lab");
  const written = async () =>
    (await ada.get("/api/channels/lab/messages")).body.messages.map(({ content }: { content: string }) => content);
  // A socket that reads nothing does not notice that it is being closed and goes on sending. Hence
  // the test asks Ada over HTTP what was stored.
  socket.stopReading();
  socket.send(message("before"));
  await expect.poll(written).toEqual(["before"]);
  const { users } = (await ada.get("/api/admin/users")).body;
  const { id } = users.find(({ name }: { name: string }) => name === "Bo");
  expect((await ada.put(`/api/admin/users/${id}`, { status: "disabled" })).status).toBe(200);
  socket.send(message("after"));
  // No answer can be awaited here, so the test gives the engine a moment in which it could have
  // stored the message.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(await written()).toEqual(["before"]);
});

test("a ticket opens one socket of its own channel", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const { ticket } = (await bo.post("/api/channels/lab/ws-ticket")).body;
  const address = (slug: string) => `${engine.url.replace("http", "ws")}/api/channels/${slug}/ws?ticket=${ticket}`;
  // 1006 is what a client reports when a connection ends without a closing frame, as with a
  // refused handshake. The second address is the right one, but the ticket has been spent on the
  // first.
  expect(await new TestSocket(address("vault")).closed).toBe(1006);
  expect(await new TestSocket(address("lab")).closed).toBe(1006);
});

test("unread counts hold what others wrote since the last visit", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const socket = await bo.socket("lab");
  const unread = async (client = cy) => (await client.get("/api/channels/me/channel-unreads")).body;
  const write = async (frame: object) => {
    socket.send({ ...message("hello"), ...frame });
    return String((await socket.next("message")).id);
  };
  const root = await write({});
  await write({ parentId: root });
  // Both the message and its reply count for Cy. Bo wrote them, so for him there is nothing
  // unread.
  expect([(await unread()).unreads.lab, (await unread(bo)).unreads.lab]).toEqual([2, 0]);

  await cy.put("/api/channels/lab/read-state", { markedUnreadFromMessageId: root });
  expect((await unread()).markedUnread.lab.messageId).toBe(root);
  // Whoever has marked a message that is deleted still wants to read what follows, if anything does.
  const next = await write({});
  const markAfterDeletionOf = async (messageId: string) => {
    socket.send({ type: "message_delete", messageId });
    await socket.next("message_deleted");
    return (await unread()).markedUnread.lab?.messageId;
  };
  // The mark moves from the deleted root to the next message that is left. Once that is deleted
  // too, nothing follows and the mark is gone.
  expect([await markAfterDeletionOf(root), await markAfterDeletionOf(next)]).toEqual([next, undefined]);
  await cy.post("/api/channels/lab/activity/mark-read", "");
  expect(await unread()).toMatchObject({ unreads: { lab: 0 }, markedUnread: {} });
  await write({});
  expect((await unread()).unreads.lab).toBe(1);

  // Also while the time of day is set back.
  await new Promise((resolve) => setTimeout(resolve, 20));
  await cy.post("/api/channels/lab/activity/mark-read", "");
  // Registered before the clock is changed, so the real one comes back even if a check fails.
  onTestFinished(() => void vi.useRealTimers());
  // Only Date is replaced, so timeouts go on as usual. The next message seems an hour older than
  // Cy's last visit and must count as unread all the same.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() - 60 * 60 * 1000 });
  await write({});
  expect((await unread()).unreads.lab).toBe(1);
});

test("when many come at once, everybody learns in a few frames who is there", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const watching = await bo.socket("lab");
  const told = () => watching.frames.filter(({ type }) => type === "presence").map(({ connections }) => connections);
  // Whoever comes later than all others is told of at once, to their own other computers as well.
  await new Promise((resolve) => setTimeout(resolve, 400));
  await bo.socket("lab");
  await vi.waitFor(() => expect(told()).toEqual([2]));
  const others = await Promise.all([bo, bo, bo, bo, cy, cy, cy, cy].map((person) => person.socket("lab")));
  // Two sockets were open and eight are added, which makes 10; closing the eight leads back to 2.
  await vi.waitFor(() => expect(told().at(-1)).toBe(10));
  for (const socket of others) socket.close();
  await vi.waitFor(() => expect(told().at(-1)).toBe(2));
  // One frame for each change would be 17: one for the second socket, eight for opening and eight
  // for closing.
  expect(told().length).toBeLessThan(10);
});
