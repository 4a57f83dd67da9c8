/*
 * Pins what the cleaners make of control characters, piled marks, split emoji and unsafe keys.
 */
import { expect, it } from "vitest";
import { pickScalarFields, sanitizeText, stripControlChars } from "./text-guards";

it.each([
  ["a\0b\x1b[31mc\x7f\x85d", "ab[31mcd"],
  ["tab\tline\nend\r", "tab\tline\nend\r"],
  [`e${"\u0301".repeat(50)}\u0301 👍${"🏽".repeat(50)}`, `e${"\u0301".repeat(30)} 👍${"🏽".repeat(30)}`],
  [null, ""],
  [42, "42"],
  [{ toString: 1, valueOf: 1 }, ""],
])("shows %j as %j", (value, text) => expect(stripControlChars(value)).toBe(text));

it("cuts a text without halving a character", () => {
  // Without the NUL the text has six units, the emoji being units four and five. A limit of 4
  // would halve it, so three remain; 5 holds it whole.
  expect(sanitizeText("ab\0c🙏d", 4)).toBe("abc");
  expect(sanitizeText("ab\0c🙏d", 5)).toBe("abc🙏");
});

it("takes over plain values only, and none that would reach the prototype", () => {
  // `JSON.parse` makes `__proto__` a key of the object's own, which a literal would not.
  const outside: unknown = JSON.parse('{"a":1,"b":{"c":2},"s":"x","n":null,"__proto__":"p","constructor":"c"}');
  expect(Object.entries(pickScalarFields(outside))).toEqual([
    ["a", 1],
    ["s", "x"],
    ["n", null],
  ]);
  expect(pickScalarFields(["a"])).toEqual({});
});
