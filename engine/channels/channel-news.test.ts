/*
 * Runs a whole engine with several signed-in people and checks which frames reach which of their
 * sockets. One person acts through the HTTP routes or a socket, and another's socket waits for the
 * frame that must follow. Covered are numbered channel frames with their replay, frames that
 * follow a person into whichever channel they have open, and repeated commands that must take
 * effect once. Where silence is expected, frames that do arrive are awaited first.
 */
import { expect, test } from "vitest";
import { openEngine, signIn } from "../test-client";

test("open windows hear of pins, topics, reading and members", async () => {
  const engine = await openEngine();
  const [ada, bo, cy] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "The key lies under the pot." });
  // This message takes number 1 in the channel's stream, on which the replay at the end of the
  // test relies.
  const { id } = await socket.next("message");

  // Reading is told live but is missing from the replay below: a read marker takes no number in
  // the stream.
  await cy.post("/api/channels/lab/activity/mark-read", "");
  expect(await socket.next("read_marker")).toMatchObject({ userName: "Cy", lastReadAt: expect.any(String) });
  await cy.post(`/api/channels/lab/messages/${id}/pin`, "");
  expect(await socket.next("pins_changed")).toMatchObject({ messageId: id, isPinned: true });
  await cy.send("DELETE", `/api/channels/lab/messages/${id}/pin`);
  expect(await socket.next("pins_changed")).toMatchObject({ messageId: id, isPinned: false });
  await ada.put("/api/channels/lab", { description: "Pots and keys" });
  expect(await socket.next("channel_updated")).toMatchObject({ description: "Pots and keys" });
  await (await signIn(engine, "Dee")).post("/api/channels/lab/join");
  // Dee was not in the channel before, so her joining is a change of members and gets the last
  // number, 5.
  expect(await socket.next("members_changed")).toMatchObject({ memberName: "Dee", joined: true });
  // A window that was away gets what it missed.
  const back = await bo.socket("lab", 1);
  await back.next("replay_complete");
  // The client holds 1 and the head is 5, so frames 2 to 5 come again, in order. The filter drops
  // `connected` and `replay_complete`, which don't carry `replayed`.
  expect(back.frames.filter(({ replayed }) => replayed).map(({ type }) => type)).toEqual([
    "pins_changed",
    "pins_changed",
    "channel_updated",
    "members_changed",
  ]);
});

test("an open tab of a channel hears when something in it is made, changed or deleted", async () => {
  const engine = await openEngine();
  const [ada, bo] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Bo")]);
  const socket = await bo.socket("lab");
  const path = "/api/channels/lab";
  // Gives the tool named by the next such frame. It says which tab must load again, not what
  // changed in it.
  const heard = async () => (await socket.next("tool_changed")).tool;

  // Making, changing and deleting must each bring a frame of their own, hence the same expectation
  // three times.
  const { canvas } = (await ada.post(`${path}/canvases`, { title: "Plan" })).body;
  expect(await heard()).toBe("canvas");
  await ada.put(`${path}/canvases/${canvas.id}`, { title: "Plan", content: "Sow" });
  expect(await heard()).toBe("canvas");
  await ada.send("DELETE", `${path}/canvases/${canvas.id}`);
  expect(await heard()).toBe("canvas");
  const { id } = (await ada.post(`${path}/connectors`, { name: "In", config: {}, type: "inbound_webhook" })).body;
  expect(await heard()).toBe("connectors");
  await ada.send("DELETE", `${path}/connectors/${id}`);
  expect(await heard()).toBe("connectors");
  // The repository has no tab name of its own in the frame: setting it is told as "code".
  await ada.put(`${path}/workspace`, { repoUrl: "https://code.example/lab" });
  expect(await heard()).toBe("code");
  socket.send({ type: "message", content: "Who waters?" });
  const message = await socket.next("message");
  // A conversation is addressed by the id of the message that begins it.
  await ada.send("PATCH", `${path}/conversations/${message.id}`, { pinned: true });
  expect(await heard()).toBe("conversations");
});

test("who asks to join is heard by those who decide, and hears of it when they are in, out and in again", async () => {
  const engine = await openEngine();
  const [ada, dee] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Dee")]);
  // Dee needs a channel she may open a socket in before she belongs to the vault.
  await dee.post("/api/channels/lab/join");
  // Both sockets stand in lab, while all that follows concerns other channels: these frames go to
  // people, not to a channel's sockets.
  const [admins, asking] = [await ada.socket("lab"), await dee.socket("lab")];

  // The same call that made her a member of lab leaves only a request here, which an admin must
  // decide.
  await dee.post("/api/channels/vault/join");
  const request = { channelSlug: "vault", pending: 1, asking: "Dee" };
  expect(await admins.next("join_requests_changed")).toMatchObject(request);
  const [{ id }] = (await ada.get("/api/channels/vault/join-requests")).body.requests;
  await ada.post(`/api/channels/vault/join-requests/${id}/approve`);
  // The count of open requests falls from 1 to 0, so the admins' windows can drop their mark.
  expect(await admins.next("join_requests_changed")).toMatchObject({ pending: 0 });
  const heard = async () => {
    const { channelSlug, joined } = await asking.next("membership_changed");
    return [channelSlug, joined];
  };
  expect(await heard()).toEqual(["vault", true]);

  // The member routes take the person's id, which Dee's own session tells.
  const memberId = (await dee.get("/api/auth/me")).body.user.id;
  await ada.send("DELETE", `/api/channels/vault/members/${memberId}`);
  expect(await heard()).toEqual(["vault", false]);
  // This time an admin adds her directly, without a request, and she must hear of it all the same.
  await ada.post("/api/channels/vault/members", { memberId, memberType: "user" });
  expect(await heard()).toEqual(["vault", true]);
  expect((await dee.get("/api/channels/vault")).body.channel.is_member).toBe(1);

  // A new direct message is a membership too: the person addressed hears of it under the slug of
  // that conversation.
  const { dm } = (await ada.post("/api/dms", { userId: memberId })).body;
  expect(await heard()).toEqual([dm.slug, true]);
});

test("a change may be sent again until it is acknowledged, and is made once", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "Teh key" });
  const { id: messageId } = await socket.next("message");
  // A bookmark belongs to one reader. It is set before the edit to show that the edit leaves it in
  // place.
  await bo.post(`/api/channels/lab/messages/${messageId}/bookmark`);
  for (const frame of [
    { type: "react", messageId, emoji: "👀", clientRequestId: "r-1" },
    { type: "message_edit", messageId, content: "The key", clientRequestId: "e-1" },
  ]) {
    // The second sending carries the same `clientRequestId`, by which the engine knows it again:
    // it is acknowledged as applied, but marked as a repeat.
    socket.send(frame);
    expect(await socket.next("command_ack")).toMatchObject({ commandType: frame.type, deduplicated: false });
    socket.send(frame);
    expect(await socket.next("command_ack")).toMatchObject({ applied: true, deduplicated: true });
  }
  const { messages } = (await bo.get("/api/channels/lab/messages")).body;
  // A count of 1 shows that the repeated reaction was neither added twice nor taken back.
  expect(messages).toMatchObject([
    { content: "The key", edited_at: expect.any(String), is_bookmarked: true, reactions: [{ count: 1 }] },
  ]);
  // Cy reads the same message without Bo's bookmark.
  const others = (await (await signIn(engine, "Cy")).get("/api/channels/lab/messages")).body.messages;
  expect(others[0].is_bookmarked).toBe(false);
});

test("whoever makes a channel finds it on their other computers at once", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  // Each client hears of it once, on its newest socket.
  const here = [await bo.socket("lab"), await bo.socket("lab")];
  const [elsewhere, cys] = [
    await (await signIn(engine, "Bo")).socket("lab"),
    await (await signIn(engine, "Cy")).socket("lab"),
  ];
  // The channel is private and nobody has a socket in it yet, so the news must come through the
  // sockets in lab.
  await bo.post("/api/channels", { name: "Next month", is_private: true });
  // `here[1]` is the newer socket of the first sign-in, `elsewhere` the one socket of the second:
  // one frame for each client.
  for (const socket of [here[1], elsewhere])
    expect(await socket?.next("membership_changed")).toMatchObject({ channelSlug: "next-month", joined: true });
  // The older socket of the same client hears nothing, nor does Cy, who is not a member.
  for (const socket of [here[0], cys])
    expect(socket?.frames.filter(({ type }) => type === "membership_changed")).toEqual([]);
});

test("of hundreds of sign-ins of one person only the newest hear what concerns them", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  // Made before any socket opens, so no frame about this channel can blur the count below.
  await bo.post("/api/channels", { name: "Den" });
  const sockets = [];
  // Twelve sign-ins with a socket each, six in either channel, as one person may have no more than
  // ten sockets in one.
  for (let count = 0; count < 12; count++)
    sockets.push(await (await signIn(engine, "Bo")).socket(count % 2 ? "lab" : "den"));
  await bo.post("/api/channels", { name: "Next month" });
  // The hub tells the ten newest sign-ins: numbers 2 to 11 hear of the new channel, 0 and 1 don't.
  await Promise.all(sockets.slice(2).map((socket) => socket.next("membership_changed")));
  const old = sockets.slice(0, 2).flatMap(({ frames }) => frames.map(({ type }) => type));
  expect(old).not.toContain("membership_changed");
});
