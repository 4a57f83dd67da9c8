import { useCallback } from "react";
import { useBrief } from "./use-brief";

/** Copies texts and tells for a moment which one was copied last. */
export function useCopied<Kind extends string>(shownMs = 1500) {
  const [copied, showCopied] = useBrief<Kind>(shownMs);
  const copy = useCallback(
    (kind: Kind, text: string) => {
      // A clipboard that refuses leaves everything as it was.
      navigator.clipboard?.writeText(text).then(
        () => showCopied(kind),
        () => undefined,
      );
    },
    [showCopied],
  );
  return { copied, copy };
}
