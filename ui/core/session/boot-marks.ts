import { bridge } from "./bridge";

type BootMark = "first-paint" | "first-interactive";

const FIRST_PAINT = "first-contentful-paint";
const sent = new Set<BootMark>();

/** The host times its start by these marks and begins its second phase after "first-interactive". */
export function markBootOnce(name: BootMark): void {
  if (sent.has(name)) return;
  sent.add(name);
  bridge()
    ?.bootMark?.(name)
    .catch(() => {});
}

export function markFirstPaint(): void {
  try {
    if (performance.getEntriesByName(FIRST_PAINT).length > 0) {
      markBootOnce("first-paint");
      return;
    }
    const observer = new PerformanceObserver((list) => {
      if (list.getEntriesByName(FIRST_PAINT).length === 0) return;
      observer.disconnect();
      markBootOnce("first-paint");
    });
    observer.observe({ type: "paint", buffered: true });
  } catch {
    // Without paint timing there is nothing to mark.
  }
}

export function markFirstInteractive(): void {
  const mark = () => markBootOnce("first-interactive");
  try {
    requestAnimationFrame(mark);
  } catch {
    mark();
  }
}
