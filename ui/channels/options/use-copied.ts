import { useCallback, useEffect, useRef, useState } from "react";

/** Copies texts and tells for a moment which one was copied last. */
export function useCopied<Kind extends string>(shownMs = 1500) {
  const [copied, setCopied] = useState<Kind | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const copy = useCallback(
    (kind: Kind, text: string) => {
      // A clipboard that refuses leaves everything as it was.
      navigator.clipboard?.writeText(text).then(
        () => {
          clearTimeout(timer.current);
          setCopied(kind);
          timer.current = setTimeout(() => setCopied(null), shownMs);
        },
        () => undefined,
      );
    },
    [shownMs],
  );
  return { copied, copy };
}
