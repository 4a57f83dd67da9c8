import { LARGE_PICTURE } from "@core";
import { pictureKind } from "./picture-kind";

/** As many pixels as a usual screen has. */
const SCREEN = 1920 * 1080;

/** More than any camera or screenshot has, and still drawn within a second or two; some dozen of a good camera. */
const STILL = { free: LARGE_PICTURE, alone: 150_000_000, together: 600_000_000 };

/** In pixels: up to `free` a picture doesn't count; of the others one may have `alone`, and all on the page `together`. */
const LIMITS = {
  photo: STILL,
  still: STILL,
  /** Drawn anew for each of its frames, and the window waits for it each time. */
  animated: { free: 100_000, alone: 10_000_000, together: 10_000_000 },
  /** It takes as long as its maker likes, or gives itself out for a small one. */
  endless: { free: 0, alone: 0, together: 0 },
  /** It may be animated, but most are not: previews of links, now and then a photo. */
  unknown: { free: SCREEN, alone: 13_000_000, together: 13_000_000 },
};

type Limits = (typeof LIMITS)[keyof typeof LIMITS];

/**
 * A file of some kilobytes can hold a picture that takes gigabytes and half a minute to draw, during which the page stands
 * still; so can a message with dozens of large ones, and an animated one does it over and again. What is too much counts as
 * broken, wherever it stands. One that its reader has asked for only has to fit by itself.
 */
export function refuseHugePictures(): void {
  const accepted = new WeakMap<HTMLImageElement, { limits: Limits; pixels: number }>();
  const pixelsOfAccepted = (limits: Limits) =>
    [...document.images]
      .map((picture) => accepted.get(picture))
      .reduce((sum, other) => sum + (other?.limits === limits ? other.pixels : 0), 0);
  const weighed = new WeakSet<Event>();
  const readings = new Set<Promise<unknown>>();
  const weigh = async (event: Event) => {
    const { target: picture } = event;
    if (!(picture instanceof HTMLImageElement) || weighed.has(event)) return;
    accepted.delete(picture);
    const pixels = picture.naturalWidth * picture.naturalHeight;
    // Nobody hears that it is there, and so it isn't drawn, before it is known to fit.
    event.stopPropagation();
    const { src } = picture;
    const reading = pictureKind(src, pixels);
    const isLarge = pixels > SCREEN;
    if (isLarge) readings.add(reading);
    const kind = (await reading) ?? "unknown";
    readings.delete(reading);
    // Drawing one holds up the reading of the next.
    if (isLarge) await Promise.all(readings);
    if (!picture.isConnected || picture.src !== src) return;
    const limits = LIMITS[kind];
    const { free, alone, together } = limits;
    if (pixels > free) {
      const beside = "askedFor" in picture.dataset ? 0 : pixelsOfAccepted(limits);
      if (pixels > alone || pixels + beside > together) {
        picture.src = "";
        return;
      }
      accepted.set(picture, { limits, pixels });
    }
    const load = new CustomEvent("load", { detail: { isPhoto: kind === "photo" } });
    weighed.add(load);
    picture.dispatchEvent(load);
  };
  // These events do not bubble.
  document.addEventListener("load", weigh, { capture: true });
}
