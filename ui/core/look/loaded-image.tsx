import type { ComponentProps, SyntheticEvent } from "react";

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

/**
 * A picture that is drawn when all of it has come, and not over and again while it does: only then is it known how large it
 * is, and whether the window can take it. Who has the screen read finds it at once.
 */
export function LoadedImage({ onLoad, onError, style, alt, ...rest }: ComponentProps<"img">) {
  return (
    <img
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
