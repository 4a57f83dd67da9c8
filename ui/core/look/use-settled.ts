import { useEffect, useState } from "react";

/** How long somebody who types pauses before what they typed is looked up. */
const PAUSE_MS = 300;

/** A text once it has not changed for a moment. */
export function useSettled(text: string, pauseMs = PAUSE_MS): string {
  const [settled, setSettled] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), pauseMs);
    return () => clearTimeout(timer);
  }, [text, pauseMs]);
  return settled;
}
