import { expect, test } from "vitest";
import { openSample, signIn, wordsOf } from "../test-client";

test("an agent remembers for everybody what a person has saved, once", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const path = "/api/user/agents/almanac/team-note-proposals";
  await jonas.chat("almanac", "Remember that Herr Kessel wants a call");
  expect(wordsOf(await ines.chat("almanac", "What do you remember?"))).toContain("Nobody has told me");
  const [{ id }] = (await jonas.get(`${path}?status=pending`)).body.proposals;
  expect((await jonas.post(`${path}/${id}/accept`)).body).toEqual({ duplicate: false });
  expect((await ines.post(`${path}/${id}/reject`)).status).toBe(409);
  expect((await ines.post(`${path}/other/accept`)).body.error).toBe("proposal not found");
  expect(wordsOf(await ines.chat("almanac", "What do you remember?"))).toContain("Herr Kessel wants a call");
});
