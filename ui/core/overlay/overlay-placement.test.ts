/*
 * Checks the top left corner that computeOverlayPlacement gives an overlay in a window of 800 by
 * 600, with a gap of 4 to its anchor.
 */
import { expect, it } from "vitest";
import { computeOverlayPlacement, type OverlayPlacement } from "./overlay-placement";

const viewport = { w: 800, h: 600 };
const box = (left: number, top: number, w = 40, h = 20) => ({ left, top, right: left + w, bottom: top + h });

// Without room below, 580 + 4 + 100 = 684 passes 600, so the top becomes 560 - 4 - 100 = 456. At
// the right edge 760 + 200 passes 800, so the left becomes 592, which keeps 8 free.
it.each<[string, OverlayPlacement, ReturnType<typeof box>, { w: number; h: number }, { left: number; top: number }]>([
  ["stands below, on the anchor's edge", "bottom-start", box(100, 100), { w: 200, h: 100 }, { left: 100, top: 124 }],
  ["stands centred above", "top-center", box(100, 100), { w: 60, h: 20 }, { left: 90, top: 76 }],
  ["ends with the anchor", "bottom-end", box(300, 100), { w: 200, h: 100 }, { left: 140, top: 124 }],
  [
    "moves above where there is no room below",
    "bottom-start",
    box(100, 560),
    { w: 200, h: 100 },
    { left: 100, top: 456 },
  ],
  ["moves to the left at the right side", "right-start", box(700, 100), { w: 200, h: 100 }, { left: 496, top: 100 }],
  ["is pushed back into the window", "bottom-start", box(760, 100), { w: 200, h: 100 }, { left: 592, top: 124 }],
  ["keeps the beginning of what is too large", "bottom-start", box(10, 300), { w: 900, h: 700 }, { left: 8, top: 8 }],
])("%s", (_, placement, anchor, size, position) => {
  expect(computeOverlayPlacement({ anchor, size, viewport, placement, gap: 4 })).toEqual(position);
});
