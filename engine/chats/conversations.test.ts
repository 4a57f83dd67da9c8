import { join } from "node:path";
import { expect, test } from "vitest";
import { workedMs } from "../../src/shared/worked-ms";
import { Chores } from "../core/chores";
import { Store } from "../core/store";
import { temporaryFolder } from "../test-client";
import { Conversations } from "./conversations";

test("a long text is searched for as fast as a word, however much has been written", () => {
  const store = new Store(join(temporaryFolder(), "engine.db"));
  const conversations = new Conversations(store, new Chores(store, AbortSignal.abort()));
  const { id } = conversations.create({ userId: "usr_1", agentId: "agt_1" });
  conversations.keep(id, { id: "m1", role: "user", content: "a".repeat(20_000_000) });
  const started = workedMs();
  const find = (text: string) => conversations.list("agt_1", { userId: "usr_1", text }).length;
  // Only the beginning of a long text is compared.
  expect([find(`A${"a".repeat(7000)}b`), find("c")]).toEqual([1, 0]);
  expect(workedMs() - started).toBeLessThan(1500);
  store.close();
});
