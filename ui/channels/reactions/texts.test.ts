/*
 * Pins down the exact wording of the reaction, thread author and preview texts, edge cases
 * included.
 */
import { expect, it } from "vitest";
import { sampleMessage } from "../record/testing/sample-message";
import { reactionSummaryText } from "./reaction-summary";
import { broadcastRootPreview, distinctReplyAuthors } from "./reply-texts";

/**
 * "x" and "y" are left out on purpose of the cases below: they have no name and must come out as
 * "Someone".
 */
const names: Record<string, string> = { ann: "Ann", bob: "Bob", cy: "Cy" };

it.each([
  ["👍", ["ann", "me", "bob", "cy", "x"], "You, Ann and 3 others reacted with :+1:"],
  ["👍", ["ann", "bob", "me"], "You, Ann and Bob reacted with :+1:"],
  ["👍", ["me", "me"], "You reacted with :+1:"],
  ["🦊", ["x", "y"], "Someone and Someone reacted with 🦊"],
  ["🦊", [], "Someone reacted with 🦊"],
])("says who reacted with %s: %j", (emoji, users, text) => {
  expect(reactionSummaryText(emoji, users, { currentUserId: "me", nameOf: (id) => names[id] })).toBe(text);
});

it("shows each author of a thread once", () => {
  expect(distinctReplyAuthors(["Ann", "Ann", "", "Bob", "Cy", "Di"])).toEqual({
    shown: ["Ann", "Bob", "Cy"],
    extra: 1,
  });
});

// The last two cases test the limit of 80: 79 letters and the ellipsis fill it exactly, and an
// emoji of two UTF-16 units that would straddle the cut is dropped whole, which leaves 78 letters.
it.each([
  ["[attachment:att_1]", "Attachment"],
  ["One\n\n  two [attachment:att_1]", "One two"],
  ["**Frost** at *four*, ~~maybe~~ `t < 0`: [map](https://a.example/b_c_d)", "Frost at four, maybe t < 0: map"],
  ["3 * 4 * 5 in snake_case_name and _soon_", "3 * 4 * 5 in snake_case_name and soon"],
  ["x".repeat(100), `${"x".repeat(79)}…`],
  [`${"x".repeat(78)}🍇🍇`, `${"x".repeat(78)}…`],
])("previews a root %j", (content, text) => {
  expect(broadcastRootPreview(sampleMessage("cmsg_1", { content }))).toBe(text);
});
