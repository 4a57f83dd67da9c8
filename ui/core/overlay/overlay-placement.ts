/**
 * Works out where a floating box goes beside an anchor rectangle, in pixels from the viewport's
 * top left corner. The side fixes the coordinate on one axis and the alignment that on the other;
 * both are then clamped to the viewport margin. It is plain arithmetic on the request and touches
 * no DOM, so callers measure first.
 */
type Side = "top" | "bottom" | "left" | "right";
type Alignment = "start" | "center" | "end";
export type OverlayPlacement = `${Side}-${Alignment}`;

export interface AnchorRect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface Extent {
  w: number;
  h: number;
}

export interface PlacementRequest {
  anchor: AnchorRect;
  size: Extent;
  viewport: Extent;
  placement: OverlayPlacement;
  gap: number;
}

const VIEWPORT_MARGIN = 8;
const OPPOSITE: Record<Side, Side> = { top: "bottom", bottom: "top", left: "right", right: "left" };

function roomAt(side: Side, { anchor, viewport, gap }: PlacementRequest): number {
  const space = {
    top: anchor.top,
    left: anchor.left,
    bottom: viewport.h - anchor.bottom,
    right: viewport.w - anchor.right,
  };
  return space[side] - gap - VIEWPORT_MARGIN;
}

/** Before, within or after the anchor along one axis. */
function align(alignment: Alignment, from: number, to: number, length: number): number {
  if (alignment === "start") return from;
  // Centring an 80 wide box on an anchor from 100 to 200 gives (100 + 200 - 80) / 2 = 110.
  return alignment === "end" ? to - length : (from + to - length) / 2;
}

/** A box that is larger than the viewport keeps its beginning in sight. */
const clamp = (at: number, length: number, available: number) =>
  Math.max(VIEWPORT_MARGIN, Math.min(at, available - length - VIEWPORT_MARGIN));

/** Where a floating box stands beside its anchor: on the other side where its own lacks room, and inside the window. */
export function computeOverlayPlacement(request: PlacementRequest): { left: number; top: number } {
  const { anchor, size, viewport, placement, gap } = request;
  const [wanted, alignment] = placement.split("-") as [Side, Alignment];
  const upright = wanted === "top" || wanted === "bottom";
  const needed = upright ? size.h : size.w;
  const opposite = OPPOSITE[wanted];
  // Flips only if the other side has more room, so a box that fits nowhere stays where it was
  // wanted unless the other side is roomier. With a viewport 600 high, an anchor from 500 to 540,
  // a gap of 4 and a box 200 high, "bottom" has 48 and "top" 488: the box goes to top 296.
  const moves = roomAt(wanted, request) < needed && roomAt(opposite, request) > roomAt(wanted, request);
  const side = moves ? opposite : wanted;

  const beside = {
    top: anchor.top - gap - size.h,
    bottom: anchor.bottom + gap,
    left: anchor.left - gap - size.w,
    right: anchor.right + gap,
  }[side];
  const left = upright ? align(alignment, anchor.left, anchor.right, size.w) : beside;
  const top = upright ? beside : align(alignment, anchor.top, anchor.bottom, size.h);
  return { left: clamp(left, size.w, viewport.w), top: clamp(top, size.h, viewport.h) };
}
