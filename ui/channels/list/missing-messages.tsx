import { Bones, FailedState } from "@core";
import { useEffect, useRef, useState } from "react";
import { useStableCallback } from "./use-stable-callback";

/** Begins before the reader is there. */
const NEAR = "1500px 0px";
const LIST = ".scroll";

export interface MissingMessagesProps {
  /** The messages that it stands between; nothing above where the list begins. */
  above: string | undefined;
  below: string;
  /** Loads what surrounds a message. False when the engine can't. */
  onLoad: (messageId: string) => Promise<boolean>;
}

/** Stands where messages have not been loaded yet, and loads them when the reader comes near, from whichever side. */
export function MissingMessages({ above, below, onLoad }: MissingMessagesProps) {
  const place = useRef<HTMLDivElement>(null);
  const [state, setState] = useState<"waits" | "failed" | "unknown">("waits");

  const load = useStableCallback(async () => {
    const list = place.current?.closest(LIST);
    const middle = (element: Element | null | undefined) => {
      const { top = 0, bottom = 0 } = element?.getBoundingClientRect() ?? {};
      return (top + bottom) / 2;
    };
    // At its very top, a browser would not hold the list in place when something is added above.
    if (list?.scrollTop === 0) list.scrollTop = 1;
    const comesFromAbove = above !== undefined && middle(place.current) > middle(list);
    setState("waits");
    const isKnown = await onLoad(comesFromAbove ? above : below).catch(() => null);
    setState(isKnown === null ? "failed" : isKnown ? "waits" : "unknown");
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: when some were loaded, more may be missing in sight
  useEffect(() => {
    const element = place.current;
    if (!element || typeof IntersectionObserver === "undefined") return;
    const observer = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && void load(), {
      root: element.closest(LIST),
      rootMargin: NEAR,
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [load, above, below]);

  return (
    <div ref={place} className="missing-messages">
      {state === "waits" && <Bones shape="messages" count={2} label="Loading earlier messages…" />}
      {state === "failed" && <FailedState onRetry={() => void load()}>Could not load earlier messages.</FailedState>}
    </div>
  );
}
