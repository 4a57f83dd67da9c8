import { useState } from "react";

/** Numbers what the user selects: an answer to an older selection must not take the screen from a newer one. */
export interface SelectionCounter {
  current: () => number;
  next: () => number;
}

function createSelectionCounter(): SelectionCounter {
  let count = 0;
  return { current: () => count, next: () => ++count };
}

export const useSelectionCounter = (): SelectionCounter => useState(createSelectionCounter)[0];
