import { useKeptText } from "@core";
import { useLayoutEffect } from "react";

/** Takes what this user had written when somebody else was faster, or is writing still. */
export type OnOvertaken = (why: string, words: string, isWriting: boolean) => void;

/**
 * Hands on what is still being written for something that is decided by now. `said` is what came with the decision: this
 * user's own words may be seen here before it is known that they have arrived.
 */
export function useOvertaken(keptAs: string, why: string, said: string | undefined, onOvertaken: OnOvertaken): void {
  const [written, write] = useKeptText(keptAs);
  useLayoutEffect(() => {
    if (!written) return;
    write("");
    // The field that has just gone had the focus.
    if (written.trim() !== said) onOvertaken(why, written, document.activeElement === document.body);
  }, [written, write, why, said, onOvertaken]);
}
