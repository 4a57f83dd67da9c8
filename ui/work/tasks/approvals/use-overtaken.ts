import { useKeptText } from "@core";
import { useEffect } from "react";

/** Takes what this user had written when somebody else was faster. */
export type OnOvertaken = (why: string, words: string) => void;

/** Hands on what is still being written for something that is decided by now. What was sent has ended before. */
export function useOvertaken(keptAs: string, why: string, onOvertaken: OnOvertaken): void {
  const [written, write] = useKeptText(keptAs);
  useEffect(() => {
    if (!written) return;
    write("");
    onOvertaken(why, written);
  }, [written, write, why, onOvertaken]);
}
