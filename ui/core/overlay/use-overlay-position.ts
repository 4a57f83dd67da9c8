import { type CSSProperties, type RefObject, useLayoutEffect, useState } from "react";
import { computeOverlayPlacement, type OverlayPlacement } from "./overlay-placement";

/** An element, or a point in the window such as that of a right click. */
export type OverlayAnchor = Element | { x: number; y: number };

export interface OverlayPositionOptions {
  placement: OverlayPlacement;
  gap: number;
  /** Taken for a box that has no size yet. */
  fallback?: { w: number; h: number };
  /** A change of this may have changed the box's size. */
  content?: unknown;
}

function rectOf(anchor: OverlayAnchor) {
  if (anchor instanceof Element) return anchor.getBoundingClientRect();
  return { left: anchor.x, right: anchor.x, top: anchor.y, bottom: anchor.y };
}

/** Places a fixed box beside its anchor before it is painted. Until `placed` it is invisible and takes no focus. */
export function useOverlayPosition(
  box: RefObject<HTMLElement | null>,
  anchor: OverlayAnchor,
  { placement, gap, fallback = { w: 0, h: 0 }, content }: OverlayPositionOptions,
): { placed: boolean; style: CSSProperties } {
  const [position, setPosition] = useState<{ left: number; top: number } | null>(null);
  const { w, h } = fallback;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the content decides on the size that is measured
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    setPosition(
      computeOverlayPlacement({
        anchor: rectOf(anchor),
        size: { w: element.offsetWidth || w, h: element.offsetHeight || h },
        viewport: { w: window.innerWidth, h: window.innerHeight },
        placement,
        gap: anchor instanceof Element ? gap : 0,
      }),
    );
  }, [box, anchor, placement, gap, w, h, content]);

  return position
    ? { placed: true, style: position }
    : { placed: false, style: { left: 0, top: 0, visibility: "hidden" } };
}
