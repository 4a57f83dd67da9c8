/*
 * Runs sidebarFilterSort over a table of cases, each with a filter, a sort, the rows and the names
 * expected in order. The rows serve as their own facts, so the describe function just hands them
 * back.
 */
import { expect, it } from "vitest";
import { type SidebarRowFacts, sidebarFilterSort } from "./sidebar-filter-sort";

const row = (name: string, facts: Partial<SidebarRowFacts> = {}): SidebarRowFacts => ({
  name,
  unread: 0,
  pinned: false,
  active: false,
  ...facts,
});

// "Élan" and "elan" compare as equal, so they keep the order they were given, as the sort is
// stable.
it.each([
  ["keeps the order it was given", "all", "default", [row("b"), row("a")], ["b", "a"]],
  ["puts pinned rows first", "all", "default", [row("b"), row("a"), row("c", { pinned: true })], ["c", "b", "a"]],
  ["sorts numbers as numbers", "all", "alpha", [row("a10"), row("a2"), row("z", { pinned: true })], ["z", "a2", "a10"]],
  ["takes case and accents for nothing", "all", "alpha", [row("Élan"), row("b"), row("elan")], ["b", "Élan", "elan"]],
  [
    "keeps what is open",
    "unreads",
    "default",
    [row("a"), row("b", { unread: 2 }), row("c", { active: true })],
    ["b", "c"],
  ],
] as const)("%s", (_what, filter, sort, rows, expected) => {
  expect(sidebarFilterSort(rows, (facts) => facts, { filter, sort }).map(({ name }) => name)).toEqual(expected);
});
