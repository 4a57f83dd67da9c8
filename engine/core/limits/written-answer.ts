import { elapsed } from "../clock";

/** How long an answer is written down before others have their turn. */
const mostAtOnce = 10;

/** The JSON of a value; lists that it holds, or that stand in its records, come entry by entry. */
function* piecesOf(value: unknown): Generator<string> {
  if (typeof value !== "object" || value === null || "toJSON" in value) return yield JSON.stringify(value) ?? "null";
  if (Array.isArray(value)) {
    let between = "[";
    for (const entry of value) {
      yield between + (JSON.stringify(entry) ?? "null");
      between = ",";
    }
    return yield value.length ? "]" : "[]";
  }
  let between = "{";
  for (const [name, held] of Object.entries(value)) {
    if (held === undefined) continue;
    yield `${between}${JSON.stringify(name)}:`;
    yield* piecesOf(held);
    between = ",";
  }
  yield between === "{" ? "{}" : "}";
}

/**
 * An answer as JSON. To write down a long list takes as long as to find it, and its letters have to become bytes, so
 * that is done in pieces: `count` takes each, and `others` waits until they had their turn.
 */
export async function writtenAnswer(
  answer: object,
  count: (work: () => void) => void,
  others: () => Promise<unknown> | undefined,
): Promise<Buffer> {
  const written: Buffer[] = [];
  const pieces = piecesOf(answer);
  for (let isDone = false; !isDone; ) {
    if (written.length) await others();
    count(() => {
      const until = elapsed() + mostAtOnce;
      let text = "";
      while (!isDone && elapsed() < until) {
        const { value, done } = pieces.next();
        isDone = done === true;
        text += value ?? "";
      }
      written.push(Buffer.from(text));
    });
  }
  return written.length === 1 && written[0] ? written[0] : Buffer.concat(written);
}
