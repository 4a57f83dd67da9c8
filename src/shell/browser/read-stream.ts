import type { DevToolsSession } from "./devtools";
import { letFail } from "./live-page";

/** In bytes. */
export const PIECE = 2 ** 20;

/** All that the browser holds ready under this handle. Fails when that is longer than `most` bytes. Each piece awaits `room`. */
export async function readStream(
  session: DevToolsSession,
  handle: string,
  most = Infinity,
  room?: () => Promise<void>,
): Promise<Buffer> {
  const pieces: Buffer[] = [];
  try {
    for (let length = 0; length <= most; ) {
      await room?.();
      const { data, base64Encoded, eof } = await session.send("IO.read", { handle, size: PIECE });
      const piece = Buffer.from(data, base64Encoded ? "base64" : "utf8");
      pieces.push(piece);
      length += piece.length;
      if (eof) return Buffer.concat(pieces);
    }
    throw new Error(`This is longer than ${most} bytes`);
  } finally {
    // The browser keeps its memory and an open file for each, also for those that were read to their end.
    letFail(session.send("IO.close", { handle }));
  }
}
