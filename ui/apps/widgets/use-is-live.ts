import { type RefObject, useEffect, useState } from "react";

/** Each is a process of the browser, with some 25 MB. */
const MOST_LIVE = 12;
const NEAR = "600px";

interface Widget {
  isNear: boolean;
  /** Somebody has pressed or written something there, which would be gone. */
  isUsed: boolean;
  end(): void;
}

/** The one that came near what is in view last stands at the end. */
const live = new Set<Widget>();

function endOldest(): void {
  const away = [...live].filter(({ isNear, isUsed }) => !isNear && !isUsed);
  for (const widget of away.slice(0, Math.max(0, live.size - MOST_LIVE))) {
    live.delete(widget);
    widget.end();
  }
}

/**
 * Whether a widget in a long conversation runs: from when it comes near what is in view until many others have done so
 * since. Also the height that it had when it ended, so that nothing moves.
 */
export function useIsLive(place: RefObject<HTMLElement | null>): { isLive: boolean; height?: number } {
  const [state, setState] = useState<{ isLive: boolean; height?: number }>(() => ({
    isLive: typeof IntersectionObserver === "undefined",
  }));
  useEffect(() => {
    const element = place.current;
    if (!element || typeof IntersectionObserver === "undefined") return;
    const widget = {
      isNear: false,
      isUsed: false,
      end: () => setState({ isLive: false, height: element.offsetHeight }),
    };
    const sight = new IntersectionObserver(
      (seen) => {
        widget.isNear = seen.at(-1)?.isIntersecting === true;
        if (widget.isNear) {
          live.delete(widget);
          live.add(widget);
          setState((now) => ({ ...now, isLive: true }));
        }
        endOldest();
      },
      { rootMargin: NEAR, scrollMargin: NEAR },
    );
    sight.observe(element);
    // A frame tells nobody around it that it has the focus, but the window loses it.
    const look = () => {
      widget.isUsed ||= element.contains(document.activeElement);
    };
    window.addEventListener("blur", look);
    // It doesn't when the focus comes from another frame. A press within this one arrives as an event made by the page.
    const press = ({ isTrusted }: PointerEvent) => {
      widget.isUsed ||= !isTrusted;
    };
    element.addEventListener("pointerover", press);
    return () => {
      window.removeEventListener("blur", look);
      element.removeEventListener("pointerover", press);
      sight.disconnect();
      live.delete(widget);
    };
  }, [place]);
  return state;
}
