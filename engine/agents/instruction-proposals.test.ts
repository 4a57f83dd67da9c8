/*
 * Takes one proposal through the HTTP routes as two people: Ines gets 403 for listing and
 * accepting, while Jonas accepts it and finds its text as the agent's system prompt.
 */
import { expect, test } from "vitest";
import { openSample, signIn } from "../test-client";

test("accepted instructions hold, outdated ones do not, and only administrators decide", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const ines = await signIn(engine, "Ines");
  const list = "/api/user/agents/dispatch/instruction-proposals";
  const agent = async () => (await jonas.get("/api/admin/agents/dispatch")).body.agent;

  expect((await ines.get(list)).status).toBe(403);
  const [proposal] = (await jonas.get(`${list}?status=pending`)).body.proposals;
  const accept = () => jonas.post(`${list}/${proposal.id}/accept`, {});
  expect((await ines.post(`${list}/${proposal.id}/accept`, {})).status).toBe(403);
  expect((await accept()).status).toBe(200);
  expect((await agent()).system_prompt).toBe(proposal.proposed_system_prompt);
  // The first accept left the status at "accepted", so findPending refuses this one before
  // anything is written.
  expect((await accept()).status).toBe(409);
  expect((await jonas.get(list)).body.proposals).toEqual([]);
});
