import type { Protocol } from "puppeteer-core";
import { readJpeg } from "../../shared/read-jpeg";
import type { DevToolsSession } from "../browser/devtools";
import { letFail } from "../browser/live-page";
import { readStream } from "../browser/read-stream";
import { PictureRoom } from "./picture-room";

/** In bytes. */
const MOST = 32 * 2 ** 20;
/** No page shows larger ones from elsewhere, but some give themselves out for small. */
const MOST_PIXELS = 20_000_000;
const REDIRECTS = [301, 302, 303, 307, 308];

let lastSent: Promise<unknown> = Promise.resolve();

/** All of a response. Fails when it is longer than any picture, or than it said. */
async function contentOf(
  session: DevToolsSession,
  { requestId, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent,
  room: PictureRoom,
): Promise<Buffer> {
  const { stream } = await session.send("Fetch.takeResponseBodyAsStream", { requestId });
  room.lost.catch(() => letFail(session.send("IO.close", { handle: stream })));
  return Promise.race([readStream(session, stream, lengthOf(responseHeaders), () => room.takeMore()), room.lost]);
}

/** What will come of it at most. */
export function lengthOf(headers: Protocol.Fetch.HeaderEntry[]): number {
  const header = (wanted: string) => headers.find(({ name }) => name.toLowerCase() === wanted)?.value;
  // Packed, it says nothing of what will come of it.
  const length = header("content-encoding") ? 0 : Number(header("content-length"));
  return length > 0 ? Math.min(length, MOST) : MOST;
}

/** Shows it, unless drawing it would stop the page. */
async function passOn(
  session: DevToolsSession,
  { requestId, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent,
  content: Buffer | null,
): Promise<void> {
  const jpeg = content && readJpeg(content, true);
  if (!jpeg || jpeg.isEndless || jpeg.pixels > MOST_PIXELS)
    return session.send("Fetch.failRequest", { requestId, errorReason: "BlockedByResponse" });
  const send = () =>
    session.send("Fetch.fulfillRequest", {
      requestId,
      // Pages don't ask, and the browser takes only the numbers that it knows.
      responseCode: 200,
      // It is no longer packed.
      responseHeaders: responseHeaders.filter(({ name }) => !/^content-(encoding|length)$/i.test(name)),
      body: content.toString("base64"),
    });
  // One by one: a large one takes several times its length, and all else that pages and host say waits for it.
  lastSent = lastSent.then(send, send);
  await lastSent;
}

/**
 * Gives a page a picture from elsewhere, whose content it can't read, unless that would stop it: a JPEG of some kilobytes can
 * take minutes to be drawn.
 */
export async function passOnPicture(session: DevToolsSession, event: Protocol.Fetch.RequestPausedEvent): Promise<void> {
  const { requestId, responseStatusCode = 200, responseHeaders = [] } = event;
  // It leads to another address, and has no content. Everything else may have a picture, errors too.
  if (
    REDIRECTS.includes(responseStatusCode) &&
    responseHeaders.some(({ name, value }) => /^location$/i.test(name) && value)
  )
    return session.send("Fetch.continueResponse", { requestId });
  const room = new PictureRoom(lengthOf(responseHeaders));
  try {
    await passOn(session, event, await contentOf(session, event, room).catch(() => null));
  } finally {
    room.leave();
  }
}
