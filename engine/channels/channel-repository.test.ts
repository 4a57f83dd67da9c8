/*
 * Checks who may set, read and remove a channel's repository, and that a refused change leaves the
 * stored one as it was.
 */
import { expect, test } from "vitest";
import { openEngine, signIn } from "../test-client";

test("a channel's repository is set by its admins and seen by those who may read the channel", async () => {
  const engine = await openEngine();
  const [ada, bo, dee] = await Promise.all(["Ada", "Bo", "Dee"].map((name) => signIn(engine, name)));
  if (!ada || !bo || !dee) throw new Error("somebody is missing");
  const path = "/api/channels/vault/workspace";
  const repoUrl = "git@code.example:lab/vault.git";
  expect((await bo.get(path)).body).toEqual({ workspace: null });
  // The spaces around the address are trimmed before it is stored; a null `defaultRef` is
  // accepted.
  expect((await ada.put(path, { repoUrl: ` ${repoUrl} `, defaultRef: null })).status).toBe(200);
  expect((await bo.get(path)).body.workspace).toMatchObject({ repoUrl });

  // Bo may read but not manage; Dee may not even read.
  const refused = [await bo.put(path, { repoUrl }), await bo.send("DELETE", path), await dee.get(path)];
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403]);
  // Blank once trimmed, so it is refused.
  expect((await ada.put(path, { repoUrl: " " })).status).toBe(400);
  expect((await bo.get(path)).body.workspace.repoUrl).toBe(repoUrl);
  expect((await ada.send("DELETE", path)).body).toEqual({ workspace: null });
});
