import { type RefObject, useEffect, useState } from "react";

/** Games and clocks tell something with each frame that they draw. */
const MOST_MESSAGES = 2000;
const WITHIN_MS = 1000;

/** Also of a frame within it, and of one that has gone since. */
function isFrom(frame: Window | null | undefined, source: MessageEventSource | null): boolean {
  let sender = source as Window | null;
  while (sender && sender !== frame && sender.parent !== sender) sender = sender.parent;
  return sender === null || sender === frame;
}

/**
 * Each message waits for its turn in this window, also one that nobody reads, and what its user asks for waits behind them.
 * True for a document that sends them without rest: it has to go.
 */
export function useFewMessages(frame: RefObject<HTMLIFrameElement | null>, document: string | null): boolean {
  const [flood, setFlood] = useState<string | null>(null);
  useEffect(() => {
    if (document === null) return;
    let since = performance.now();
    let messages = 0;
    const count = ({ source }: MessageEvent) => {
      if (!isFrom(frame.current?.contentWindow, source)) return;
      const now = performance.now();
      if (now - since > WITHIN_MS) {
        since = now;
        messages = 0;
      }
      if (++messages > MOST_MESSAGES) setFlood(document);
    };
    window.addEventListener("message", count);
    return () => window.removeEventListener("message", count);
  }, [frame, document]);
  return flood !== null && flood === document;
}
