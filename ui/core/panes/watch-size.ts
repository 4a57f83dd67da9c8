/** Measures now and whenever an element's size changes. Gives the way to stop. */
export function watchSize(element: Element, measure: () => void): () => void {
  measure();
  // A page without layout, as in unit tests, has nothing to follow.
  if (typeof ResizeObserver === "undefined") return () => undefined;
  const observer = new ResizeObserver(measure);
  observer.observe(element);
  return () => observer.disconnect();
}
