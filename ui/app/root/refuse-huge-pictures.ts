import { largePixelsOf } from "@core";

/** More than any camera or screenshot has, and still drawn within a second or two. */
const MOST_PIXELS = 150_000_000;
/** Of all large ones that are on the page: some dozen of a good camera. */
const MOST_TOGETHER = 600_000_000;

/**
 * A file of some kilobytes can hold a picture that takes gigabytes and half a minute to draw, during which the page stands
 * still; so can a message with dozens of large ones. What is too much counts as broken before it is drawn, wherever it
 * stands. One that its reader has asked for only has to fit by itself.
 */
export function refuseHugePictures(): void {
  const accepted = new WeakSet<HTMLImageElement>();
  const pixelsOfAccepted = () =>
    [...document.images].reduce((sum, picture) => sum + (accepted.has(picture) ? largePixelsOf(picture) : 0), 0);
  const check = ({ target }: Event) => {
    if (!(target instanceof HTMLImageElement)) return;
    const pixels = largePixelsOf(target);
    if (pixels === 0) return;
    accepted.delete(target);
    const beside = "askedFor" in target.dataset ? 0 : pixelsOfAccepted();
    if (pixels > MOST_PIXELS || pixels + beside > MOST_TOGETHER) target.src = "";
    else accepted.add(target);
  };
  // These events do not bubble.
  document.addEventListener("load", check, { capture: true });
}
