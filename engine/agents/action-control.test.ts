/*
 * Tests the workspace's action control from the admin routes through to an agent's behaviour.
 * Settings are saved as Jonas, and each save must name the current revision, so the order of the
 * saves matters.
 */
import { expect, test } from "vitest";
import type { Frame } from "../channels/channel-hub";
import { openSample, signIn, wordsOf } from "../test-client";

const path = "/api/admin/workspace/action-control";
const tiers = { read: "auto", write: "approve", destructive: "deny" };
const ask = "change the card of Herr Kessel";

test("what the workspace forbids its agents does not run, and nobody is asked", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  expect((await jonas.get(path)).body).toMatchObject({ configured: false, config: { mode: "all", revision: 0 } });

  // The same tiers go along each time, but they count only in mode "custom"; "read_only" and "all"
  // bring their own.
  const save = (changes: object) => jonas.put(path, { mode: "read_only", tiers, new_actions: "approve", ...changes });
  expect((await save({ revision: 0 })).body).toMatchObject({ configured: true, config: { revision: 1 } });
  expect(wordsOf(await jonas.chat("almanac", ask))).toContain("I left the card as it is.");

  // In mode "all" a write needs approval, so the same request now leads to a question instead of a
  // refusal.
  await save({ revision: 1, mode: "all" });
  // Object() turns a missing output into an empty object, so frames without one are passed over.
  const isAsked = ({ output }: Frame) => Object(output).approval_required === true;
  await jonas.chat("almanac", ask, { until: isAsked });
  const [{ id }] = await jonas.pendingApprovals();
  const preview = { approval_id: id, max_uses: 1, expires_in_minutes: 60 };
  // A person cannot grant in advance what the workspace wants approved.
  expect((await jonas.post("/api/user/grants/preview", preview)).body.code).toBe("workspace_requires_approval");
});

test("an outdated or impossible setting is refused with the reason, and others may not see it", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const save = (changes: object) =>
    jonas.put(path, { mode: "all", tiers, new_actions: "deny", revision: 0, ...changes });
  // Fails on its shape, before the revision is compared, so nothing is saved and revision 0 still
  // holds for the next save.
  const refused = await save({ tiers: { ...tiers, destructive: "auto" } });
  expect([refused.status, refused.body.errors[0].field]).toEqual([422, "tiers.destructive"]);
  expect((await save({})).status).toBe(200);
  // The save before it raised the revision to 1, so the same body is now outdated.
  expect(await save({})).toMatchObject({ status: 409, body: { message: expect.stringContaining("Reload") } });
  expect((await (await signIn(engine, "Ines")).get(path)).status).toBe(403);
});
