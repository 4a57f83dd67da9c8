import { rovingTarget } from "../look/roving";

export type MenuKeyAction =
  { type: "close" } | { type: "activate"; index: number } | { type: "move"; index: number } | { type: "none" };

export function menuKeyAction(key: string, index: number, disabled: readonly boolean[]): MenuKeyAction {
  if (key === "Escape" || key === "Tab") return { type: "close" };
  if (key === "Enter" || key === " ") return disabled[index] === false ? { type: "activate", index } : { type: "none" };
  const target = rovingTarget(key, index, disabled, "vertical");
  return target === null ? { type: "none" } : { type: "move", index: target };
}

/** Letters typed within this time of each other are one query. */
export const TYPEAHEAD_PAUSE_MS = 700;

/**
 * The enabled item that a typed query leads to, or -1. One letter, also typed again and again, goes on from the current
 * item, so that it runs through all that begin with it.
 */
export function typeaheadTarget(
  query: string,
  texts: readonly string[],
  disabled: readonly boolean[],
  current: number,
): number {
  const letters = [...query.toLowerCase()];
  const repeated = letters.every((letter) => letter === letters[0]);
  const wanted = repeated ? (letters[0] ?? "") : letters.join("");
  const start = Math.max(0, repeated ? current + 1 : current);
  const order = texts.map((_, step) => (start + step) % texts.length);
  return order.find((at) => !disabled[at] && texts[at]?.toLowerCase().startsWith(wanted)) ?? -1;
}
