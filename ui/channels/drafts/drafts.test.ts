/*
 * Checks the drafts modules through their index: reading keys, saving and listing, labels, and the
 * queue that hands a text to a composer. The tests write to the real localStorage and
 * sessionStorage of the test page, so what a case expects depends on the keys that were there when
 * it began. Only the case of a full storage replaces a storage method.
 */
import { clearUserAuth } from "@core";
import { beforeEach, describe, expect, it, vi } from "vitest";
import {
  clearDraft,
  draftPreview,
  filterDraftsForChannels,
  formatDraftAge,
  listSavedDrafts,
  mentionDraft,
  mergeQueuedDraft,
  parseDraftKey,
  QUEUED_DRAFT_EVENT,
  queueChannelDraft,
  saveDraft,
  takeChannelDraft,
  threadDraftKey,
} from ".";

it.each([
  ["general", { kind: "channel", slug: "general" }],
  [threadDraftKey("general", "m1"), { kind: "thread", slug: "general", rootId: "m1" }],
  ["thread:a:b:c", { kind: "thread", slug: "a:b", rootId: "c" }],
  ["thread::m1", null],
  ["thread:general:", null],
  ["thread:general", null],
  ["", null],
])("reads the draft key %j", (key, target) => expect(parseDraftKey(key)).toEqual(target));

describe("saved drafts", () => {
  // Two of the six entries drop out: "blank" holds only white space, and "thread::m1" has no slug
  // and so no target. "classic" is written without a time key, which reads as undefined and sorts
  // as 0.
  it("are listed newest first, then by key, and without a time last", () => {
    localStorage.setItem("channel-draft:classic", "no time");
    saveDraft(localStorage, "b", "same moment", 2_000);
    saveDraft(localStorage, "a", "same moment", 2_000);
    saveDraft(localStorage, "thread:a:m1", "newest", 3_000);
    saveDraft(localStorage, "blank", "  \n", 9_000);
    saveDraft(localStorage, "thread::m1", "no thread", 9_000);
    const drafts = listSavedDrafts(localStorage);
    expect(drafts.map(({ key, at }) => [key, at])).toEqual([
      ["thread:a:m1", 3_000],
      ["a", 2_000],
      ["b", 2_000],
      ["classic", undefined],
    ]);
    // The filter looks at the slug of the target and not at the key, so a thread's draft stays
    // with its channel.
    expect(filterDraftsForChannels(drafts, new Set(["a"])).map(({ key }) => key)).toEqual(["thread:a:m1", "a"]);
  });

  it("leave nothing behind when they are cleared", () => {
    saveDraft(localStorage, "a", "text");
    saveDraft(localStorage, "b", "text");
    clearDraft(localStorage, "a");
    // Saving an empty text is the same as clearing. The length of 0 also proves that the time keys
    // went with the texts.
    saveDraft(localStorage, "b", "");
    expect(localStorage.length).toBe(0);
  });

  it("stay as they were when the storage is full", () => {
    saveDraft(localStorage, "a", "old");
    // Both storages inherit setItem from this prototype, so saving and queueing fail alike.
    const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
      throw new DOMException("full", "QuotaExceededError");
    });
    expect(saveDraft(localStorage, "a", "new")).toBe(false);
    expect(queueChannelDraft("a", "new")).toBe(false);
    full.mockRestore();
    expect(listSavedDrafts(localStorage).map(({ text }) => text)).toEqual(["old"]);
  });
});

const MINUTE = 60_000;

// Each unit is rounded from the one before: 90 s is 1.5 minutes and becomes 2m, and 36 hours are
// 1.5 days and become 2d. A time in the future counts as 0 seconds.
it.each([
  [-5_000, "just now"],
  [59_400, "just now"],
  [90_000, "2m ago"],
  [59.4 * MINUTE, "59m ago"],
  [23 * 60 * MINUTE, "23h ago"],
  [36 * 60 * MINUTE, "2d ago"],
])("a draft saved %j ms ago was %j", (elapsed, age) => {
  const now = Date.now();
  expect(formatDraftAge(now - elapsed, now)).toBe(age);
});

it("previews a draft on one line of at most 140 characters", () => {
  expect(draftPreview(" two\n\n lines ")).toBe("two lines");
  // The ellipsis counts towards the limit: 139 letters and one sign make 140.
  expect(draftPreview("x".repeat(200))).toBe(`${"x".repeat(139)}…`);
});

describe("a queued draft", () => {
  const heard = vi.fn();
  beforeEach(() => {
    heard.mockClear();
    // The listener goes after one event, so it hears "first" and not "second". Where a test sends
    // no event it stays, but adding the same function again does not double it.
    window.addEventListener(QUEUED_DRAFT_EVENT, heard, { once: true });
  });

  it("is announced, and given to the first who takes it", () => {
    expect(queueChannelDraft("general", "first")).toBe(true);
    expect(queueChannelDraft("general", "second")).toBe(true);
    expect(heard.mock.lastCall?.[0].detail).toEqual({ slug: "general" });
    // Asking for another key leaves the text alone. The later text has replaced the earlier one,
    // and taking it empties the place.
    expect([takeChannelDraft("other"), takeChannelDraft("general"), takeChannelDraft("general")]).toEqual([
      null,
      "second",
      null,
    ]);
  });

  it("does not wait for the next user", () => {
    queueChannelDraft("general", "private");
    clearUserAuth();
    expect(takeChannelDraft("general")).toBeNull();
  });

  it.each([
    ["", "@ann ", "@ann "],
    ["hello @ann there", "@ann ", "hello @ann there"],
    ["hello \n", "@ann ", "hello @ann "],
  ])("joins %j and %j", (current, queued, merged) => expect(mergeQueuedDraft(current, queued)).toBe(merged));

  it.each([
    ["ann-1", "@ann-1 "],
    ["ann.lee", "@annlee "],
    ["..", ""],
  ])("for %j begins with %j", (slug, text) => expect(mentionDraft(slug)).toBe(text));
});
