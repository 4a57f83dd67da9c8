/*
 * Keeps one window listener per name and looks the handler up when the event comes, so new
 * functions need no new listeners.
 */
import { useEffect } from "react";
import { useLatest } from "./use-latest";

type Handler = (detail: unknown) => void;

/** Hears window events with the latest handlers; each gets the event's detail. */
export function useWindowEvents(handlers: Readonly<Record<string, Handler>>): void {
  const latest = useLatest(handlers);
  // A string compares by its content, unlike the object. Names must hold no blanks.
  const names = Object.keys(handlers).join(" ");
  useEffect(() => {
    const leave = new AbortController();
    for (const name of names.split(" ")) {
      const onEvent = (event: Event) => latest.current[name]?.(event instanceof CustomEvent ? event.detail : undefined);
      window.addEventListener(name, onEvent, { signal: leave.signal });
    }
    return () => leave.abort();
  }, [names]);
}
