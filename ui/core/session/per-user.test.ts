import { expect, it, vi } from "vitest";
import { createUserStore, perUser, userKey } from "./per-user";
import { clearUserAuth } from "./user-auth";

it("leaves nothing of one user to the next, and tells who shows it", () => {
  const told = vi.fn();
  const drafts = perUser(new Map([["#lab", "secret"]]), told);
  const key = userKey("qor:test-draft");
  const store = createUserStore<{ text: string | null }>(() => ({ text: localStorage.getItem(key) }));
  store.subscribe(({ text }) => told(text));
  localStorage.setItem(key, "secret");
  store.setState({ text: "secret" });

  clearUserAuth();
  expect([drafts.size, localStorage.getItem(key), store.getState().text]).toEqual([0, null, null]);
  expect(told.mock.calls).toEqual([["secret"], [], [null]]);
});
