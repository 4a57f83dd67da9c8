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

/** So many letters become bytes at once. */
const longPiece = 64 * 1024;

/**
 * An answer as JSON. To write down a long list takes as long as to find it, and its letters have to become bytes, so
 * that is done step by step.
 */
export function* writtenAnswer(answer: object): Generator<void, Buffer> {
  const written: Buffer[] = [];
  let text = "";
  for (const piece of piecesOf(answer)) {
    text += piece;
    if (text.length < longPiece) continue;
    written.push(Buffer.from(text));
    text = "";
    yield;
  }
  return Buffer.concat([...written, Buffer.from(text)]);
}
