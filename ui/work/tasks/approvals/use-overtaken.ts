import { useKeptText } from "@core";
import { useEffect } from "react";

/** Takes what this user had written when somebody else was faster. */
export type OnOvertaken = (why: string, words: string) => void;

/**
 * Hands on what is still being written for something that is decided by now. `said` is what came with the decision: this
 * user's own words may be seen here before it is known that they have arrived.
 */
export function useOvertaken(keptAs: string, why: string, said: string | undefined, onOvertaken: OnOvertaken): void {
  const [written, write] = useKeptText(keptAs);
  useEffect(() => {
    if (!written) return;
    write("");
    if (written.trim() !== said) onOvertaken(why, written);
  }, [written, write, why, said, onOvertaken]);
}
