/*
 * Pins visibleRailItems at its edges: 484 px hold all eleven rows, 483 px only nine beside "More".
 */
import { expect, it } from "vitest";
import { visibleRailItems } from "./rail-overflow";

it.each([
  [11, 3.5 * 44, 44, 2],
  [11, 11 * 44, 44, 11],
  [11, 11 * 44 - 1, 44, 9],
  [11, 30, 44, 0],
  [11, 0, 44, 11],
  [0, 500, 44, 0],
])("of %i items in %i px, rows of %i px, shows %i", (count, height, row, visible) =>
  expect(visibleRailItems(count, height, row)).toBe(visible),
);
