/*
 * Wraps cards and places in one drag context that works with mouse, touch and keyboard. It keeps
 * only which card is being carried, and draws that card in an overlay. Where cards lie is the
 * caller's knowledge: it is asked through placeOf and placeName, and told of a drop through
 * onDrop. The same lookups supply the sentences that screen readers hear.
 */
import { DndContext, type DragEndEvent, DragOverlay, KeyboardSensor, useSensor, useSensors } from "@dnd-kit/core";
import { type ReactNode, useState } from "react";
import { DRAG_KEYS, LIFT_KEY, placeUnder, toNextPlace } from "./drag-by-key";
import { MouseDrag, TouchDrag } from "./pointer-sensors";

export interface CardDragProps {
  /** What is dragged and where to, in a word each, such as "task" and "column". */
  card: string;
  place: string;
  nameOf: (cardId: string) => string;
  /** Where a card lies; undefined for none of the places. */
  placeOf: (cardId: string) => string | undefined;
  placeName: (placeId: string) => string | undefined;
  /**
   * Also called when a card is dropped on the place it came from, so the caller has to cope with
   * an unchanged place.
   */
  onDrop: (cardId: string, placeId: string) => void;
  /** How a card looks while it is carried. */
  carried: (cardId: string) => ReactNode;
  children: ReactNode;
}

/** Around cards that are dragged from place to place: with the mouse, a long touch, or the keyboard. */
export function CardDrag(props: CardDragProps) {
  const { card, place, nameOf, placeOf, placeName, onDrop, carried, children } = props;
  const [carriedId, setCarried] = useState<string | null>(null);
  // The mouse must move 5 pixels first, so that a plain click still reaches the card. A finger
  // must rest for 250 ms and stray no more than 8 pixels, so that a swipe can scroll.
  const sensors = useSensors(
    useSensor(MouseDrag, { activationConstraint: { distance: 5 } }),
    useSensor(TouchDrag, { activationConstraint: { delay: 250, tolerance: 8 } }),
    useSensor(KeyboardSensor, { keyboardCodes: DRAG_KEYS, coordinateGetter: toNextPlace }),
  );
  // The overlay is cleared first in either case. Without a place under the card, nothing is
  // reported and the card stays.
  const drop = ({ active, over }: DragEndEvent) => {
    setCarried(null);
    if (over) onDrop(String(active.id), String(over.id));
  };

  type Moved = Pick<DragEndEvent, "active" | "over">;
  const name = (id: unknown) => nameOf(String(id));
  // A card in no place, or in one without a name, reads as "no column" when the place word is
  // "column".
  const from = (id: unknown) => {
    const held = placeOf(String(id));
    return (held !== undefined && placeName(held)) || `no ${place}`;
  };
  // Serves both a cancelled drag and a drop that changes nothing, for example "Invoice stays in
  // Done."
  const stays = ({ active }: Pick<Moved, "active">) => `${name(active.id)} stays in ${from(active.id)}.`;
  const announcements = {
    onDragStart: ({ active }: Pick<Moved, "active">) => `${name(active.id)} is lifted from ${from(active.id)}.`,
    onDragOver: ({ over }: Moved) => (over ? `Over ${placeName(String(over.id))}.` : `Over no ${place}.`),
    onDragEnd: ({ active, over }: Moved) =>
      over && over.id !== placeOf(String(active.id))
        ? `${name(active.id)} is now in ${placeName(String(over.id))}.`
        : stays({ active }),
    onDragCancel: stays,
  };
  // Replaces the library's own instructions, and must match the keys given to the keyboard sensor.
  const draggable = `To move the ${card}, press ${LIFT_KEY}, choose a ${place} with the arrows, and press Enter. Escape leaves it where it is.`;

  return (
    <DndContext
      sensors={sensors}
      collisionDetection={placeUnder}
      accessibility={{ announcements, screenReaderInstructions: { draggable } }}
      onDragStart={({ active }) => setCarried(String(active.id))}
      onDragCancel={() => setCarried(null)}
      onDragEnd={drop}
    >
      {children}
      <DragOverlay dropAnimation={null}>{carriedId !== null && carried(carriedId)}</DragOverlay>
    </DndContext>
  );
}
