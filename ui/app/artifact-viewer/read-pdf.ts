// The worker that reads documents. What it finds goes straight to the frame that paints, past the window.
import "pdfjs-dist/legacy/build/pdf.worker.min.mjs";

/** What one page may come to, in bytes: a small file can hold one that would take all memory. */
const MOST = 1_000_000_000;

const PIECE = 16 * 1024;

declare global {
  /** The package puts it there. */
  var pdfjsWorker: { WorkerMessageHandler: { initializeFromPort(port: MessagePort): void } };
}

/** In bytes for each point of what is painted. */
const DEPTH = 4;

/** About what a message takes in memory. A picture can be a byte here, and half a gigabyte once it is painted. */
function sizeOf(value: unknown): number {
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return value.byteLength;
  if (typeof value !== "object" || value === null) return 8;
  let size = 16;
  for (const part of Object.values(value)) size += sizeOf(part);
  const isPicture = "data" in value && "width" in value && "height" in value;
  return isPicture ? Math.max(size, Number(value.width) * Number(value.height) * DEPTH || 0) : size;
}

let size = 0;
let unpacked = 0;

const inPieces = () =>
  new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(bytes, next) {
      for (let at = 0; at < bytes.length; at += PIECE) next.enqueue(bytes.subarray(at, at + PIECE));
    },
  });

const upToTheMost = () =>
  new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(bytes, next) {
      unpacked += bytes.length;
      if (unpacked <= MOST) return next.enqueue(bytes);
      postMessage("too-much");
      // Nothing more is unpacked until this worker ends.
      return new Promise(() => undefined);
    },
  });

const Unpacking = DecompressionStream;
/** The browser's own takes whatever it is given in one go, and the end of this worker doesn't end that. */
globalThis.DecompressionStream = class implements DecompressionStream {
  readonly writable: WritableStream<BufferSource>;
  readonly readable: ReadableStream<Uint8Array<ArrayBuffer>>;

  constructor(format: CompressionFormat) {
    const { writable, readable } = inPieces();
    this.writable = writable as WritableStream<BufferSource>;
    this.readable = readable.pipeThrough(new Unpacking(format)).pipeThrough(upToTheMost());
  }
};

// The first message from the window brings the way to the frame; each further one says that another page begins.
addEventListener("message", ({ ports: [frame] }) => {
  size = 0;
  unpacked = 0;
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
