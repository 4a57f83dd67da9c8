/** A smooth scroll over more than this takes longer than anybody wants to watch. */
const SMOOTH_SCREENS = 2;

/** Skips what lies far between, so that a smooth scroll can do the rest of the way. */
export function scrollNear(list: HTMLElement, top: number): void {
  const reach = SMOOTH_SCREENS * list.clientHeight;
  const distance = top - list.scrollTop;
  if (Math.abs(distance) > reach) list.scrollTop = top - Math.sign(distance) * reach;
}
