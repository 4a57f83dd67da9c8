import { fillTemplate } from "../tools/fill-template";

type Test = (left: string, right: string) => boolean;

const plain = (text: string) => text.trim().toLowerCase();

/** Thousands of accents on one letter take seconds to be brought into their order. */
const comparedByLetters = 1_000;

function compareTexts(one: string, other: string): number {
  const order = one.slice(0, comparedByLetters).localeCompare(other.slice(0, comparedByLetters));
  if (order) return order;
  const [restOfOne, restOfOther] = [one.slice(comparedByLetters), other.slice(comparedByLetters)];
  return restOfOne === restOfOther ? 0 : restOfOne < restOfOther ? -1 : 1;
}

/** Numbers are compared as numbers, everything else as text in any letter case. */
function compare(left: string, right: string): number {
  const [one, other] = [Number(left), Number(right)];
  if (left.trim() && right.trim() && !Number.isNaN(one) && !Number.isNaN(other)) return one - other;
  return compareTexts(plain(left), plain(right));
}

/** Longer ones first: "not contains" holds "contains". */
const tests: [name: string, test: Test][] = [
  ["is not empty", (left) => left.trim() !== ""],
  ["is empty", (left) => left.trim() === ""],
  ["not contains", (left, right) => !plain(left).includes(plain(right))],
  ["contains", (left, right) => plain(left).includes(plain(right))],
  ["startswith", (left, right) => plain(left).startsWith(plain(right))],
  ["endswith", (left, right) => plain(left).endsWith(plain(right))],
  ["==", (left, right) => compare(left, right) === 0],
  ["!=", (left, right) => compare(left, right) !== 0],
  [">=", (left, right) => compare(left, right) >= 0],
  ["<=", (left, right) => compare(left, right) <= 0],
  [">", (left, right) => compare(left, right) > 0],
  ["<", (left, right) => compare(left, right) < 0],
];

const names = tests.map(([name]) => (/\w/.test(name) ? `\\b${name.replaceAll(" ", "\\s+")}\\b` : name)).join("|");
/** Variables and quoted words are passed over: an operator in them is none. */
const operator = new RegExp(`\\{\\{[^{}]*\\}\\}|"[^"]*"|'[^']*'|(${names})`, "gi");

const operatorIn = (expression: string) => [...expression.matchAll(operator)].find(([, name]) => name !== undefined);

/** A single value may stand for itself. Several without an operator between them would hold whatever they are. */
export const isTest = (expression: string): boolean =>
  operatorIn(expression) !== undefined || /^\s*(\{\{[^{}]*\}\}|"[^"]*"|'[^']*'|[^\s{}]+)\s*$/.test(expression);

/**
 * Whether an expression such as `{{last_output}} contains "yes"` holds. It is taken apart before its variables are
 * filled in, so that no value can change what is tested.
 */
export function holds(expression: string, values: object): boolean {
  const found = operatorIn(expression);
  const side = (text: string) => fillTemplate(text.trim().replace(/^(["'])(.*)\1$/s, "$2"), values);
  if (!found) return !["", "false", "no", "0"].includes(plain(side(expression)));
  const name = (found[1] ?? "").replace(/\s+/g, " ").toLowerCase();
  const test = tests.find(([known]) => known === name)?.[1];
  const [left, right] = [expression.slice(0, found.index), expression.slice(found.index + found[0].length)];
  return test?.(side(left), side(right)) ?? false;
}
