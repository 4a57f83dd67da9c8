/*
 * Checks the order and filters of the conversation list, the short date of a row and its element
 * id. The current time is passed in, so no clock has to be faked.
 */
import { expect, it } from "vitest";
import { dmRowDateText, dmRowId, visibleDms } from "./dm-rows";

const dm = (id: string, times: { last_message_at?: string; created_at?: string } = {}) => ({
  id,
  slug: id,
  name: "",
  peer_name: `Name of ${id}`,
  ...times,
});

it("lists the latest first, and those without a time last in the order they came", () => {
  const dms = [
    dm("x"),
    dm("old", { created_at: "2026-01-01" }),
    dm("y"),
    dm("new", { last_message_at: "2026-03-01", created_at: "2025-01-01" }),
    dm("twin", { created_at: "2026-01-01" }),
  ];
  const ids = (search: string, unreadOnly: boolean) =>
    visibleDms(dms, { old: 1, x: 0 }, { search, unreadOnly }).map(({ id }) => id);
  // The blank search is trimmed to nothing and matches every name. "old" and "twin" share a time,
  // so they keep the order they came in.
  expect(ids(" ", false)).toEqual(["new", "old", "twin", "x", "y"]);
  expect(ids("OF X", false)).toEqual(["x"]);
  expect(ids("", true)).toEqual(["old"]);
});

// Days are counted between midnights: two minutes can make "Yesterday", and a time still ahead
// counts as today.
it.each([
  ["2026-03-10T00:01:00", "2026-03-09T23:59:00", "Yesterday"],
  ["2026-03-10T23:59:00", "2026-03-10T00:00:00", "at the time"],
  ["2026-03-10T12:00:00", "2026-03-11T09:00:00", "at the time"],
  ["2026-03-10T12:00:00", "2026-03-04T23:00:00", "Wed"],
  ["2026-03-10T12:00:00", "2026-03-03T23:00:00", "Mar 3"],
  ["2026-03-10T12:00:00", "soon", ""],
  ["2026-03-10T12:00:00", undefined, ""],
])("on %s a message of %s has the date %j", (now, time, text) => {
  expect(dmRowDateText(time, () => "at the time", new Date(now))).toBe(text);
});

it("makes an element's id of any conversation's", () => expect(dmRowId("a b/c-1")).toBe("dms-opt-a_b_c-1"));
