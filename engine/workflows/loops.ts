import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";

/** A way of working that has proved itself, as a prompt for whoever wants to try it. */
export interface Loop {
  id: string;
  name: string;
  /** By version, oldest first. */
  versions: { version: string; prompt: string }[];
}

export const loopsOf = (store: Store): Records<Loop> => recordsOf(store, "loop");
