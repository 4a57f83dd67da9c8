/*
 * Checks what parseBlockKit lets through, mostly right at the edges of its limits. The table of
 * cases sets one block before a sound header and asks whether it survives. The tests after it look
 * at nesting, at the budgets that the whole message shares, and at damage that costs only a part
 * of a block.
 */
import { describe, expect, it } from "vitest";
import { parseBlockKit } from "./parse-block-kit";

const header = { type: "header", text: "Fine" };
const column = { key: "a", label: "A" };
/**
 * The extra fields are spread last, so a case can replace the columns as well as add to the table.
 */
const table = (rows: unknown, fields: object = {}) => ({ type: "table", columns: [column], rows, ...fields });
/**
 * Each value becomes a point whose x is its position, so the cases need to name only the y values.
 */
const chart = (values: number[], fields: object = {}) => ({
  type: "chart",
  kind: "line",
  series: [{ label: "S", points: values.map((y, x) => ({ x, y })) }],
  ...fields,
});
const container = (...blocks: unknown[]) => ({ type: "container", title: "Part", blocks });
/**
 * Repeats the very same value and makes no copies, which is why the columns further down are given
 * keys of their own.
 */
const fill = <T>(length: number, value: T) => Array.from({ length }, () => value);

/** Whether a block that stands before a sound one is kept; the sound one always is. */
const isKept = (block: unknown) => {
  const parsed = parseBlockKit([block, header]);
  // The header comes second, so this also proves that a dropped block does not stop the parser or
  // take its neighbour along.
  expect(parsed?.at(-1)).toMatchObject(header);
  return parsed?.length === 2;
};

describe("parseBlockKit", () => {
  it.each<[string, unknown, boolean]>([
    ["a table without rows", table([]), true],
    ["a table of 200 rows", table(fill(200, [1])), true],
    ["a table of 201 rows", table(fill(201, [1])), false],
    ["a title that is null", table([[1]], { title: null }), false],
    ["an alignment that does not exist", table([[1]], { columns: [{ ...column, align: "top" }] }), false],
    ["a row with a cell too many", table([[1], [1, 2]]), false],
    ["two columns of one key", table([[1, 2]], { columns: [column, column] }), false],
    ["a cell that is an object", table([[{}]]), false],
    ["a cell of 201 characters", table([["x".repeat(201)]]), false],
    ["a chart", chart([1, -2, 0]), true],
    ["a number no scale can reach", chart([1.7e308]), false],
    ["a number too small to draw", chart([5e-324]), false],
    ["a range that is infinite", chart([1e308, -1e308]), false],
    ["a pie", chart([1, 2], { kind: "pie" }), true],
    ["a pie with a negative part", chart([1, -2], { kind: "pie" }), false],
    ["a pie of nothing", chart([0, 0], { kind: "pie" }), false],
    ["a pie whose sum is infinite", chart(fill(200, 1e307), { kind: "pie" }), false],
    ["a button that does nothing", { type: "actions", elements: [{ type: "button", text: "Go" }] }, false],
    [
      "a button that would run a script",
      { type: "actions", elements: [{ type: "button", text: "Go", url: "javascript:alert(1)" }] },
      false,
    ],
    ["21 blocks in one container", container(...fill(21, header)), false],
    ["an unknown block", { type: "iframe", url: "https://example.com" }, false],
    ["a text", "header", false],
  ])("%s", (_, block, expected) => {
    // The cases differ by one step where a limit is meant: 200 rows pass and 201 do not, and a
    // cell of 201 characters is one too long.
    expect(isKept(block)).toBe(expected);
  });

  it("keeps two levels of containers", () => {
    // The third container lies too deep and goes alone; the header beside it and both outer levels
    // stay.
    const nested = parseBlockKit([container(header, container(header, container(header)))]);
    expect(nested).toMatchObject([container(header, container(header))]);
  });

  it("shares one budget among all levels, used up by what is wrong as well", () => {
    // Four containers with 20 children use 84 of the 100 blocks. The fifth takes one and its wrong
    // children the other 15, so it ends up empty and is dropped, and nothing is left for the
    // header.
    const parsed = parseBlockKit([...fill(4, container(...fill(20, header))), container(...fill(20, {})), header]);
    expect(parsed).toHaveLength(4);
    const full = parseBlockKit([...fill(5, container(...fill(20, header))), header]);
    // Here the fifth container keeps the 15 children that the budget still allows, and the header
    // after it is lost.
    expect(full?.map((block) => block.type === "container" && block.blocks.length)).toEqual([20, 20, 20, 20, 15]);
    const columns = fill(12, column).map((each, index) => ({ ...each, key: `k${index}` }));
    // One table has 200 × 12 = 2400 cells. Two make 4800, and a third would pass the limit of
    // 5000.
    const big = table(fill(200, fill(12, 1)), { columns });
    expect(parseBlockKit([big, big, big])).toHaveLength(2);
  });

  it("drops parts of a block alone", () => {
    // The control character is removed from the value and the unknown icon from its field, while
    // the fields with an empty or missing key go completely.
    const block = {
      type: "section",
      fields: [{ k: "Key", v: "Value\u0007", icon: "no icon" }, { k: "", v: "x" }, { v: "x" }],
    };
    // `toEqual` treats an undefined property like a missing one, so this does not tell whether the
    // parser sets `text` and `icon`.
    expect(parseBlockKit([block])).toEqual([
      { type: "section", text: undefined, fields: [{ k: "Key", v: "Value", icon: undefined }] },
    ]);
  });
});
