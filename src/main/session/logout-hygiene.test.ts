/*
 * Checks how an id becomes the user's part of the partition names, and that the sign-out wipe
 * keeps its order, waits for slow partitions and names failures in its result.
 */
import { expect, it } from "vitest";
import { destroyAllViews, registerViewTeardown } from "../windows/view-registry";
import { logoutPartitions, performLogoutWipe, sanitizeUid } from "./logout-hygiene";

it.each([
  [null, "anon"],
  ["", "anon"],
  ["ada@tamberlyn.example", "ada_tamberlyn_example"],
  ["x".repeat(100), "x".repeat(64)],
])("names the partitions of %j after %j", (id, uid) => {
  expect(sanitizeUid(id)).toBe(uid);
  expect(logoutPartitions(id)).toContain(`persist:wiki:${uid}`);
});

it("tears every view down before it wipes, and answers only when every partition has settled", async () => {
  const events: string[] = [];
  registerViewTeardown("skarvel", () => {
    throw new Error("stuck");
  });
  registerViewTeardown("wiki", () => events.push("wiki is gone"));
  let release = () => {};
  // Holds one partition open until `release()` is called, so the test can look at a wipe that is
  // only partly done.
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  const wipe = performLogoutWipe({
    uid: "u1",
    destroyViews: destroyAllViews,
    sessionFactory: (partition) => {
      if (partition === "persist:loomcart") throw new Error("in use");
      return {
        clearStorageData: async () => {
          if (partition === "persist:n8n") await held;
          events.push(partition);
        },
      };
    },
  });
  // The 20 ms let the other partitions settle; a wipe that didn't wait for the held one would win
  // this race with its result.
  const first = await Promise.race([wipe, new Promise((resolve) => setTimeout(resolve, 20, "still wiping"))]);
  expect(first).toBe("still wiping");
  release();
  expect(await wipe).toEqual({
    views: [
      { name: "skarvel", ok: false },
      { name: "wiki", ok: true },
    ],
    partitions: [
      { partition: "persist:n8n", ok: true },
      { partition: "persist:n8n:u1", ok: true },
      { partition: "persist:skarvel", ok: true },
      { partition: "persist:skarvel:u1", ok: true },
      { partition: "persist:loomcart", ok: false },
      { partition: "persist:wiki:u1", ok: true },
    ],
  });
  // The view before it raised, yet this teardown still ran, and ahead of the first partition.
  expect(events[0]).toBe("wiki is gone");
});
