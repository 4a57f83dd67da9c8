import { useCallback, useEffect, useRef, useState } from "react";

const SHOWN_MS = 2500;

/** A short word about what was just done, which goes by itself. */
export function useNote() {
  const [note, setNote] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const show = useCallback((text: string, ms = SHOWN_MS) => {
    clearTimeout(timer.current);
    setNote(text);
    timer.current = setTimeout(() => setNote(null), ms);
  }, []);
  return [note, show] as const;
}
