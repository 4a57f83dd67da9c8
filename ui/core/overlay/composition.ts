import { type KeyboardEvent as PageKeyEvent, type RefObject, useMemo, useRef } from "react";

/** A composition that never reports its end no longer counts after this. */
const STALE_MS = 5000;

let composingSince: number | null = null;

if (typeof document !== "undefined") {
  const note = () => {
    composingSince = Date.now();
  };
  // The Enter that ends a composition comes after its end; it still belongs to it.
  const end = () => setTimeout(() => (composingSince = null));
  document.addEventListener("compositionstart", note, true);
  document.addEventListener("compositionupdate", note, true);
  document.addEventListener("compositionend", end, true);
}

/**
 * Whether a key belongs to the input method, which is still building a character: then Enter, Escape and the arrows are
 * not for the program.
 */
export function isComposingKeyEvent(
  event: Partial<Pick<KeyboardEvent, "isComposing" | "keyCode">>,
  composing?: RefObject<boolean>,
): boolean {
  if (composingSince !== null && Date.now() - composingSince >= STALE_MS) composingSince = null;
  return Boolean(composing?.current) || composingSince !== null || Boolean(event.isComposing) || event.keyCode === 229;
}

/** For a form: the Enter that ends a composition does not send it. */
export function keepComposedEnter(event: PageKeyEvent): void {
  if (event.key === "Enter" && isComposingKeyEvent(event.nativeEvent)) event.preventDefault();
}

/** The composition flag of one text box, with the handlers that keep it. */
export function useImeComposition() {
  const composingRef = useRef(false);
  const handlers = useMemo(
    () => ({
      onCompositionStart: () => {
        composingRef.current = true;
      },
      onCompositionEnd: () => {
        setTimeout(() => {
          composingRef.current = false;
        });
      },
    }),
    [],
  );
  return { composingRef, handlers };
}
