/*
 * Tests how pins become cards and how answers to a pin change become results. Cards are built
 * through parsePins as well, so raw input takes the same path as a server's answer.
 */
import { expect, it } from "vitest";
import { buildPinnedCards, parsePins, setMessagePinned } from ".";

const TABLE = { type: "table", title: "Q3", columns: [{ key: "a", label: "A" }], rows: [["1"]] };
const pin = (id: string, metadata?: unknown, content = "") => ({ id, metadata, content });
/**
 * `loaded` stands for the messages on screen, keyed by message id.
 */
const cardsOf = (pins: unknown[], loaded: Record<string, Record<string, unknown>> = {}) =>
  buildPinnedCards(parsePins({ pins }), (id) => loaded[id]);

it.each([
  ["its header", [TABLE, { type: "header", text: "Frost" }], "", "Frost"],
  ["the first table", [{ type: "divider" }, TABLE], "", "Q3"],
  ["the first line", [{ type: "divider" }], " \n Read this \nor not", "Read this"],
  ["nothing", [{ type: "divider" }], "", "Pinned card"],
])("names a card by %s", (_, blocks, content, title) => {
  // The blocks go in as JSON text here, while the next test passes an object, so both forms of
  // metadata are covered.
  expect(cardsOf([pin("1", JSON.stringify({ blocks }), content)])[0]?.title).toBe(title);
});

it("makes cards of pins with blocks only, and twenty at most", () => {
  const blocks = { blocks: [{ type: "divider" }] };
  expect(cardsOf(Array.from({ length: 25 }, (_, index) => pin(`${index}`, blocks)))).toHaveLength(20);
  const pins = [pin("plain"), pin("loaded"), null, { content: "no id" }];
  // "plain" parses but has no blocks anywhere, null and the entry without an id are dropped by
  // parsePins, and "loaded" gets its blocks from the second argument.
  expect(cardsOf(pins, { loaded: blocks }).map(({ id }) => id)).toEqual(["loaded"]);
  expect(parsePins({ pins: "none" })).toEqual([]);
});

it.each([
  [200, {}, true, { ok: true }],
  [409, { error: `\0${"x".repeat(200)}` }, true, { ok: false, error: "x".repeat(160) }],
  [500, {}, true, { ok: false, error: "Could not pin message" }],
  [500, { error: "" }, false, { ok: false, error: "Could not unpin message" }],
])("an answer of %i to a change", async (status, body, pinned, expected) => {
  const answer = async () => new Response(JSON.stringify(body), { status });
  // A real Response is answered in place of the network. In the 409 case the leading control
  // character goes and 160 of the 200 letters stay.
  expect(await setMessagePinned("lab", "cmsg_1", pinned, answer)).toEqual(expected);
});
