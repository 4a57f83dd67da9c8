import { type RefObject, useEffect, useState } from "react";

const MOST_THEFTS = 4;
const WITHIN_MS = 10_000;
/** No user comes and goes as often in a second. */
const MOST_LEAVES = 50;

/**
 * Nothing keeps a frame from taking the focus, and with it what is being typed elsewhere. Whoever had the keys gets them
 * back, unless the user has turned to the frame. True for a document that goes on taking them: it has to go.
 */
export function useKeysKeptOut(frame: RefObject<HTMLIFrameElement | null>, document: string | null): boolean {
  const [thief, setThief] = useState<string | null>(null);
  useEffect(() => {
    const page = window.document;
    let before: EventTarget | null = null;
    let hasTabbed = false;
    let isPointed = false;
    let thefts: number[] = [];
    const remember = ({ target }: FocusEvent) => {
      before = target;
      hasTabbed = false;
    };
    const press = ({ key }: KeyboardEvent) => {
      hasTabbed = key === "Tab";
    };
    const point = ({ target }: PointerEvent) => {
      isPointed = target === frame.current;
    };
    const giveBack = () => {
      const element = frame.current;
      if (!element || page.activeElement !== element || hasTabbed || isPointed) return;
      if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
      else element.blur();
      const now = performance.now();
      thefts = [...thefts.filter((at) => now - at < WITHIN_MS), now];
      if (thefts.length > MOST_THEFTS) setThief(document);
    };
    let leaves = 0;
    const leave = () => {
      // One that gives the focus back by itself, and takes it again, keeps all others waiting.
      if (++leaves > MOST_LEAVES) setThief(document);
      setTimeout(() => leaves--, 1000);
      // The page still has its old focus while it is told.
      setTimeout(giveBack);
    };
    page.addEventListener("focusin", remember);
    page.addEventListener("keydown", press, true);
    page.addEventListener("pointerover", point, true);
    window.addEventListener("blur", leave);
    return () => {
      page.removeEventListener("focusin", remember);
      page.removeEventListener("keydown", press, true);
      page.removeEventListener("pointerover", point, true);
      window.removeEventListener("blur", leave);
    };
  }, [frame, document]);
  return thief !== null && thief === document;
}
