/*
 * Stores 250 files for two owners in a real engine on a temporary folder, then checks what ofOwner
 * yields. That generator reads 100 rows at a time, so the number of files forces it across page
 * borders.
 */
import { expect, test } from "vitest";
import { Engine } from "../engine";
import { temporaryFolder } from "../test-client";

test("somebody's files come newest first, however many there are, and from any of them on", async () => {
  const engine = new Engine(temporaryFolder(), { answer: async () => undefined }, 1000);
  const [ada, bo] = ["Ada", "Bo"].map((name) =>
    engine.people.add({ name, email: `${name}@field.example`, role: "user", passwordHash: "" }),
  );
  const own = { agentId: null, traceId: null, kind: "text" as const };
  // Numbers 0, 50, 100, 150 and 200 go to Bo, which leaves Ada 245.
  for (let number = 0; number < 250; number++)
    engine.artifacts.add({
      ...own,
      ownerId: (number % 50 ? ada : bo)?.id ?? null,
      title: `${number}`,
      content: Buffer.from(`${number}`),
    });
  const all = [...engine.artifacts.ofOwner(ada?.id ?? "")];
  const isSorted = all.every(({ created_at, id }, at) => {
    const next = all[at + 1];
    // Files made within the same millisecond share created_at, so the id decides. Both comparisons
    // are strict, so a file yielded twice fails too.
    return !next || next.created_at < created_at || (next.created_at === created_at && next.id < id);
  });
  expect([all.length, isSorted]).toEqual([245, true]);
  // The 120th file; a place is itself left out, so the rest starts at index 120.
  const place = all[119];
  expect([...engine.artifacts.ofOwner(ada?.id ?? "", [place?.created_at ?? "", place?.id ?? ""])]).toEqual(
    all.slice(120),
  );
  await engine.close();
});
