/*
 * Checks which action menuKeyAction gives for a key, the current index and the list of disabled
 * items.
 */
import { expect, it } from "vitest";
import { menuKeyAction } from "./menu-keys";

/**
 * Only items 1, 3 and 4 are enabled, so ArrowDown skips from 1 to 3 and wraps from 4 to 1, and a
 * space on 2 does nothing.
 */
const DISABLED = [true, false, true, false, false, true];

it.each([
  ["Escape", 1, { type: "close" }],
  ["Tab", 1, { type: "close" }],
  ["Enter", 1, { type: "activate", index: 1 }],
  [" ", 2, { type: "none" }],
  ["Enter", -1, { type: "none" }],
  ["Home", 4, { type: "move", index: 1 }],
  ["End", 1, { type: "move", index: 4 }],
  ["ArrowDown", 1, { type: "move", index: 3 }],
  ["ArrowDown", 4, { type: "move", index: 1 }],
  ["ArrowUp", 1, { type: "move", index: 4 }],
  ["ArrowRight", 1, { type: "none" }],
  ["x", 1, { type: "none" }],
] as const)("%s at item %i", (key, index, action) => {
  expect(menuKeyAction(key, index, DISABLED)).toEqual(action);
});

it("moves nowhere where nothing is enabled", () => {
  expect(menuKeyAction("ArrowDown", -1, [true, true])).toEqual({ type: "none" });
});
