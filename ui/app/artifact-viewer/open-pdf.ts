import library from "pdfjs-dist/legacy/build/pdf.min.mjs?raw";
import { SANDBOX_FRAME_SRC } from "../../agents";
import { type Answer, type FileQuestion, type PdfFacts, type PdfQuestion, paintPdf } from "./paint-pdf";

/** What documents may need beside their own bytes: character tables, fonts and picture decoders, by file name. */
const FILES = new Map(
  Object.entries(
    import.meta.glob<string>(
      [
        "../../../node_modules/pdfjs-dist/cmaps/*.bcmap",
        "../../../node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}",
        "../../../node_modules/pdfjs-dist/wasm/*.wasm",
      ],
      { query: "?url&no-inline", import: "default", eager: true },
    ),
  ).map(([path, address]) => [path.slice(path.lastIndexOf("/") + 1), address]),
);

/** A small file can hold a page that is never done. */
const PATIENCE_MS = 20_000;
/** In pixels: a sheet of A0 at 300 dots an inch has fewer. */
const LARGEST_PICTURE = 150_000_000;

/** The pages are files themselves, which `fetch` cannot read. */
const readFile = (address: string): Promise<ArrayBuffer> =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open("GET", address);
    request.responseType = "arraybuffer";
    request.onload = () => resolve(request.response);
    request.onerror = () => reject(new Error(`Cannot read ${address}`));
    request.send();
  });

async function answerFile({ data, ports: [answer] }: MessageEvent<FileQuestion>): Promise<void> {
  const address = FILES.get(data.file);
  const found = address ? readFile(address) : Promise.reject(new Error(`There is no file ${data.file}`));
  const said = (outcome: Answer) => answer?.postMessage(outcome);
  await found.then(
    (bytes) => said({ value: new Uint8Array(bytes) }),
    (error: Error) => said({ error: error.message }),
  );
}

/** The ports of a new frame that paints; the frame ends with the signal. */
function openFrame(signal: AbortSignal): Promise<readonly MessagePort[]> {
  const frame = document.createElement("iframe");
  frame.hidden = true;
  frame.setAttribute("sandbox", "allow-scripts");
  frame.src = SANDBOX_FRAME_SRC;
  signal.addEventListener("abort", () => frame.remove());
  const start = `(${paintPdf})(globalThis, ${LARGEST_PICTURE})`;
  const doc = `<script type="module">${library}</script><script type="module">${start}</script>`;
  frame.addEventListener("load", () => frame.contentWindow?.postMessage({ type: "qor-sandbox-doc", doc }, "*"), {
    once: true,
  });
  return new Promise((resolve) => {
    const hear = ({ source, data, ports }: MessageEvent) => {
      if (source === frame.contentWindow && data === "qor-pdf-ready") resolve(ports);
    };
    window.addEventListener("message", hear, { signal });
    document.body.append(frame);
  });
}

/** Reads the document in a worker and paints it in a frame, until one of them takes too much. */
class PdfDesk {
  private readonly end = new AbortController();
  private readonly worker = new Worker(new URL("./read-pdf.ts", import.meta.url), { type: "module" });
  private readonly talk: Promise<MessagePort>;
  readonly facts: Promise<PdfFacts>;

  constructor(file: Blob) {
    this.end.signal.addEventListener("abort", () => this.worker.terminate());
    this.talk = this.connect();
    this.facts = file.arrayBuffer().then((open) => this.ask<PdfFacts>({ open }));
    this.facts.catch(() => {});
  }

  private async connect(): Promise<MessagePort> {
    const [reader, talk] = await openFrame(this.end.signal);
    if (!reader || !talk) throw new Error("The frame has no ports");
    this.worker.addEventListener("message", ({ data }) => data === "too-much" && this.close());
    this.worker.postMessage("begin", [reader]);
    talk.onmessage = answerFile;
    return talk;
  }

  get isClosed(): boolean {
    return this.end.signal.aborted;
  }

  close(): void {
    this.end.abort(new Error("This document takes too much to be shown. Download it to see it."));
  }

  async ask<Value>(question: PdfQuestion): Promise<Value> {
    const { signal } = this.end;
    this.worker.postMessage("page");
    const timer = setTimeout(() => this.close(), PATIENCE_MS);
    try {
      return await new Promise<Value>((resolve, reject) => {
        if (signal.aborted) reject(signal.reason);
        signal.addEventListener("abort", () => reject(signal.reason));
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = ({ data }) => ("error" in data ? reject(new Error(data.error)) : resolve(data.value));
        this.talk.then((talk) => talk.postMessage(question, [port2]), reject);
      });
    } finally {
      clearTimeout(timer);
    }
  }
}

export interface OpenPdf extends PdfFacts {
  /** As large as fits into the given room, in pixels of the screen. One page after the other. */
  paint(page: number, room: { width: number; height: number }, signal: AbortSignal): Promise<ImageData>;
}

/** Reads and paints a document apart from the page, until the signal ends it. Nothing that the document holds is run. */
export async function openPdf(file: Blob, signal: AbortSignal): Promise<OpenPdf> {
  let desk = new PdfDesk(file);
  signal.addEventListener("abort", () => desk.close());
  let last: Promise<unknown> = Promise.resolve();
  return {
    ...(await desk.facts),
    paint(page, room, leave) {
      const painted = last.then(async () => {
        leave.throwIfAborted();
        signal.throwIfAborted();
        // A page before this one took too much.
        if (desk.isClosed) desk = new PdfDesk(file);
        await desk.facts;
        return desk.ask<ImageData>({ page, ...room });
      });
      last = painted.catch(() => {});
      return painted;
    },
  };
}
