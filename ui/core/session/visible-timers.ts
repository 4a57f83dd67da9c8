import { useEffect, useState } from "react";
import { useLatest } from "../use-latest";

/** Runs `fn` every `ms` while the page is on screen, and at once when it comes back. Gives the way to stop. */
export function pollWhileVisible(fn: () => void, ms: number, document: Document): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const isVisible = () => document.visibilityState === "visible";
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
  };
  const start = () => {
    timer ??= setInterval(() => isVisible() && fn(), ms);
  };
  const onChange = () => {
    if (!isVisible()) return stop();
    fn();
    start();
  };
  document.addEventListener("visibilitychange", onChange);
  if (isVisible()) start();
  return () => {
    document.removeEventListener("visibilitychange", onChange);
    stop();
  };
}

/** Runs `fn` once, `ms` from now or as soon after that as the page is on screen. Gives the way to call it off. */
export function runWhenVisibleAfter(fn: () => void, ms: number, document: Document): () => void {
  const run = () => {
    if (document.visibilityState !== "visible") return;
    document.removeEventListener("visibilitychange", run);
    fn();
  };
  const timer = setTimeout(() => {
    document.addEventListener("visibilitychange", run);
    run();
  }, ms);
  return () => {
    clearTimeout(timer);
    document.removeEventListener("visibilitychange", run);
  };
}

/** Polls with the latest `fn` for as long as the component is shown; not at 0 ms, nor while not enabled. */
export function useVisibleInterval(fn: () => void, ms: number, enabled = true): void {
  const latest = useLatest(fn);
  useEffect(() => {
    if (enabled && ms > 0) return pollWhileVisible(() => latest.current(), ms, document);
  }, [ms, enabled]);
}

/** The time, anew every `ms` while somebody can see it. */
export function useNow(ms: number, enabled = true): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (enabled) setNow(Date.now());
  }, [enabled]);
  useVisibleInterval(() => setNow(Date.now()), ms, enabled);
  return now;
}
