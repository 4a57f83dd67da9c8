import { getDocument, type PDFDocumentProxy, PDFWorker } from "pdfjs-dist/legacy/build/pdf.mjs";
import workerAddress from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url";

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

/** The pages are files themselves, which `fetch` cannot read. */
const readFile = (address: string): Promise<Uint8Array> =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open("GET", address);
    request.responseType = "arraybuffer";
    request.onload = () => resolve(new Uint8Array(request.response));
    request.onerror = () => reject(new Error(`Cannot read ${address}`));
    request.send();
  });

class PdfFiles {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = FILES.get(filename);
    if (!address) throw new Error(`There is no file ${filename}`);
    return readFile(address);
  }
}

/** Reads a document away from the page, until the signal ends it. Nothing that the document holds is run. */
export async function openPdf(file: Blob, signal: AbortSignal): Promise<PDFDocumentProxy> {
  const data = await file.arrayBuffer();
  signal.throwIfAborted();
  const port = new Worker(workerAddress, { type: "module" });
  signal.addEventListener("abort", () => port.terminate());
  return getDocument({
    data,
    worker: PDFWorker.create({ port }),
    BinaryDataFactory: PdfFiles,
    useWorkerFetch: false,
    isEvalSupported: false,
  }).promise;
}
