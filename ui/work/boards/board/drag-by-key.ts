import { type CollisionDetection, closestCenter, type KeyboardCoordinateGetter, pointerWithin } from "@dnd-kit/core";

/** Enter and Space open a card, so another key lifts it. */
export const LIFT_KEY = "M";

export const DRAG_KEYS = { start: ["KeyM"], cancel: ["Escape"], end: ["Enter", "Space", "KeyM"] };

const STEPS: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 };

/** The lane under the pointer; with the keyboard, the one that the card stands over. */
export const laneUnder: CollisionDetection = (drag) =>
  drag.pointerCoordinates ? pointerWithin(drag) : closestCenter(drag);

/** Left and Right carry a card from lane to lane. */
export const toNextLane: KeyboardCoordinateGetter = (event, { currentCoordinates, context }) => {
  const step = STEPS[event.code];
  if (!step) return undefined;
  event.preventDefault();
  const lanes = [...context.droppableRects].sort(([, one], [, other]) => one.left - other.left);
  const at = lanes.findIndex(([key]) => key === context.over?.id);
  const next = lanes[at + step]?.[1];
  const width = context.collisionRect?.width ?? 0;
  return next && { x: next.left + (next.width - width) / 2, y: currentCoordinates.y };
};
