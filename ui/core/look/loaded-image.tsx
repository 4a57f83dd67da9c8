import { type ComponentProps, type RefObject, type SyntheticEvent, useEffect, useRef } from "react";
import { onLineBack } from "../session";

/** In pixels. Of those below, the browser draws dozens without a halt. */
export const LARGE_PICTURE = 20_000_000;

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));

let turn: Promise<unknown> = Promise.resolve();

/** The window answers in between: as long as one took to be drawn, the next one waits. */
async function draw(picture: HTMLImageElement) {
  if (!picture.isConnected) return;
  const begin = performance.now();
  picture.style.opacity = "";
  for (let frames = 0; frames < 3; frames++) await frame();
  await new Promise((resolve) => setTimeout(resolve, performance.now() - begin));
}

function show({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) {
  if (picture.naturalWidth * picture.naturalHeight > LARGE_PICTURE) turn = turn.then(() => draw(picture));
  else picture.style.opacity = "";
}

/** After this, and after twice as long each time, up to an hour: on a slow line it waits for others. */
const ASK_ANEW_MS = 15_000;
const LONGEST_WAIT_MS = 3_600_000;

/** The connection on which it is to come may be dead without anybody being told. */
function useAskedAnew(picture: RefObject<HTMLImageElement | null>): void {
  useEffect(() => {
    let wait = ASK_ANEW_MS;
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
