/*
 * Checks the functions behind the settings fields with plain strings and objects: reading,
 * showing, editing trigger rows and merging. Nothing is rendered and no engine is asked.
 */
import { expect, it } from "vitest";
import {
  ADMIN_ONLY,
  isSwitchedOn,
  mergeSettings,
  reactionTriggers,
  readChannelSettings,
  settingsText,
  shownNumber,
  typedNumber,
  withNewTrigger,
  withTriggers,
} from "./channel-settings";

it.each(["", "{", "null", "[1]", '"text"'])("%j holds no settings", (text) =>
  expect(readChannelSettings(text)).toBeNull(),
);

it("keeps what nobody here knows, and lets only admins send agents until somebody says otherwise", () => {
  const settings = readChannelSettings('{"other": [1], "reaction_trigger_admin_only": 0}');
  expect(settings && settingsText(settings)).toBe(
    '{\n  "other": [\n    1\n  ],\n  "reaction_trigger_admin_only": 0\n}',
  );
  expect([{}, { [ADMIN_ONLY]: null }, { [ADMIN_ONLY]: false }].map((one) => isSwitchedOn(one, ADMIN_ONLY))).toEqual([
    true,
    true,
    false,
  ]);
});

it.each([
  ["15", 15],
  ["5.9", 5],
  ["-3", -3],
  ["", null],
  ["many", null],
])("reads %j as %j", (text, expected) => expect(typedNumber(text)).toBe(expected));

it("has one new row at a time, drops rows without an emoji, and merges those with the same", () => {
  // The second call finds the row with the empty emoji and adds none.
  const one = withNewTrigger({ reaction_triggers: { "🔎": "almanac" } });
  expect(reactionTriggers(withNewTrigger(one))).toEqual([
    ["🔎", "almanac"],
    ["", ""],
  ]);
  // The later 🔎 overwrites the agent of the first, but an object key keeps the place where it was
  // first set.
  const rows = [
    ["🔎", "almanac"],
    ["", "solder"],
    ["📣", "dispatch"],
    ["🔎", "scribe"],
  ] as const;
  expect(reactionTriggers(withTriggers({}, rows))).toEqual([
    ["🔎", "scribe"],
    ["📣", "dispatch"],
  ]);
});

it("shows the usual for what no field could have stored", () => {
  // `String` would throw on this object, as neither of its conversion methods can be called. The
  // type has to be checked before converting.
  const odd = { toString: 1, valueOf: 1 };
  const field = { kind: "number", key: "count", label: "", least: 1, most: 9, usual: 3 } as const;
  expect([{}, { count: odd }, { count: "5" }].map((settings) => shownNumber(settings, field))).toEqual(["3", "3", "5"]);
  expect(reactionTriggers({ reaction_triggers: { "🔎": odd } })).toEqual([["🔎", ""]]);
});

it("puts together what two people have set", () => {
  const base = { auto_orchestrate: false, idle_timeout_minutes: 30, reaction_triggers: { "🔎": "almanac" } };
  const mine = { auto_orchestrate: true, reaction_triggers: { "📣": "dispatch" } };
  const theirs = { ...base, task_auto_create: true, reaction_triggers: { "🔎": "almanac", "🤖": "solder" } };
  const [before, own, other] = [base, mine, theirs].map((settings) => JSON.stringify(settings));
  // The idle timeout and 🔎 go because they stand in the base and are absent from mine. 🤖 stays
  // because neither the base nor mine has it, and the triggers are merged key by key rather than
  // replaced whole.
  expect(JSON.parse(mergeSettings(before ?? "", own ?? "", other ?? ""))).toEqual({
    ...{ auto_orchestrate: true, task_auto_create: true },
    reaction_triggers: { "🤖": "solder", "📣": "dispatch" },
  });
});
