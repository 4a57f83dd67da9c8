/*
 * Checks small stores and text helpers: some cases seed localStorage and render hooks, others call
 * plain functions with tables of inputs. Many of the inputs sit where a rule changes or a fallback
 * takes over.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import {
  countBadgeText,
  modelDisplayName,
  normaliseRenameTitle,
  parseAgents,
  pickNeighbourId,
  pushRecentAgent,
  recentAgentRanks,
  sortPinnedFirst,
  togglePin,
  usePins,
  useSidebarPrefs,
} from ".";

it.each([
  [9, "9"],
  [10, "9+"],
  [99, "9+"],
  [100, "99+"],
])("tells %i as %s", (count, text) => expect(countBadgeText(count)).toBe(text));

// Each field falls back by itself: "unread" is no known filter and becomes "all", while the
// "alpha" beside it is kept.
it.each([
  [null, "all", "default"],
  ["no json", "all", "default"],
  ["null", "all", "default"],
  ['{"filter":"unread","sort":"alpha"}', "all", "alpha"],
  ['{"filter":"unreads","sort":1}', "unreads", "default"],
])("reads the stored sidebar choice %s", (stored, filter, sort) => {
  if (stored) localStorage.setItem("qor.newlook.sidebarPrefs.v1", stored);
  expect(renderHook(useSidebarPrefs).result.current[0]).toEqual({ filter, sort });
});

it("shows a pin everywhere, the newest first, and takes it away again", () => {
  // The 7 is no text and is left out when the pins are read.
  localStorage.setItem("qor.pins.channel", '["lab", 7]');
  const one = renderHook(() => usePins("channel"));
  const other = renderHook(() => usePins("channel"));
  act(() => one.result.current.toggle("office"));
  // Both hooks follow one shared count of changes, so a toggle through one makes the other read
  // the stored pins again.
  expect(other.result.current.ids).toEqual(["office", "lab"]);
  act(() => togglePin("channel", "lab"));
  expect(one.result.current.ids).toEqual(["office"]);
  expect(sortPinnedFirst(["a", "b", "c", "d"], (id) => id, new Set(["d", "b"]))).toEqual(["b", "d", "a", "c"]);
});

it("remembers the last twenty agents, each once", () => {
  for (let agent = 1; agent <= 21; agent++) pushRecentAgent(`agent-${agent}`);
  // By now agent-1 has dropped out and agent-2 is last, at rank 19; opening it again moves it to 0
  // and agent-21 to 1.
  pushRecentAgent("agent-2");
  pushRecentAgent("");
  const ranks = recentAgentRanks();
  expect([ranks.size, ranks.get("agent-2"), ranks.get("agent-21"), ranks.has("agent-1")]).toEqual([20, 0, 1, false]);
});

it.each([
  ["Frost  nights ", "Frost nights", null],
  ["  ", "Frost", null],
  ["x".repeat(300), "Frost", "x".repeat(200)],
])("saves a title only when it says something new (%#)", (text, current, title) =>
  expect(normaliseRenameTitle(text, current)).toBe(title),
);

// An id that is not in the list needs its own check: "z" has the index -1, and the row after that
// would be "a".
it.each([
  [["a", "b", "c"], "b", "c"],
  [["a", "b"], "b", "a"],
  [["a"], "a", null],
  [["a"], "z", null],
])("finds the row that takes the focus (%#)", (ids, id, next) => expect(pickNeighbourId(ids, id)).toBe(next));

// An unknown role such as foo-bar loses its prefix but keeps its hyphen and small letters.
it.each([
  ["vantel-llm/cheap-bulk", "Cheap bulk"],
  ["vantel-llm/foo-bar", "foo-bar"],
  ["claude-sonnet-4-20250514", "sonnet-4"],
  ["gpt-4o", "gpt-4o"],
  ["", ""],
])("labels the model %s", (id, label) => expect(modelDisplayName(id)).toBe(label));

it("lists all agents when the prompts of one cannot be read", () => {
  const agents = [
    { id: "1", slug: "almanac", name: "Almanac", suggested_prompts: "Code", locked: 1 },
    { id: "2", slug: "ledger", name: "Ledger", suggested_prompts: '["Invoices"]' },
  ];
  expect(parseAgents({ agents }).map(({ slug, suggestedPrompts, locked }) => [slug, suggestedPrompts, locked])).toEqual(
    [
      ["almanac", [], true],
      ["ledger", ["Invoices"], false],
    ],
  );
});
