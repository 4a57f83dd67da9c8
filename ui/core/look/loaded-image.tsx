import { type ComponentProps, type RefObject, type SyntheticEvent, useEffect, useRef } from "react";
import { API_BASE, onLineBack } from "../session";

/** In pixels. Of photos below, the browser draws dozens without a halt. */
export const LARGE_PICTURE = 20_000_000;

/** Of others, some take ten times as long. */
const SMALL_PICTURE = 2_500_000;

/** Of those that wait for their turn, one or no more than these together. */
const AT_ONCE = 3 * LARGE_PICTURE;

const pixelsOf = (picture: HTMLImageElement) => picture.naturalWidth * picture.naturalHeight;

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));

const waiting: HTMLImageElement[] = [];
let isDrawing = false;

/** The window answers in between: as long as some took to be drawn, the next ones wait. */
async function drawWaiting() {
  isDrawing = true;
  while (waiting.length > 0) {
    const begin = performance.now();
    let pixels = 0;
    for (let next = waiting[0]; next && (pixels === 0 || pixels + pixelsOf(next) <= AT_ONCE); next = waiting[0]) {
      waiting.shift();
      if (!next.isConnected) continue;
      pixels += pixelsOf(next);
      next.style.opacity = "";
    }
    for (let frames = 0; frames < 3; frames++) await frame();
    await new Promise((resolve) => setTimeout(resolve, performance.now() - begin));
  }
  isDrawing = false;
}

/** Whoever weighs the pictures of the page says which are usual photos. */
function show({ currentTarget: picture, nativeEvent }: SyntheticEvent<HTMLImageElement>) {
  const isPhoto = nativeEvent instanceof CustomEvent && nativeEvent.detail.isPhoto;
  if (pixelsOf(picture) <= (isPhoto ? LARGE_PICTURE : SMALL_PICTURE)) {
    picture.style.opacity = "";
    return;
  }
  waiting.push(picture);
  if (!isDrawing) void drawWaiting();
}

/** After this, and after twice as long each time, up to an hour: on a slow line it waits for others. */
const ASK_ANEW_MS = 15_000;
/** The host passes on those from elsewhere whole: until then one that is on its way looks as if nothing came. */
const ASK_ELSEWHERE_ANEW_MS = 60_000;
const LONGEST_WAIT_MS = 3_600_000;

/** The connection on which it is to come may be dead without anybody being told. */
function useAskedAnew(picture: RefObject<HTMLImageElement | null>): void {
  useEffect(() => {
    const address = picture.current?.src ?? "";
    const isFromElsewhere = address.startsWith("http") && !address.startsWith(`${API_BASE}/`);
    let wait = isFromElsewhere ? ASK_ELSEWHERE_ANEW_MS : ASK_ANEW_MS;
    let timer: ReturnType<typeof setTimeout>;
    const askAnew = () => {
      const shown = picture.current;
      if (!shown || shown.complete) return;
      const { src } = shown;
      // Only without an address is the connection let go; an empty one would be an error.
      shown.removeAttribute("src");
      requestAnimationFrame(() => {
        // Another one may be shown by then.
        if (!shown.hasAttribute("src")) shown.setAttribute("src", src);
      });
    };
    const look = () => {
      // What has begun is on its way: on a slow line it would never come if it were asked for anew.
      if (!picture.current?.naturalWidth) askAnew();
      wait = Math.min(2 * wait, LONGEST_WAIT_MS);
      timer = setTimeout(look, wait);
    };
    timer = setTimeout(look, wait);
    const stop = onLineBack(askAnew);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [picture]);
}

/**
 * A picture that is drawn when all of it has come, and not over and again while it does: only then is it known how large it
 * is, and whether the window can take it. Who has the screen read finds it at once.
 */
export function LoadedImage({ onLoad, onError, style, alt, ...rest }: ComponentProps<"img">) {
  const picture = useRef<HTMLImageElement>(null);
  useAskedAnew(picture);
  return (
    <img
      ref={picture}
      {...rest}
      alt={alt}
      style={{ ...style, opacity: 0 }}
      onLoad={(event) => {
        show(event);
        onLoad?.(event);
      }}
      onError={(event) => {
        show(event);
        onError?.(event);
      }}
    />
  );
}
