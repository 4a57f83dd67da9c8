import { MouseSensor, TouchSensor } from "@dnd-kit/core";

interface Drag {
  onMove(coordinates: { x: number; y: number }): void;
  onEnd(): void;
}

/**
 * A busy page hears of a card's first move and of its release at once. The place under the card is known only when that
 * move has been drawn, and without it the card would fall back to where it was.
 */
function untilDrawn<Props extends Drag>(drag: Props): Props {
  let released = { x: 0, y: 0 };
  const release = ({ clientX: x, clientY: y }: PointerEvent) => {
    released = { x, y };
  };
  window.addEventListener("pointerup", release, { capture: true, once: true });
  const onEnd = () => {
    drag.onMove(released);
    requestAnimationFrame(() => requestAnimationFrame(() => drag.onEnd()));
  };
  return { ...drag, onEnd };
}

export class MouseDrag extends MouseSensor {
  constructor(drag: ConstructorParameters<typeof MouseSensor>[0]) {
    super(untilDrawn(drag));
  }
}

export class TouchDrag extends TouchSensor {
  constructor(drag: ConstructorParameters<typeof TouchSensor>[0]) {
    super(untilDrawn(drag));
  }
}
