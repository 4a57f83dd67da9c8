/*
 * Checks the pure functions that decide how messages are laid out: grouping under one head, day
 * names, the start of the new messages and the read receipt. The cases sit on the edges of each
 * rule, such as a second before or after a limit. Times are built from local parts, so that the
 * results do not depend on the time zone of the machine.
 */
import { describe, expect, it } from "vitest";
import type { ChannelMessage, ReadMarker, Skin } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import { dayLabel, isGrouped, readReceipt, unreadBoundaryIndex } from "./message-layout";

/** Local times, since days are the user's own. */
const at = (time: string) => new Date(`2026-03-02T${time}`).toISOString();

/**
 * The author's id serves as the name too, and later fields override the rest.
 */
const message = (id: string, authorId: string, time: string, fields: Partial<ChannelMessage> = {}) =>
  sampleMessage(id, { authorId, authorName: authorId, createdAt: at(time), ...fields });

describe("a message goes on from the one before", () => {
  const before = message("a", "ines", "10:00:00");
  const broadcast = { parentId: "root", broadcast: true };
  // Each row holds the test's name, the later message, the skin and whether it is grouped with the
  // one from 10:00:00. The window is 60 seconds, so 59 still fit and 61 do not.
  it.each<[string, ChannelMessage, Skin, boolean]>([
    ["within a minute", message("b", "ines", "10:00:59"), "new", true],
    ["not after it", message("b", "ines", "10:01:01"), "new", false],
    ["not by another author", message("b", "tomasz", "10:00:01"), "new", false],
    ["not with blocks", message("b", "ines", "10:00:01", { metadata: { blocks: [] } }), "new", false],
    ["not as a reply from a thread", message("b", "ines", "10:00:01", broadcast), "new", false],
    ["which the classic look does not tell apart", message("b", "ines", "10:00:01", broadcast), "classic", true],
  ])("%s", (_, next, skin, grouped) => {
    expect(isGrouped(next, before, skin)).toBe(grouped);
  });

  // Only 15 seconds lie between the two, so it is the change of day alone that parts them.
  it("but not across midnight", () => {
    const late = { ...before, createdAt: new Date(2026, 2, 1, 23, 59, 50).toISOString() };
    const early = { ...before, createdAt: new Date(2026, 2, 2, 0, 0, 5).toISOString() };
    expect(isGrouped(early, late, "new")).toBe(false);
  });
});

it("names the days", () => {
  const now = new Date(2026, 2, 2, 9).getTime();
  // Day 0 of March rolls back to February 28, which also takes the label across the end of a
  // month.
  const days = [2, 1, 0].map((day) => dayLabel(new Date(2026, 2, day, 12).toISOString(), now));
  expect(days).toEqual(["Today", "Yesterday", "Sat, Feb 28"]);
  expect(dayLabel("soon", now)).toBe("");
});

describe("new messages begin", () => {
  const messages = [
    message("old", "ines", "08:00:00"),
    message("own", "me", "10:00:00"),
    message("new", "ines", "11:00:00"),
  ];
  // The user's own message at 10:00 is later than the visit at 09:00 but is passed over, hence
  // index 2. A mark that is found wins even over dismissed.
  it.each([
    ["at the first of another after the last visit", { unreadSince: at("09:00:00") }, 2],
    ["nowhere when all is older", { unreadSince: at("12:00:00") }, -1],
    ["nowhere once dismissed", { unreadSince: at("09:00:00"), dismissed: true }, -1],
    ["where the user has marked it", { unreadSince: at("09:00:00"), unreadFromId: "own", dismissed: true }, 1],
    ["as before when that message is not loaded", { unreadSince: at("09:00:00"), unreadFromId: "gone" }, 2],
    ["nowhere on the first visit", {}, -1],
  ])("%s", (_, unread, index) => {
    expect(unreadBoundaryIndex(messages, "me", { dismissed: false, ...unread })).toBe(index);
  });
});

it("names who has read the user's latest stored message", () => {
  // An empty string is not replaced by the default, so the last marker really has no name.
  const marker = (userId: string, time: string, userName = userId): ReadMarker => ({
    userId,
    userName,
    lastReadAt: at(time),
  });
  // The later message is only optimistic, so the receipt belongs to the one from 10:00.
  const messages = [message("a", "me", "10:00:00"), message("_opt_1", "me", "11:00:00")];
  const markers = [
    marker("ines", "10:00:00"),
    marker("tomasz", "09:59:59"),
    marker("me", "12:00:00"),
    marker("x", "12:00:00", ""),
  ];
  // Reading at the very time of the message counts, a second earlier does not. The user and the
  // nameless marker are left out.
  expect(readReceipt(messages, "me", markers)).toEqual({ messageId: "a", readers: ["ines"] });
  // Without the first marker nobody is left, which gives null and not an empty list of readers.
  expect(readReceipt(messages, "me", markers.slice(1))).toBeNull();
});
