/*
 * Checks who may see, use and manage a channel, by the status codes and contents that different
 * people get. The first test compares an outsider's view of a public channel, a private one and a
 * direct conversation. The second is one story whose steps build on each other: a membership is
 * asked for, granted, taken away, given back and taken again, and the saved message has to follow
 * it.
 */
import { expect, test } from "vitest";
import { openEngine, signIn } from "../test-client";

test("somebody outside sees public channels, and of a private one only that it is there", async () => {
  const engine = await openEngine();
  const [ada, dee] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Dee")]);
  const { body } = await ada.post("/api/dms", { userId: (await ada.get("/api/users")).body.users[0].id });
  // Each of the three gets a message with the same word, so that the search further down could
  // find three and must find one.
  for (const slug of ["lab", "vault", body.dm.slug]) {
    const socket = await ada.socket(slug);
    socket.send({ type: "message", content: `a secret of ${slug}` });
    await socket.next("message");
  }

  const reads = ["", "/messages", "/pins", "/files", "/activity", "/digests"];
  const statuses = (slug: string) =>
    Promise.all(reads.map(async (path) => (await dee.get(`/api/channels/${slug}${path}`)).status));
  expect(await statuses("lab")).toEqual([200, 200, 200, 200, 200, 200]);
  // The private channel admits that it exists and refuses its contents with 403, while the direct
  // conversation answers 404 throughout, as if there were none.
  expect(await statuses("vault")).toEqual([200, 403, 403, 403, 403, 403]);
  expect(await statuses(body.dm.slug)).toEqual([404, 404, 404, 404, 404, 404]);
  await ada.put("/api/channels/vault", { description: "who leaves in May" });
  const vault = (await dee.get("/api/channels/vault")).body;
  expect([vault.channel.is_member, vault.channel.description, vault.members]).toEqual([0, "", []]);

  const found = await dee.get("/api/me/search/messages?q=secret");
  expect(found.body.results.map((hit: { channelSlug: string }) => hit.channelSlug)).toEqual(["lab"]);
  // The personal list goes by membership, so even the public channel, which Dee may read, adds
  // nothing to it.
  expect((await dee.get("/api/channels/me/activity")).body.total).toBe(0);
  // Reading a public channel does not include writing: the ticket for a socket and the upload both
  // need membership.
  expect((await dee.post("/api/channels/lab/ws-ticket")).status).toBe(403);
  expect(
    (await dee.post("/api/channels/lab/attachments", { fileName: "a", content: "data:;base64,AA==" })).status,
  ).toBe(403);
});

test("a channel's own affairs are its admins'", async () => {
  const engine = await openEngine();
  const [ada, bo, dee] = await Promise.all(["Ada", "Bo", "Dee"].map((name) => signIn(engine, name)));
  if (!ada || !bo || !dee) return;
  expect((await bo.put("/api/channels/lab", { description: "mine" })).status).toBe(403);
  expect((await bo.send("DELETE", "/api/channels/lab")).status).toBe(403);

  expect((await dee.post("/api/channels/vault/join")).body).toEqual({ status: "requested" });
  expect((await bo.get("/api/channels/vault/join-requests")).status).toBe(403);
  const [request] = (await ada.get("/api/channels/vault/join-requests")).body.requests;
  await ada.post(`/api/channels/vault/join-requests/${request.id}/approve`);
  const socket = await dee.socket("vault");
  socket.send({ type: "message", content: "the quince is ill" });
  const { id } = await socket.next("message");
  await dee.post(`/api/channels/vault/messages/${id}/bookmark`);
  const saved = async () => (await dee.get("/api/me/saved-items")).body.items.length;
  expect(await saved()).toBe(1);
  const [item] = (await dee.get("/api/me/saved-items")).body.items;

  const me = (await dee.get("/api/auth/me")).body.user.id;
  // Removal also ends the socket that is already open; 1000 is the code of a normal closure.
  await ada.send("DELETE", `/api/channels/vault/members/${me}`);
  expect(await socket.closed).toBe(1000);
  expect((await dee.post("/api/channels/vault/ws-ticket")).status).toBe(403);
  // The saved item is hidden, not deleted: once Dee is a member again it is back without being
  // saved anew.
  expect(await saved()).toBe(0);
  // While she is outside, the item can be neither changed nor saved again, and both answer as if
  // it were not there.
  const [change, again] = [
    await dee.send("PATCH", `/api/me/saved-items/${item.id}`, {}),
    await dee.post("/api/me/saved-items", { kind: "message", ref: { messageId: id } }),
  ];
  expect([change.status, again.status]).toEqual([404, 404]);
  await ada.post("/api/channels/vault/members", { memberId: me, memberType: "user" });
  expect(await saved()).toBe(1);
  await ada.send("DELETE", `/api/channels/vault/members/${me}`);
  // The admin route takes the id of the channel and not its slug, so the id is read first.
  const { channel } = (await ada.get("/api/channels/vault")).body;
  expect((await ada.send("DELETE", `/api/admin/channels/${channel.id}`)).status).toBe(200);
  expect(await saved()).toBe(0);
});
