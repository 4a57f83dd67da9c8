import { scrollNear } from "@core";
import { type RefObject, useEffect, useRef, useState } from "react";

export const JUMP_HIGHLIGHT_MS = 2_200;
const SETTLES_IN_MS = 150;

export interface JumpRequest {
  id: string;
  /** A new number repeats the jump. */
  nonce: number;
}

export interface JumpOptions {
  scroller: RefObject<HTMLElement | null>;
  request: JumpRequest | null | undefined;
  onJump: () => void;
  onUnresolved?: ((id: string) => void) | undefined;
}

/** Brings the requested message to the middle. Gives the id of the one to highlight. */
export function useJump({ scroller, request, onJump, onUnresolved }: JumpOptions) {
  const handled = useRef<number | null>(null);
  const [highlighted, setHighlighted] = useState<JumpRequest | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is handled once
  useEffect(() => {
    if (!request || handled.current === request.nonce) return;
    const list = scroller.current;
    const row = list?.querySelector(`[data-message-id="${CSS.escape(request.id)}"]`);
    handled.current = request.nonce;
    if (!list || !row) {
      onUnresolved?.(request.id);
      return;
    }
    onJump();
    scrollNear(list, list.scrollTop + row.getBoundingClientRect().top - list.getBoundingClientRect().top);
    row.scrollIntoView({ block: "center", behavior: "smooth" });
    setHighlighted(request);
    // What came near on the way takes another height: the message is brought to the middle until all stands still. Where
    // nothing has to scroll, that is at once.
    let timer: ReturnType<typeof setTimeout>;
    const hold = () => clearTimeout(timer);
    const wait = () => {
      hold();
      timer = setTimeout(settle, SETTLES_IN_MS);
    };
    const settle = () => {
      const before = list.scrollTop;
      row.scrollIntoView({ block: "center" });
      if (Math.abs(list.scrollTop - before) < 1) stop();
    };
    const stop = () => {
      hold();
      listening.abort();
    };
    const listening = new AbortController();
    const on = (place: EventTarget, event: string, react: () => void) =>
      place.addEventListener(event, react, { signal: listening.signal, passive: true });
    on(list, "scroll", hold);
    on(list, "scrollend", wait);
    // From here on the reader leads. What they write stands at the end.
    on(list, "wheel", stop);
    on(list, "pointerdown", stop);
    on(document, "keydown", stop);
    wait();
    return stop;
  }, [request]);

  useEffect(() => {
    if (!highlighted) return;
    const timer = setTimeout(() => setHighlighted(null), JUMP_HIGHLIGHT_MS);
    return () => clearTimeout(timer);
  }, [highlighted]);

  return highlighted?.id;
}
