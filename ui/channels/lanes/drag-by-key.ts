import { type CollisionDetection, closestCenter, type KeyboardCoordinateGetter, pointerWithin } from "@dnd-kit/core";

/** Enter and Space open a card, so another key lifts it. */
export const LIFT_KEY = "M";

export const DRAG_KEYS = { start: ["KeyM"], cancel: ["Escape"], end: ["Enter", "Space", "KeyM"] };

/** The place under the pointer; with the keyboard, the one that the card stands over. */
export const placeUnder: CollisionDetection = (drag) =>
  drag.pointerCoordinates ? pointerWithin(drag) : closestCenter(drag);

const STEPS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
  ArrowDown: [0, 1],
  ArrowUp: [0, -1],
};

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const middleOf = ({ left, top, width, height }: Box) => ({ x: left + width / 2, y: top + height / 2 });

/** The arrows carry a card to the nearest place on their side: a lane, or a day of a month. */
export const toNextPlace: KeyboardCoordinateGetter = (event, { currentCoordinates, context }) => {
  const step = STEPS[event.code];
  const card = context.collisionRect;
  if (!step || !card) return undefined;
  event.preventDefault();
  const [x, y] = step;
  const here = middleOf(context.over?.rect ?? card);
  const places = [...context.droppableRects.values()]
    .map(middleOf)
    .map((there) => ({
      ...there,
      ahead: (there.x - here.x) * x + (there.y - here.y) * y,
      aside: Math.abs((there.x - here.x) * y) + Math.abs((there.y - here.y) * x),
    }))
    .filter(({ ahead, aside }) => ahead > 1 && ahead > aside)
    .sort((one, other) => one.ahead + one.aside - other.ahead - other.aside);
  const next = places[0];
  if (!next) return undefined;
  return x
    ? { ...currentCoordinates, x: next.x - card.width / 2 }
    : { ...currentCoordinates, y: next.y - card.height / 2 };
};
