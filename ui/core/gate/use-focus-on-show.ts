import { type RefObject, useEffect, useRef } from "react";

/** Puts the focus into the field that a form is about, once the form is there. */
export function useFocusOnShow<T extends HTMLElement>(): RefObject<T | null> {
  const field = useRef<T>(null);
  useEffect(() => field.current?.focus(), []);
  return field;
}
