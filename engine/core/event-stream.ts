import type { FastifyReply } from "fastify";
import { holdUntilRead } from "./limits/slow-connections";
import { crossOriginHeaders, forgetBody } from "./server";

export interface EventStream {
  send(event: object): void;
  /** Ends it; `last` goes out before. */
  end(last?: object): void;
  onClose(task: () => void): void;
}

const quietSeconds = 15;
/** A reader that is so many bytes behind reads no more. */
const mostUnsent = 8 * 1024 * 1024;

/**
 * Turns an answer into a stream of events, one JSON object each. Comment lines keep a quiet one open. `endMark` is the
 * text of a last line that is no event.
 */
export function openEventStream(
  reply: FastifyReply,
  { headers = {}, endMark }: { headers?: Record<string, string>; endMark?: string } = {},
): EventStream {
  reply.hijack();
  forgetBody(reply.request);
  // Not the request: some keep the stream long after its end.
  const { raw } = reply;
  const { socket } = reply.request.raw;
  raw.writeHead(200, {
    ...crossOriginHeaders,
    ...headers,
    "Content-Type": "text/event-stream; charset=utf-8",
    "Cache-Control": "no-store",
  });
  raw.write(": open\n\n");
  // The reader may have left while the request waited for its turn.
  const onClose = (task: () => void) => void (raw.closed ? task() : raw.on("close", task));
  const beat = setInterval(() => raw.write(": still here\n\n"), quietSeconds * 1000);
  onClose(() => clearInterval(beat));
  const send = (event: object) => {
    // What is told after the end would end the whole engine.
    if (raw.writableEnded) return;
    if (raw.writableLength > mostUnsent) raw.destroy();
    else {
      const text = `data: ${JSON.stringify(event)}\n\n`;
      raw.write(text, holdUntilRead(socket, text.length));
    }
  };
  return {
    send,
    end(last) {
      clearInterval(beat);
      if (last) send(last);
      raw.end(endMark && `data: ${endMark}\n\n`);
    },
    onClose,
  };
}
