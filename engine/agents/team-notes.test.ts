/*
 * Checks through chat and the HTTP routes how something said to an agent becomes known to
 * everybody. The first test follows one proposal from the remark to another person's recall; the
 * second checks who may see and decide proposals from a private chat and from a channel.
 */
import { expect, test } from "vitest";
import { openEngine, openSample, signIn, type TestClient, wordsOf } from "../test-client";

test("an agent remembers for everybody what a person has saved, once", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const path = "/api/user/agents/almanac/team-note-proposals";
  await jonas.chat("almanac", "Remember that Herr Kessel wants a call");
  // Saying it is not enough: before anybody accepts, the agent recalls nothing.
  expect(wordsOf(await ines.chat("almanac", "What do you remember?"))).toContain("Nobody has told me");
  const [{ id }] = (await jonas.get(`${path}?status=pending`)).body.proposals;
  expect((await jonas.post(`${path}/${id}/accept`)).body).toEqual({ duplicate: false });
  // Accepting has settled the proposal, so a later reject is a conflict and changes nothing.
  expect((await jonas.post(`${path}/${id}/reject`)).status).toBe(409);
  expect((await ines.post(`${path}/other/accept`)).body.error).toBe("proposal not found");
  expect(wordsOf(await ines.chat("almanac", "What do you remember?"))).toContain("Herr Kessel wants a call");
});

test("only who may read where something was said can save it for everybody", async () => {
  const engine = await openEngine({ isEmpty: false });
  const [ada, bo, cy, dee] = [
    await signIn(engine, "Ada"),
    await signIn(engine, "Bo"),
    await signIn(engine, "Cy"),
    await signIn(engine, "Dee"),
  ];
  const path = "/api/user/agents/scribe/team-note-proposals";
  const proposals = async (client: TestClient) => (await client.get(path)).body.proposals;
  const { agents } = (await ada.get("/api/user/agents")).body;
  const scribe = agents.find(({ slug }: { slug: string }) => slug === "scribe");
  await ada.post("/api/channels/vault/members", { memberId: scribe.id, memberType: "agent" });
  (await ada.socket("vault")).send({ type: "message", content: "@scribe remember that Jonas leaves in May" });
  // The message goes over a socket and its proposal appears some time later, hence the polling.
  await expect.poll(() => proposals(cy)).toHaveLength(1);
  await bo.chat("scribe", "remember that I look for another flat");

  // The route lists the newest first, and the private remark was made after the one in the
  // channel.
  const [own, shared] = await proposals(bo);
  expect([await proposals(cy), await proposals(dee)]).toEqual([[shared], []]);
  // These refusals are 404, the same status as for an unknown id, so they do not give away that
  // the proposal exists.
  for (const [client, { id }] of [
    [cy, own],
    [dee, own],
    [dee, shared],
  ] as const)
    for (const word of ["accept", "reject"]) expect((await client.post(`${path}/${id}/${word}`)).status).toBe(404);
  // Stands last: it succeeds only if none of the refused calls above has settled the proposal.
  expect((await cy.post(`${path}/${shared.id}/accept`)).status).toBe(200);
});
