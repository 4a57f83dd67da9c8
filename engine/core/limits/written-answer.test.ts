import { expect, test } from "vitest";
import { Effort } from "./effort";
import { inTurns } from "./in-turns";
import { writtenAnswer } from "./written-answer";

test("an answer in pieces is the JSON that it would be in one, and others have their turn in between", async () => {
  // Escaped, the four letters become 11, so each text has 330,000. That is more than the 64 × 1024
  // after which writtenAnswer yields, so it does so after each entry.
  const long = Array.from({ length: 40 }, (_, at) => ({ at, text: '"\u0001é\n'.repeat(30_000) }));
  let turns = 0;
  const write = async (answer: object) => {
    const limits = { effort: new Effort(), line: { next: async () => turns++ } };
    return String(await inTurns(limits, "", writtenAnswer(answer)));
  };
  const odd = {
    a: undefined,
    b: [undefined, null, Number.NaN, []],
    c: {},
    d: new Date(0),
    'é"': { e: [{ f: undefined }] },
  };
  for (const answer of [{}, [], [odd], odd]) expect(await write(answer)).toBe(JSON.stringify(answer));
  turns = 0;
  expect(await write({ page: 1, rows: { long } })).toBe(JSON.stringify({ page: 1, rows: { long } }));
  expect(turns).toBeGreaterThan(0);
});
