import { type FocusEvent, useEffect, useState } from "react";

/** Lets go of the row that was last in hand: with the pointer in one row and the focus in another, the newest counts. */
let letGo: (() => void) | null = null;

/** Whether the pointer or the focus is in a row, or in something that the row has opened. */
export function useRowPresence() {
  const [isActive, setActive] = useState(false);
  const [drop] = useState(() => () => setActive(false));
  useEffect(
    () => () => {
      if (letGo === drop) letGo = null;
    },
    [drop],
  );
  const take = () => {
    if (letGo !== drop) letGo?.();
    letGo = drop;
    setActive(true);
  };
  const handlers = {
    /** Not as it enters: a row that scrolls under a pointer at rest would take the tools from under the keyboard. */
    onPointerMove: () => isActive || take(),
    onPointerLeave: ({ currentTarget }: { currentTarget: Element }) => {
      if (!currentTarget.contains(document.activeElement)) drop();
    },
    onFocus: take,
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      const staysInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
      if (!staysInside && !currentTarget.matches(":hover")) drop();
    },
  };
  return { isActive, handlers };
}
