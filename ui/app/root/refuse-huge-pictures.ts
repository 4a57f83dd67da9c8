/** More than any camera or screenshot has, and still drawn within a few seconds. */
const MOST_PIXELS = 150_000_000;

/**
 * A file of some kilobytes can hold a picture that takes gigabytes and half a minute to draw, during which the page stands
 * still. Such a one counts as broken before it is drawn, wherever it stands.
 */
export function refuseHugePictures(): void {
  const check = ({ target }: Event) => {
    if (target instanceof HTMLImageElement && target.naturalWidth * target.naturalHeight > MOST_PIXELS) target.src = "";
  };
  // These events do not bubble.
  document.addEventListener("load", check, { capture: true });
}
