/*
 * Checks the rules of the activity without drawing anything: how rows are parsed, under which tabs
 * an entry stands, where it leads, how its age reads, how pages are joined and what goes on top of
 * the inbox. Most cases are tables of input and expected result. The records are made by the real
 * parser from rows as the engine sends them, so a change in the parsing shows up here as well.
 */
import { describe, expect, it } from "vitest";
import { appendPage, EMPTY_LIST, renewFirstPage } from "./activity-list";
import { type ActivityRecord, parseActivity, parseActivityPage, parseUserIds } from "./activity-record";
import { describeActivity, handleOf, isInTab, relativeActivityTime, sourceOf } from "./activity-rules";
import type { ActivityTab } from "./activity-types";
import { inboxGroups } from "./inbox-entries";

/**
 * Has both an id and a handle, because a mention may name the user by either.
 */
const ME = { id: "u1", handle: "jonas-ekdahl" };
const record = (row: Record<string, unknown> = {}): ActivityRecord =>
  parseActivity({ id: "a1", activity_type: "message_sent", created_at: "2026-01-05T10:00:00Z", ...row });

describe("an entry from the engine", () => {
  // The values are, in turn, a list as JSON, a real list with foreign items, text that is no JSON,
  // JSON that is no list, and nothing.
  it.each([
    ['["u1","u2"]', ["u1", "u2"]],
    [["u1", 7, null], ["u1"]],
    ["no list", []],
    ['{"u1":1}', []],
    [null, []],
  ])("mentions %j as %j", (value, ids) => expect(parseUserIds(value)).toEqual(ids));

  it("is refused whole with a page whose metadata cannot be read, so that nothing is missing unseen", () => {
    // The metadata is an object that breaks off after its first brace. The whole page throws,
    // where skipping the row would hide it from the reader.
    expect(() => parseActivityPage({ activities: [{ id: "a", metadata: "{" }] })).toThrow();
    expect(parseActivityPage({ error: "no" })).toEqual({ activities: [], total: 0, hasMore: false });
  });
});

// The first entry is a reply as well as a mention, and the mention decides its verb. It is not
// under "threads", since the user is not among the participants. "toString" is a name that every
// plain object inherits, so looking up an unknown type must not find that function and has to fall
// back to the type itself.
it.each<[string, Record<string, unknown>, ActivityTab[], string]>([
  ["an id", { mentioned_user_ids: ["u1"], parent_id: "m0", subject_type: "message" }, ["mentions"], "mentioned you"],
  ["a handle", { metadata: '{"mentions":["jonas-ekdahl"]}' }, ["mentions"], "mentioned you"],
  [
    "a reply in the user's thread",
    { parent_id: "m0", subject_type: "message", thread_participant_ids: ["u1"] },
    ["threads"],
    "replied in a thread",
  ],
  ["a direct message", { channel_type: "dm" }, ["dms"], "sent a message"],
  ["a reaction", { activity_type: "reaction_added" }, ["reactions"], "added a reaction"],
  ["a type from the future", { activity_type: "toString" }, [], "toString"],
])("%s stands where the reader looks for it", (_, row, tabs, verb) => {
  const entry = record(row);
  const all: ActivityTab[] = ["all", "mentions", "threads", "dms", "reactions"];
  // Filtering keeps the order of `all`, so the tabs in the table have to follow that order too.
  expect(all.filter((tab) => isInTab(entry, tab, ME))).toEqual(["all", ...tabs]);
  expect(describeActivity(entry, ME).verb).toBe(verb);
});

it("nobody without a name is mentioned by a mention without one", () => {
  expect(handleOf(" Dr. Jonas Ekdahl ")).toBe("dr-jonas-ekdahl");
  // A blank name and a blank mention must not be taken for the same person.
  expect(isInTab(record({ metadata: { mentions: [null, ""] } }), "mentions", { handle: handleOf(" ") })).toBe(false);
});

// The expected values are slug, message and thread root. A task keeps its channel but has neither
// message nor thread, even with a `parent_id`. Without a channel there is no source, so all three
// are undefined.
it.each([
  [{ channel_slug: "lab", subject_type: "message", subject_id: "m1", parent_id: "m0" }, ["lab", "m1", "m0"]],
  [{ channel_slug: "lab", subject_type: "task", subject_id: "t1", parent_id: "m0" }, ["lab", null, undefined]],
  [{ subject_type: "message", subject_id: "m1" }, [undefined, undefined, undefined]],
])("%j leads to %j", (row, [slug, messageId, threadRootId]) => {
  const source = sourceOf(record(row));
  expect([source?.slug, source?.messageId, source?.threadRootId]).toEqual([slug, messageId, threadRootId]);
});

// Measured from midnight on January 12. A time 30 seconds ahead and one 29 seconds past are both
// "just now", and 60 seconds make the first minute. Six and a half days are rounded down to "6d
// ago", while seven and a half already give the date.
it.each([
  ["2026-01-12T00:00:30Z", "just now"],
  ["2026-01-11T23:59:31Z", "just now"],
  ["2026-01-11T23:59:00Z", "1m ago"],
  ["2026-01-11T01:00:00Z", "23h ago"],
  ["2026-01-05T12:00:00Z", "6d ago"],
  ["2026-01-04T12:00:00Z", "Jan 4"],
])("%s was %s", (time, text) => expect(relativeActivityTime(time, Date.parse("2026-01-12T00:00:00Z"))).toBe(text));

const page = (...ids: string[]) => ({ activities: ids.map((id) => record({ id })), total: 9, hasMore: true });
const idsOf = ({ records }: { records: readonly ActivityRecord[] }) => records.map(({ id }) => id).join("");

it("lists an entry once that the next page repeats, and goes on behind all that was delivered", () => {
  // Two pages of two were delivered, hence 4, though "b" is listed only once. Counting the three
  // listed entries instead would make the next page begin too early.
  const list = appendPage(appendPage(EMPTY_LIST, page("a", "b")), page("b", "c"));
  expect([idsOf(list), list.delivered]).toEqual(["abc", 4]);
});

// The list before the reload is "abcd" with 4 delivered. A fresh "n", "a" meets it at "a", so
// "bcd" stays and 4 + 2 - 1 gives 5. A fresh "a", "c" meets it last at "c", so "b" is dropped, "d"
// stays and 4 + 2 - 3 gives 3. In the last case the fresh page has nothing after it and is taken
// as the whole list.
it.each([
  ["keeps what was read beyond the first page", ["n", "a"], "nabcd", 5],
  ["begins anew where the two no longer meet", ["x", "y"], "xy", 2],
  ["forgets what was deleted", ["a", "c"], "acd", 3],
  ["forgets what was deleted of a short list", ["a", "c", "d"], "acd", 3, false],
])("a reload %s", (_, fresh, ids, delivered, hasMore = true) => {
  const list = appendPage(appendPage(EMPTY_LIST, page("a", "b")), page("c", "d"));
  const renewed = renewFirstPage(list, { ...page(...fresh), hasMore });
  expect([idsOf(renewed), renewed.delivered]).toEqual([ids, delivered]);
});

it("puts first what waits for the user: open approvals, and mentions since the last visit", () => {
  const at = "2026-01-05T10:00:00Z";
  // The number 7 becomes part of the text "approval:7". The third approval has no id and appears
  // in neither group.
  const approvals = [
    { id: 7, status: "pending", created_at: at },
    { id: "done", status: "pending", created_at: at },
    { status: "pending" },
  ];
  const activities = [record({ id: "new" }), record({ id: "old", created_at: "2026-01-01T00:00:00Z" })];
  // Every activity counts as a mention here, so the watermark alone decides which one is new.
  const contents = { approvals, activities, decided: new Set(["done"]), isMention: () => true };
  const idsIn = (watermark: string | null) => {
    const { needsYou, rest } = inboxGroups({ ...contents, watermark });
    return [needsYou.map(({ id }) => id), rest.map(({ id }) => id)];
  };
  expect(idsIn("2026-01-03T00:00:00Z")).toEqual([
    ["approval:7", "activity:new"],
    ["approval:done", "activity:old"],
  ]);
  // While the last visit is unknown no mention is treated as new, but an open approval still waits
  // for the user.
  expect(idsIn(null)[0]).toEqual(["approval:7"]);
});
