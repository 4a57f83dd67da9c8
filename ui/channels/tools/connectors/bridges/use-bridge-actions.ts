import { useRef, useState } from "react";
import type { BridgeResult } from "./bridge-request";

export const NO_ANSWER_TEXT = "Network error.";

/** What a panel does for its bot, one thing at a time, and how the last one went. */
export function useBridgeActions(refresh: () => Promise<unknown>) {
  const [running, setRunning] = useState<string | null>(null);
  const [status, setStatus] = useState("");
  const isBusy = useRef(false);

  /** `onDone` gives the words for a success that depend on the answer. */
  const run = async (key: string, send: () => Promise<BridgeResult>, onDone: (body: unknown) => string) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setRunning(key);
    setStatus("");
    const result = await send().catch(() => null);
    setStatus(result ? (result.ok ? onDone(result.body) : result.error) : NO_ANSWER_TEXT);
    isBusy.current = false;
    setRunning(null);
    await refresh();
  };
  return { running, status, run };
}

export type BridgeActions = ReturnType<typeof useBridgeActions>;
