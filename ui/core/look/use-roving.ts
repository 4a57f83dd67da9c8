/*
 * Makes a group of buttons act as a single Tab stop. The refs fill a map from value to button
 * element, which lasts across renders. A key press turns into a target index, and the value found
 * there is reported through `onMove` and its button focused from the map.
 */
import { type KeyboardEvent, useRef } from "react";
import { isComposingKeyEvent } from "../overlay/composition";
import { type RovingAxis, rovingTarget } from "./roving";

interface RovingOptions<V> {
  values: readonly V[];
  disabled: readonly boolean[];
  current: V;
  axis?: RovingAxis;
  onMove: (value: V) => void;
}

/** Keyboard for tabs and radio buttons: one of them takes Tab, and the arrows choose and focus another. */
export function useRoving<V>({ values, disabled, current, axis, onMove }: RovingOptions<V>) {
  const buttons = useRef(new Map<V, HTMLButtonElement>());
  // When `current` is not among the values, the first enabled one takes Tab, or the group could
  // not be reached by keyboard.
  const stop = values.includes(current) ? current : values.find((_, at) => !disabled[at]);
  return (value: V) => ({
    ref: (button: HTMLButtonElement | null) => {
      if (button) buttons.current.set(value, button);
      else buttons.current.delete(value);
    },
    tabIndex: value === stop ? 0 : -1,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
      if (isComposingKeyEvent(event.nativeEvent)) return;
      const target = rovingTarget(event.key, values.indexOf(value), disabled, axis);
      const next = target === null ? undefined : values[target];
      if (next === undefined) return;
      event.preventDefault();
      onMove(next);
      buttons.current.get(next)?.focus();
    },
  });
}
