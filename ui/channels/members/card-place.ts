export const PROFILE_CARD_WIDTH = 300;

const MARGIN = 12;
const GAP = 10;
const RISE = 4;

type Anchor = Pick<DOMRect, "left" | "right" | "top">;

interface Extent {
  width: number;
  height: number;
}

/** Where a profile card stands: at the right of the name, at its left where there is no room, and inside the window. */
export function profileCardPlace(anchor: Anchor, card: Extent, view: Extent): { left: number; top: number } {
  const width = card.width || PROFILE_CARD_WIDTH;
  let left = anchor.right + GAP;
  if (left + width > view.width - MARGIN) left = anchor.left - width - GAP;
  if (left < MARGIN) left = Math.min(anchor.left, view.width - width - MARGIN);
  const top = Math.min(anchor.top - RISE, view.height - card.height - MARGIN);
  return { left: Math.max(left, MARGIN), top: Math.max(top, MARGIN) };
}
