import { firstFocusableIn, mergeClassNames } from "@core";
import { useDroppable } from "@dnd-kit/core";
import { type KeyboardEvent, memo, type ReactNode, useEffect, useMemo, useRef } from "react";
import { useShownCards } from "./use-shown-cards";
import "./lanes.css";

export interface LaneProps<T extends { id: string }> {
  id: string;
  label: string;
  cards: readonly T[];
  /** Stays the same function while nothing changes in how cards look. */
  draw: (card: T) => ReactNode;
  /** Stands in the gutter before the name. */
  mark?: ReactNode;
  /** How many there are, where that needs other words than the number. */
  count?: ReactNode;
  /** What one can do in the lane. */
  acts?: ReactNode;
  empty?: ReactNode;
  /** Stands after the last card. */
  end?: ReactNode;
  /** The card that was moved last, which the lane brings into view. */
  movedId?: string | null;
}

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

function FullLane<T extends { id: string }>(props: LaneProps<T>) {
  const { id, label, cards, draw, mark, count = cards.length, acts, empty, end, movedId } = props;
  const { setNodeRef, isOver } = useDroppable({ id });
  const list = useRef<HTMLDivElement>(null);
  const keys = useMemo(() => cards.map((card) => card.id), [cards]);
  const { indexes, before, height, measure, reveal } = useShownCards(list, keys);

  const movedAt = movedId ? keys.indexOf(movedId) : -1;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when a card has come in
  useEffect(() => {
    if (movedAt >= 0) reveal(movedAt);
  }, [movedId, movedAt >= 0]);

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { key, target } = event;
    const step = STEPS[key];
    const card = target instanceof Element && target.closest<HTMLElement>("[data-index]");
    if (!step || !card || event.defaultPrevented) return;
    const next = list.current?.querySelector<HTMLElement>(`[data-index="${Number(card.dataset["index"]) + step}"]`);
    if (next) firstFocusableIn(next)?.focus();
    event.preventDefault();
  };

  return (
    <section ref={setNodeRef} className={mergeClassNames("lane", isOver && "target")} aria-label={label}>
      <header className="lane-head">
        {mark}
        <h2 className="cut" title={label}>
          {label}
        </h2>
        <span className="lane-count">{count}</span>
        {acts}
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrows lead from card to card */}
      <div ref={list} className="lane-cards scroll" onKeyDown={onKeyDown}>
        {cards.length === 0 && empty}
        <div style={{ height, paddingTop: before }}>
          {indexes.map((index) => {
            const card = cards[index] as T | undefined;
            return (
              card && (
                <div key={card.id} ref={measure} data-index={index}>
                  {draw(card)}
                </div>
              )
            );
          })}
        </div>
        {end}
      </div>
    </section>
  );
}

/** One of several lists side by side, with cards that can be dragged to it. It stands in a `CardDrag`. */
export const Lane = memo(FullLane) as typeof FullLane;
