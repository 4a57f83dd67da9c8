// The worker that reads documents. What it finds goes straight to the frame that paints, past the window.
import "pdfjs-dist/legacy/build/pdf.worker.min.mjs";

/** What one page may come to, in bytes: a small file can hold one that would take all memory. */
const MOST = 1_000_000_000;

declare global {
  /** The package puts it there. */
  var pdfjsWorker: { WorkerMessageHandler: { initializeFromPort(port: MessagePort): void } };
}

/** About what a message takes in memory. */
function sizeOf(value: unknown): number {
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return value.byteLength;
  if (typeof value !== "object" || value === null) return 8;
  let size = 16;
  for (const part of Object.values(value)) size += sizeOf(part);
  return size;
}

let size = 0;

// The first message from the window brings the way to the frame; each further one says that another page begins.
addEventListener("message", ({ ports: [frame] }) => {
  size = 0;
  if (!frame) return;
  const post = frame.postMessage.bind(frame);
  frame.postMessage = (message: unknown, given?: Transferable[] | StructuredSerializeOptions) => {
    size += sizeOf(message);
    if (size > MOST) postMessage("too-much");
    else post(message, Array.isArray(given) ? { transfer: given } : given);
  };
  pdfjsWorker.WorkerMessageHandler.initializeFromPort(frame);
  frame.start();
});
