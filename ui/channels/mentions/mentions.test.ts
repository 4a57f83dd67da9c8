/*
 * Checks the helpers that turn typed text into mentions, typeahead rows and slash commands. Text
 * goes in as plain strings with a caret offset, and members come from one small factory, so
 * nothing is rendered. The candidate cases run in a chain: the merged list is built once, each
 * query filters it, and the filtered result then decides whether the task router is offered. Most
 * tables pair an input with its exact outcome, including inputs that must stay untouched.
 */
import { describe, expect, it } from "vitest";
import type { ChannelMember } from "../record";
import { canonicaliseMentions } from "./canonicalise-mentions";
import { findCodeRanges } from "./code-ranges";
import { matchingMentions, mentionCandidates, offersTaskRouter } from "./mention-list";
import {
  availableSlashCommands,
  filterSlashCommands,
  pickSlashCommandOnEnter,
  SLASH_COMMANDS,
  slashInsertText,
  slashQueryAt,
} from "./slash-commands";
import { typeaheadTokenAt } from "./typeahead-token";

/**
 * Uses the slug as the id too, so these cases cannot tell whether a lookup goes by id or by slug.
 */
const member = (name: string, slug: string, member_type: "user" | "agent" = "user"): ChannelMember => ({
  member_id: slug,
  member_type,
  role: "member",
  name,
  slug,
});

describe("names after an @ become slugs", () => {
  const people = [member("Ann", "ann-1"), member("Ann Lee", "ann-lee"), member("Max", "max-2"), member("bo", "bo")];
  const twoLees = [member("Ann", "ann-1"), ...["a", "b", "c"].map((end) => member("Ann Lee", `lee-${end}`))];

  it.each([
    ["@Ann Lee, hi", "@ann-lee, hi"],
    ["@ann hi (@ANN)", "@ann-1 hi (@ann-1)"],
    ["mail@ann and @@ann and @anna and @ann-1", "mail@ann and @@ann and @anna and @ann-1"],
    ["`@Ann` and ``a ` @Ann`` but @Ann", "`@Ann` and ``a ` @Ann`` but @ann-1"],
    ["@Ann\n~~~\n@Ann", "@ann-1\n~~~\n@Ann"],
    ["```\n@Ann\n```\n@Ann", "```\n@Ann\n```\n@ann-1"],
    ["https://example.com/@max/post by @max", "https://example.com/@max/post by @max-2"],
  ])("%j", (text, sent) => expect(canonicaliseMentions(text, people)).toBe(sent));

  it("but not a name that several have, nor the shorter one in it", () => {
    expect(canonicaliseMentions("@Ann Lee and @Ann", twoLees)).toBe("@Ann Lee and @ann-1");
  });

  // "max" is Max's name but Maximiliane's slug, and the slug wins, so the text already names her
  // and stays as it is.
  it("nor a name that is another one's slug", () => {
    expect(canonicaliseMentions("@max", [member("Max", "m"), member("Maximiliane", "max")])).toBe("@max");
  });
});

// The ranges are offsets with an exclusive end, as slice takes them. A fence of four tildes is
// closed neither by backticks nor by three tildes, and one that is never closed runs to the end of
// the text.
it.each([
  ["a `b` c ``d`e`` `f", ["`b`", "``d`e``"]],
  ["  ~~~~ts\n```\n~~~\n~~~~ \nx `y`", ["  ~~~~ts\n```\n~~~\n~~~~ ", "`y`"]],
  ["a\n```\nb `c`", ["```\nb `c`"]],
])("finds the code of %j", (text, code) =>
  expect(findCodeRanges(text).map(([start, end]) => text.slice(start, end))).toEqual(code),
);

describe("whom a query finds", () => {
  // Almanac comes in through all three lists but must be found once, as the empty query shows.
  const candidates = mentionCandidates({
    agentMembers: [member("Almanac", "almanac", "agent")],
    mentionableMembers: [member("Ines", "ines"), member("Almanac", "almanac", "agent")],
    reachableAgents: [member("Almanac", "almanac", "agent"), member("Crewline", "crewline", "agent")],
    agentDescriptions: new Map([["almanac", "Keeps station readings"]]),
  });
  it.each([
    ["", ["ines", "almanac", "crewline"], false],
    ["LM", ["almanac"], false],
    // Only a longer query looks into descriptions.
    ["st", [], true],
    ["stat", ["almanac"], false],
    ["x", [], false],
    ["xy", [], true],
  ])("%j", (query, slugs, router) => {
    // The router depends on what was found and on the query's length: "x" and "xy" both find
    // nobody, yet only "xy" offers it.
    const found = matchingMentions(candidates, query);
    expect(found.map(({ member: { slug } }) => slug)).toEqual(slugs);
    expect(offersTaskRouter(candidates, found, query)).toBe(router);
  });
});

// The sign may follow a letter directly, as in "hi@an", while a space before the caret ends the
// token.
it.each([
  ["hi@an", { sign: "@", start: 2, query: "an" }],
  ["#", { sign: "#", start: 0, query: "" }],
  ["@an ", null],
  ["an", null],
])("sees in %j the beginning of %j", (text, token) => expect(typeaheadTokenAt(text, text.length)).toEqual(token));

describe("slash commands", () => {
  it.each([
    ["a\n/co", "co"],
    ["/", ""],
    ["a /co", undefined],
    ["/co1", undefined],
  ])("%j asks for %j", (text, query) => expect(slashQueryAt(`${text} more`, text.length)?.query).toBe(query));

  it.each([
    ["sch", ["schedule"]],
    ["ink", ["channel", "link"]],
    ["nk", []],
    ["C", ["channel", "crewline", "code"]],
  ])("%j lists %j", (query, ids) =>
    expect(filterSlashCommands(query, SLASH_COMMANDS).map(({ id }) => id)).toEqual(ids),
  );

  it("are offered where they can do something", () => {
    const offered = (connected: boolean) =>
      availableSlashCommands({ connected, hasChannels: false, hasCrewline: false }).map(({ id }) => id);
    expect(offered(false)).toEqual([]);
    expect(offered(true)).toEqual(["mention", "schedule", "attach", "emoji", "link", "code", "quote"]);
  });

  it.each([
    ["co", false, undefined],
    ["co", true, "code"],
    ["Code", false, "code"],
    ["", false, undefined],
  ])("Enter after %j, arrows used: %j, runs %j", (query, moved, id) => {
    // With a single row, the highlight of 5 lies past the end and is cut to index 0, so Enter
    // after an arrow key still runs "code".
    const rows = SLASH_COMMANDS.filter(({ name }) => name === "code");
    expect(pickSlashCommandOnEnter(query, rows, 5, moved)?.id).toBe(id);
  });

  it("begin a line of their own", () => {
    // Offset 2 is where the second line starts, so no break is needed; offset 3 is behind the "b"
    // and needs one.
    expect(slashInsertText({ value: "a\nb", start: 2, end: 3 })).toBe("/");
    expect(slashInsertText({ value: "a\nb", start: 3, end: 3 })).toBe("\n/");
  });
});
