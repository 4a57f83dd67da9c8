import { useOneAtATime } from "@core";
import { useState } from "react";
import type { BridgeResult } from "./bridge-request";

export const NO_ANSWER_TEXT = "Network error.";

/** What a panel does for its bot, one thing at a time, and how the last one went. */
export function useBridgeActions(refresh: () => Promise<unknown>) {
  const { running, run: once } = useOneAtATime();
  const [status, setStatus] = useState({ text: "", isGood: true });

  /** `onDone` gives the words for a success that depend on the answer. */
  const run = async (key: string, send: () => Promise<BridgeResult>, onDone: (body: unknown) => string) => {
    const hasRun = await once(key, async () => {
      setStatus({ text: "", isGood: true });
      const result = await send().catch(() => null);
      const text = result ? (result.ok ? onDone(result.body) : result.error) : NO_ANSWER_TEXT;
      setStatus({ text, isGood: result?.ok ?? false });
      return true;
    });
    if (hasRun) await refresh();
  };
  /** For the button of this action, while another one runs. */
  const isHeldUp = (key: string) => running !== null && running !== key;
  return { running, isHeldUp, status, run };
}

export type BridgeActions = ReturnType<typeof useBridgeActions>;
