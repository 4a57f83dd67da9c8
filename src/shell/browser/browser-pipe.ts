import type { ChildProcess } from "node:child_process";
import { Readable, Writable } from "node:stream";
import type { ConnectionTransport } from "puppeteer-core";

/** Speaks with a browser over the two pipes that it was started with. Each message ends with a zero byte. */
export function speakOverPipe({ stdio }: ChildProcess): ConnectionTransport {
  const [, , , toBrowser, fromBrowser] = stdio;
  if (!(toBrowser instanceof Writable && fromBrowser instanceof Readable)) throw new Error("The browser has no pipe");
  const transport: ConnectionTransport = {
    send: (message) => void toBrowser.write(`${message}\0`),
    close() {
      toBrowser.destroy();
      fromBrowser.destroy();
    },
  };
  let begun: Buffer[] = [];
  fromBrowser.on("data", (part: Buffer) => {
    let start = 0;
    for (let end = part.indexOf(0); end !== -1; end = part.indexOf(0, start)) {
      const message = Buffer.concat([...begun, part.subarray(start, end)]).toString();
      begun = [];
      start = end + 1;
      // Whoever awaits a message acts on it before the next one comes.
      setImmediate(() => transport.onmessage?.(message));
    }
    if (start < part.length) begun.push(part.subarray(start));
  });
  fromBrowser.on("close", () => transport.onclose?.());
  // The end of the browser is told by "close".
  for (const pipe of [toBrowser, fromBrowser]) pipe.on("error", () => {});
  return transport;
}
