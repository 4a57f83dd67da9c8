/*
 * Follows larger pieces of channel work from end to end: files, deletion, threads, task rooms, a
 * very long channel and the sample workspace. People act over sockets or HTTP, and the results are
 * read back from the routes that a client would use. Tests of deletion first show that something
 * is there, since an empty list proves little otherwise. Before reading over HTTP they wait for
 * the frame that confirms the last change. The tests of size compare times and memory with
 * generous limits.
 */
import { once } from "node:events";
import { get as httpGet, type IncomingMessage } from "node:http";
import { expect, onTestFinished, test } from "vitest";
import { workedMs } from "../../src/shared/worked-ms";
import { memoryInUse, openEngine, openSample, signIn, type TestClient } from "../test-client";
import type { Frame } from "./channel-hub";

test("of large pictures that nobody reads to their end little lies in memory, and who reads on gets all", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  // Base64 holds 3 bytes in 4 characters, so 7,600,000 characters make a picture of 5,700,000
  // bytes.
  const content = `data:image/png;base64,${"A".repeat(7_600_000)}`;
  // Measured once the long text exists, so that its own size does not count in the difference.
  const before = await memoryInUse();
  const pictures: IncomingMessage[] = [];
  for (let number = 0; number < 9; number++) {
    const { body } = await bo.post("/api/channels/lab/attachments", { fileName: `${number}.png`, content });
    const picture = httpGet(`${bo.url}/api/channels/attachment/${body.attachment.id}`);
    // Most of these downloads are never read to their end, so they have to be broken off when the
    // test is over.
    onTestFinished(() => void picture.destroy());
    // `once` gives a list of the event's arguments, here the one response. Its body is not read
    // yet, so the engine has to hold back the rest.
    pictures.push(...(await once(picture, "response")));
  }
  // The nine pictures come to about 51 MB together, so staying below 20 MB shows that they are not
  // all held in memory.
  await expect.poll(async () => (await memoryInUse()) - before).toBeLessThan(20_000_000);
  let length = 0;
  // Reading on starts the stalled download again, and not a byte may be lost.
  for await (const piece of pictures[0] ?? []) length += piece.length;
  expect(length).toBe(5_700_000);
});

test("a deleted message leaves nothing behind", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const upload = {
    fileName: "../pictures/row.png",
    fileType: "image/png",
    content: "data:image/png;base64,iVBORw0KGgo=",
    width: 1,
    height: 1,
  };
  const { attachment } = (await bo.post("/api/channels/lab/attachments", upload)).body;
  const [socket, other] = [await bo.socket("lab"), await cy.socket("lab")];
  socket.send({ type: "message", content: `@cy the quince row [attachment:${attachment.id}]` });
  const { id, attachments, mentions } = await socket.next("message");
  // The folders in the uploaded name are cut off. The size is that of the decoded content: 12
  // characters with one sign of padding are 8 bytes.
  expect(attachments).toMatchObject([{ fileName: "row.png", fileSize: 8 }]);
  // Mentions are given as user ids, not as the names in the text.
  expect(mentions).toEqual([(await cy.get("/api/auth/me")).body.user.id]);
  const file = await bo.get(`/api/channels/attachment/${attachment.id}`);
  // "nosniff" tells browsers to keep to the given type and not to guess another from the content.
  expect([file.headers.get("content-type"), file.headers.get("x-content-type-options")]).toEqual([
    "image/png",
    "nosniff",
  ]);

  await cy.post(`/api/channels/lab/messages/${id}/pin`, "");
  await cy.post(`/api/channels/lab/messages/${id}/bookmark`);
  other.send({ type: "react", messageId: id, emoji: "👀" });
  other.send({ type: "react", messageId: id, emoji: "👀" });
  expect((await socket.next("reaction_update")).reactions).toMatchObject([{ emoji: "👀", count: 1 }]);
  // Gathers, as Cy sees them, the six lists in which the message can show up: pins, bookmarks,
  // files, search, mentions and saved items.
  const traces = async () => {
    const [pins, bookmarks, files, found, activity, saved] = await Promise.all(
      [
        "/api/channels/lab/pins",
        "/api/channels/lab/bookmarks",
        "/api/channels/lab/files",
        "/api/me/search/messages?q=quince",
        "/api/channels/me/activity?tab=mentions",
        "/api/me/saved-items",
      ].map((path) => cy.get(path)),
    );
    return [
      pins?.body.pins,
      bookmarks?.body.bookmarks,
      files?.body.files,
      found?.body.results,
      activity?.body.activities,
      saved?.body.items,
    ];
  };
  expect((await traces()).map((list) => list.length)).toEqual([1, 1, 1, 1, 1, 1]);

  // Cy may pin and react, but not delete what Bo wrote. The refusal has to leave the message in
  // place for the deletion that follows.
  other.send({ type: "message_delete", messageId: id });
  expect((await other.next("error")).error).toBe("Only its author or a channel admin can delete a message.");
  socket.send({ type: "message_delete", messageId: id });
  await socket.next("message_deleted");
  expect(await traces()).toEqual([[], [], [], [], [], []]);
  // The file goes with its message, also for Bo, who uploaded it.
  expect((await bo.get(`/api/channels/attachment/${attachment.id}`)).status).toBe(404);
});

test("the replies of a deleted message are neither counted nor found", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "Where is the quince row?" });
  const { id } = await socket.next("message");
  socket.send({ type: "message", content: "Behind the medlars.", parentId: id });
  socket.send({ type: "message", content: "The medlars are gone.", parentId: id, alsoSendToChannel: true });
  // Sent without waiting for the replies: frames of one socket are handled in order, so both
  // replies exist by the time their root is deleted.
  socket.send({ type: "message_delete", messageId: id });
  await socket.next("message_deleted");
  const found = (await cy.get("/api/me/search/messages?q=medlars")).body.results;
  // The reply that was also sent to the channel outlives its root, while the plain one disappears
  // with it. The search puts the word it found between « and ».
  expect(found.map(({ snippet }: { snippet: string }) => snippet)).toEqual(["The «medlars» are gone."]);
  // Of three messages from Bo just the surviving reply still counts as unread for Cy.
  expect((await cy.get("/api/channels/me/channel-unreads")).body.unreads.lab).toBe(1);
});

test("a thread tells its root and its followers", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const [socket, other] = [await bo.socket("lab"), await cy.socket("lab")];
  socket.send({ type: "message", content: "root" });
  const { id } = await socket.next("message");
  const follows = await Promise.all([bo, cy].map((client) => client.get(`/api/channels/lab/threads/${id}/follow`)));
  // Whoever writes the root follows its thread from the start; others do not.
  expect(follows.map(({ body }) => body.following)).toEqual([true, false]);
  other.send({ type: "message", content: "quiet reply", parentId: id });
  other.send({ type: "message", content: "loud reply", parentId: id, alsoSendToChannel: true });
  await socket.next("message");
  // The second of the two replies to arrive, so `last` is the loud one.
  const last = await socket.next("message");
  other.send({ type: "react", messageId: last.id, emoji: "👀" });
  await socket.next("reaction_update");
  // With a limit of 1 the thread gives its newest reply, not its first.
  const end = await bo.get(`/api/channels/lab/messages?parentId=${id}&limit=1`);
  expect(end.body.messages).toMatchObject([{ content: "loud reply" }]);
  const around = await bo.get(`/api/channels/lab/messages?parentId=${id}&around=${last.id}&limit=2`);
  // Nothing comes after the loud reply, so the second place goes to the one before it.
  expect(around.body.messages).toMatchObject([{ content: "quiet reply" }, { content: "loud reply" }]);

  const { messages } = (await bo.get("/api/channels/lab/messages")).body;
  // The channel shows the reply that was also sent to it. The quiet one appears in the thread
  // alone.
  expect(messages.map(({ content }: { content: string }) => content)).toEqual(["root", "loud reply"]);
  // The root counts both replies, but names Cy once although she wrote two.
  expect(messages[0]).toMatchObject({ reply_count: 2, reply_authors: "Cy" });
  const unread = async () => (await bo.get("/api/channels/me/activity/unread")).body.byCategory.threads;
  // Both replies are unread for Bo as long as he follows the thread. Once he stops, neither counts
  // any more.
  expect(await unread()).toBe(2);
  await bo.put(`/api/channels/lab/threads/${id}/follow`, { following: false });
  expect(await unread()).toBe(0);

  other.send({ type: "message_delete", messageId: last.id });
  const { thread } = await socket.next("message_deleted");
  // The deletion brings the new state of the thread, so clients need not ask for it. One reply is
  // left, and the time falls back to that of the quiet one.
  expect(thread).toEqual({
    id,
    replyCount: 1,
    lastReplyAt: around.body.messages[0].created_at,
    replyAuthors: ["Cy"],
  });
});

test("a task room closes once, and tells the thread that it came from", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "The gate squeaks\nsince Monday" });
  const { id } = await socket.next("message");
  const open = () => bo.post(`/api/channels/lab/messages/${id}/task-room`);
  const [made, again] = [await open(), await open()];
  // The first call makes the room and answers 201; the second finds it there and answers 200. The
  // room is named after the first line of the message.
  expect([made.status, again.status, made.body.room.name]).toEqual([201, 200, "The gate squeaks"]);
  const room = `/api/task-rooms/${made.body.room.slug}`;
  await bo.put(`${room}/bind`, { cwlTaskId: "task-1" });
  // A room stays bound to its first task, and another task is refused instead of taking its place.
  expect((await bo.put(`${room}/bind`, { cwlTaskId: "task-2" })).body.code).toBe("bind_conflict");
  const inside = await bo.socket(made.body.room.slug);
  inside.send({ type: "message", content: "Which oil?" });
  const { id: messageId } = await inside.next("message");
  const close = (outcome: string) => bo.post(`${room}/close`, { outcome, summary: "Oiled." });
  // A room without a run cannot be closed as verified. The refusal leaves it open, or the next
  // attempt could not close it.
  expect((await close("verified")).body.code).toBe("verification_requires_run");
  expect((await close("completed_unverified")).body).toMatchObject({ deduped: false, room: { state: "closed" } });
  // The summary arrives in the channel as a reply to the message from which the room was opened.
  expect(await socket.next("message")).toMatchObject({ parentId: id, content: expect.stringContaining("Oiled.") });
  // Closing again with the same outcome is harmless and reported as a repetition, while a
  // different outcome is an error.
  expect((await close("completed_unverified")).body.deduped).toBe(true);
  expect((await close("failed")).body.code).toBe("room_closed");
  // A closed room takes no new messages and keeps its old ones: even their author can no longer
  // delete them.
  for (const late of [
    { type: "message", content: "late" },
    { type: "message_delete", messageId },
  ]) {
    inside.send(late);
    expect((await inside.next("error")).error).toBe("This task room is closed and read-only.");
  }
});

test("a channel of 50,000 messages is there in seconds and answers at once", async () => {
  const begun = workedMs();
  const engine = await openEngine({
    isEmpty: true,
    extra: {
      people: ["Bo", "Cy"].map((name) => ({
        name,
        email: `${name.toLowerCase()}@test.example`,
        password: "correct horse",
      })),
      channels: [
        { name: "long", messages: 50_000, members: ["bo@test.example"] },
        { name: "short", messages: 10 },
      ],
    },
  });
  // The limit covers opening the engine with all 50,010 messages written.
  expect(workedMs() - begun).toBeLessThan(40_000);
  const bo = await signIn(engine, "Bo");
  const started = workedMs();
  // The three requests run side by side, and the limit below holds for all of them together.
  const [messages, found, list] = await Promise.all(
    ["/api/channels/long/messages", "/api/me/search/messages?q=Reading+49999", "/api/channels"].map((path) =>
      bo.get(path),
    ),
  );
  expect(workedMs() - started).toBeLessThan(4000);
  // Without a limit in the address the route gives one page of 100, however long the channel is.
  expect(messages?.body.messages).toHaveLength(100);
  expect(found?.body.results).toHaveLength(1);
  expect(list?.body.channels[0].message_count).toBe(50_000);

  // To open a channel takes no longer for what was ever written in the others.
  const workOf = async (person: TestClient) => {
    const opened = workedMs();
    for (let count = 0; count < 40; count++) await person.get("/api/channels/short/messages?limit=3");
    return workedMs() - opened;
  };
  // The first round is thrown away, so that one-time work at the start does not count against Bo.
  await workOf(bo);
  // Bo is a member of the long channel as well and Cy is not, yet both open the short one. The
  // rounds run one after the other and do not slow each other down. A factor of 3 leaves room for
  // chance.
  expect(await workOf(bo)).toBeLessThan(3 * (await workOf(await signIn(engine, "Cy"))));
});

test("the sample workspace greets its first person with work to do", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { unreads } = (await jonas.get("/api/channels/me/channel-unreads")).body;
  // These numbers come from the sample's content, so a change to the sample has to be matched
  // here.
  expect(unreads).toMatchObject({ "frost-alerts": 0, "field-support": 3, orders: 12 });
  const { dms } = (await jonas.get("/api/dms")).body;
  expect(dms[0]).toMatchObject({ name: "Ines Haverkamp", type: "dm", is_member: 1 });
  expect(unreads[dms[0].slug]).toBe(2);
  const { byCategory, unread } = (await jonas.get("/api/channels/me/activity/unread")).body;
  expect(byCategory).toMatchObject({ mentions: 2, threads: 4, dms: 3 });
  const { total } = (await jonas.get("/api/channels/me/activity")).body;
  // The list of activity also holds what was read already, so it is longer than the unread part.
  expect(total).toBeGreaterThan(unread);
  expect(await jonas.pendingApprovals()).toHaveLength(3);
  const { messages } = (await jonas.get("/api/channels/frost-alerts/messages")).body;
  const times = messages.map(({ created_at }: { created_at: string }) => created_at);
  // Times in ISO form sort as text in the order of time. The copy matters: `sort` works in place,
  // and the list would otherwise be compared with itself.
  expect(times).toEqual([...times].sort());
  // Nothing in the sample may seem to have been written in the future.
  expect(times.at(-1) < new Date().toISOString()).toBe(true);
});

test("a deleted channel leaves nothing behind that goes on and could not be ended", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const room = "/api/channels/frost-alerts";
  // Kept from before the deletion, as tasks and chats are later searched by this id, when the
  // channel can no longer be asked for it.
  const { id } = (await jonas.get(room)).body.channel;
  const plan = {
    agent_id: "agt_almanac",
    prompt: "Read the stations",
    schedule_kind: "daily",
    schedule_value: "07:00",
  };
  await jonas.post(`${room}/scheduled-tasks`, plan);
  // Counts what would go on acting for the channel by itself: planned tasks, linked chats and
  // linked boards. A task counts only while it is enabled, so switching it off is enough.
  const state = async () => {
    // `get` is handed over without its client and also receives the index and the list from `map`,
    // so it must not rely on `this` or on further arguments.
    const [tasks, bots, links] = await Promise.all(
      ["/api/user/scheduled-tasks", "/api/admin/telegram-bots", "/api/crewline/qor-channel-links"].map(jonas.get),
    );
    const [bot] = bots?.body.bots ?? [];
    const chats = (await jonas.get(`/api/admin/telegram-bots/${bot.id}/channels`)).body.channels;
    return {
      planned: tasks?.body.tasks.filter((task: Frame) => task.channel_id === id && task.enabled).length,
      chats: chats.filter((chat: Frame) => chat.qor_channel_id === id).length,
      boards: links?.body.data.filter((link: Frame) => link.qor_channel === "frost-alerts").length,
    };
  };
  const webhook = { name: "Boards", type: "inbound_webhook", config: {} };
  const { webhookUrl, token } = (await jonas.post(`${room}/connectors`, webhook)).body;
  // The connector gives a path without a host and a separate token, which are joined here into a
  // full address.
  const webhook_url = `${engine.url}${webhookUrl}?token=${token}`;
  await jonas.put("/api/crewline/qor-channel-links/board_field_season", { webhook_url, notify_on: {} });
  // The task and the board link were set up above; the chat is already in the sample.
  expect(await state()).toEqual({ planned: 1, chats: 1, boards: 1 });
  await jonas.send("DELETE", room);
  // The lists are asked for over the same routes as before, which still answer once the channel is
  // gone.
  expect(await state()).toEqual({ planned: 0, chats: 0, boards: 0 });
});
