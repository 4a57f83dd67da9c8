/*
 * Clearing the signed-in user's auth must empty a kept Map and reset a user store, and both report
 * to one mock.
 */
import { expect, it, vi } from "vitest";
import { createUserStore, perUser } from "./per-user";
import { clearUserAuth } from "./user-auth";

it("leaves nothing of one user to the next, and tells who shows it", () => {
  const told = vi.fn();
  const drafts = perUser(new Map([["#lab", "secret"]]), told);
  const store = createUserStore<{ text: string | null }>(() => ({ text: null }));
  store.subscribe(({ text }) => told(text));
  store.setState({ text: "secret" });

  clearUserAuth();
  expect([drafts.size, store.getState().text]).toEqual([0, null]);
  // The empty call is the Map's `tell`; null is the store's reset reaching its subscriber.
  expect(told.mock.calls).toEqual([["secret"], [], [null]]);
});
