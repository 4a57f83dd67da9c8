import { useLatest } from "@core";
import { useEffect, useMemo } from "react";
import { useThreadState } from "./thread-context";
import type { ThreadMessage } from "./thread-message";

type Messages = readonly ThreadMessage[];

/**
 * Tells what the thread's messages amount to, at first and whenever their signature changes. The signature is made for
 * each streamed word, the report only when it is told.
 */
export function useThreadReport<T>(
  signatureOf: (messages: Messages) => string,
  reportOf: (messages: Messages) => T,
  onReport: (report: T) => void,
): void {
  const messages = useThreadState((state) => state.messages);
  const signature = useMemo(() => signatureOf(messages), [signatureOf, messages]);
  const latest = useLatest({ messages, reportOf, onReport });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature stands for what is reported
  useEffect(() => {
    const { messages, reportOf, onReport } = latest.current;
    onReport(reportOf(messages));
  }, [signature]);
}
