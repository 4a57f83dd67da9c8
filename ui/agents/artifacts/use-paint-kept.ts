import { bridge } from "@core";
import { useEffect, useState } from "react";

const LOOK_EVERY_MS = 500;
/** Looks in a row with nothing painted between them. */
const MOST_HALTS = 8;
/** Looks at a browser that is busy and has not passed on an answer of the host. */
const MOST_WAITS = 5;
/** A window that nobody uses may not be painted at all, behind others or on a dark screen. */
const USED_WITHIN_MS = 10_000;

/**
 * One process paints the whole window and takes what its pages ask for, and a document may have it do so much that nobody
 * sees any more what they type. True for one in front of which the window stands still: it has to go.
 */
export function usePaintKept(document: string | null): boolean {
  const [tooMuch, setTooMuch] = useState<string | null>(null);
  useEffect(() => {
    if (document === null) return;
    const gone = new AbortController();
    let usedAt = performance.now();
    const use = () => {
      usedAt = performance.now();
    };
    for (const type of ["keydown", "pointerdown"])
      window.addEventListener(type, use, { capture: true, signal: gone.signal });
    let halts = 0;
    let frame = 0;
    let waits = 0;
    let isAsked = false;
    let isBusy = false;
    const hear = () => {
      waits = 0;
      isAsked = false;
    };
    const askHost = () => {
      const ask = bridge()?.getAppVersion;
      if (!ask || !navigator.permissions) return;
      if (!isAsked) ask().then(hear, hear);
      isAsked = true;
      // The host may be slow for reasons of its own. This the browser answers without it, in the same line.
      if (isBusy && ++waits > MOST_WAITS) setTooMuch(document);
      if (isBusy) return;
      isBusy = true;
      const rest = () => {
        isBusy = false;
      };
      navigator.permissions.query({ name: "notifications" }).then(rest, rest);
    };
    const look = () => {
      askHost();
      if (!window.document.hasFocus() || performance.now() - usedAt > USED_WITHIN_MS) halts = 0;
      else if (frame && ++halts > MOST_HALTS) setTooMuch(document);
      frame ||= requestAnimationFrame(() => {
        halts = frame = 0;
      });
    };
    const timer = setInterval(look, LOOK_EVERY_MS);
    return () => {
      gone.abort();
      clearInterval(timer);
      cancelAnimationFrame(frame);
    };
  }, [document]);
  return tooMuch !== null && tooMuch === document;
}
