import { workedMs } from "@shared/worked-ms";
import { describe, expect, it, test } from "vitest";
import type { ChannelMember } from "../../../record";
import { type ListColumn, type ListFilter, type ListItem, parseViews } from "../record";
import { deriveListRows, matchesFilter } from "./derive-list-rows";
import { viewStateOf } from "./list-arrangement";

const column = (type: string, id = type): ListColumn => ({ id, name: id, type, isPrimary: false });
const member = (id: string, name: string): ChannelMember => ({
  ...{ member_id: id, name, slug: id, member_type: "user", role: "member" },
});
const members = [member("usr_1", "Ines Haverkamp")];
const item = (id: string, fieldValues: ListItem["fieldValues"]): ListItem => ({
  ...{ id, fieldValues, completed: false, createdByType: "user" },
});

test.each<[type: string, value: unknown, operator: string, typed: string, passes: boolean]>([
  ["text", "Frost", "eq", "  ", true],
  ["text", "Frost", "eq", " frost ", true],
  ["text", null, "neq", "frost", true],
  ["text", "", "contains", "frost", false],
  ["text", undefined, "is_empty", "ignored", true],
  ["checkbox", false, "is_empty", "", false],
  ["text", "row 10", "gt", "row 2", true],
  ["text", "x", "someday", "y", true],
  ["number", 5, "eq", "5.0", true],
  ["number", 2.5, "contains", "5", true],
  ["number", 0, "lt", "1", true],
  ["multi_select", ["Probe", "Shield"], "eq", "probe", true],
  ["multi_select", ["Probe"], "neq", "probe", false],
  ["multi_select", ["Probe"], "gt", "zebra", true],
  ["user", "usr_1", "contains", "haver", true],
  ["user", "usr_1", "contains", "usr", false],
  ["user", "usr_gone", "eq", "usr_gone", true],
  ["link", { label: "Map", url: "https://here.example" }, "contains", "here", true],
  ["date", "2026-04-09", "gt", "2026-04-08T23:00:00Z", true],
  ["date", "2026-04-09", "gt", "soon", true],
  ["date", "2026-04-09", "lt", "soon", false],
  ["ai", { result: "Too warm" }, "contains", "warm", true],
  ["ai", { result: null }, "is_empty", "", true],
  // `String` and `Number` raise for these.
  ["ai", { result: { toString: 1 } }, "contains", "tostring", true],
  ["date", { toString: 1, valueOf: 1 }, "gt", "2026-04-08", false],
  ["number", { toString: 1, valueOf: 1 }, "eq", "1", false],
  ["user", { toString: 1, valueOf: 1 }, "contains", "ines", false],
  ["gone", "Frost", "contains", "fro", true],
])("%s %j %s %j: %s", (type, value, operator, typed, passes) => {
  const filter: ListFilter = { columnId: type, operator, value: typed };
  expect(matchesFilter(value, filter, type === "gone" ? undefined : column(type), members)).toBe(passes);
});

const idsOf = (items: readonly ListItem[]) => items.map(({ id }) => id).join(" ");

describe("the order", () => {
  const sorted = (type: string, dir: "asc" | "desc", values: unknown[]) => {
    const items = values.map((value, index) => item(String(index), { [type]: value }));
    return idsOf(deriveListRows(items, [], [{ columnId: type, dir }], null, [column(type)], members).items);
  };

  it.each<[type: string, values: unknown[], ascending: string, descending: string]>([
    ["text", ["row 10", null, "row 2"], "2 0 1", "0 2 1"],
    ["text", ["b", "a", "A"], "1 2 0", "0 1 2"],
    ["number", [3, "", -1, 0], "2 3 0 1", "0 3 2 1"],
    ["date", ["2026-04-09", undefined, "2025-12-01"], "2 0 1", "0 2 1"],
    ["checkbox", [true, false, null], "1 0 2", "0 1 2"],
    ["ai", [{ result: "b" }, { result: "" }, "a"], "2 0 1", "0 2 1"],
  ])("puts %s %j in order, and those without a value last", (type, values, ascending, descending) => {
    expect([sorted(type, "asc", values), sorted(type, "desc", values)]).toEqual([ascending, descending]);
  });

  it("goes on to the next level at a tie, and passes over columns that are gone", () => {
    const items = [item("0", { a: "x", b: 2 }), item("1", { a: "X", b: 1 }), item("2", { a: "w", b: 3 })];
    const levels = [
      { columnId: "gone", dir: "asc" as const },
      { columnId: "a", dir: "asc" as const },
      { columnId: "b", dir: "asc" as const },
    ];
    expect(idsOf(deriveListRows(items, [], levels, null, [column("text", "a"), column("number", "b")], []).items)).toBe(
      "2 1 0",
    );
  });
});

test.each<[type: string, values: unknown[], labels: string[]]>([
  ["number", [3, -5, null, 2.5, -10, 2.25], ["-10", "-5", "2.25", "2.5", "3", "(empty)"]],
  ["checkbox", [false, null, true], ["Checked", "Unchecked", "(empty)"]],
  ["text", ["row 10", "(empty)", "row 2", ""], ["row 2", "row 10", "(empty)"]],
  ["user", ["usr_gone", "usr_1"], ["Ines Haverkamp", "usr_gone"]],
  ["multi_select", [["b", "a"], ["a", "b"], []], ["a,b", "b,a", "(empty)"]],
  ["link", [{ url: "https://here.example" }, { label: "Map", url: "x" }], ["https://here.example", "Map"]],
])("groups by a %s column %j", (type, values, labels) => {
  const items = values.map((value, index) => item(String(index), { [type]: value }));
  const { groups } = deriveListRows(items, [], [], type, [column(type)], members);
  expect(groups?.map(({ label }) => label)).toEqual(labels);
});

test("ten thousand items are filtered, sorted and grouped without a pause", () => {
  const columns = [column("text"), column("number"), column("select"), column("user")];
  const items = Array.from({ length: 10_000 }, (_, index) =>
    item(String(index), {
      text: `Station ${(index * 7919) % 10_000} on the north slope`,
      number: (index * 31) % 997,
      select: `Step ${index % 7}`,
      user: "usr_1",
    }),
  );
  const filters = [{ columnId: "text", operator: "contains", value: "north" }];
  const levels = [{ columnId: "text", dir: "asc" as const }];
  const derive = () => deriveListRows(items, filters, levels, "select", columns, members);
  expect(derive().groups).toHaveLength(7);
  const times = Array.from({ length: 6 }, () => {
    const start = workedMs();
    derive();
    return workedMs() - start;
  });
  // About 40 ms; the quickest counts, since memory is tidied up in any of them.
  expect(Math.min(...times)).toBeLessThan(400);
});

test("long texts that are nearly alike are sorted and grouped without a pause", () => {
  const text = (index: number) => `${"aAá"[index % 3]}${"각".repeat(99_000)}${index}`;
  const items = Array.from({ length: 50 }, (_, index) => item(String(index), { text: text(index) }));
  const start = workedMs();
  deriveListRows(items, [], [{ columnId: "text", dir: "asc" }], "text", [column("text")], members);
  expect(workedMs() - start).toBeLessThan(1_000);
});

test("a view that somebody has stored with thousands of filters and sort levels costs its readers hardly anything", () => {
  const items = Array.from({ length: 20 }, (_, index) => item(String(index), { text: "กa ".repeat(30_000) }));
  const worked = (count: number) => {
    const repeat = <T>(value: T) => Array.from({ length: count }, () => value);
    const stored = {
      ...{ id: "v", name: "Mine", filters: repeat({ columnId: "text", operator: "neq", value: "zz" }) },
      sortBy: repeat({ columnId: "text", direction: "asc" }),
    };
    const states = parseViews({ views: [stored] }).map((view) => viewStateOf(view, [column("text")]));
    const start = workedMs();
    for (const { filters, sort } of states)
      expect(deriveListRows(items, filters, sort, null, [column("text")], members).items).toHaveLength(20);
    return workedMs() - start;
  };
  worked(1);
  expect(worked(5000)).toBeLessThan(10 * worked(1) + 50);
});
