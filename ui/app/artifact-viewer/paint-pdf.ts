import type { getDocument, PDFDocumentProxy, PDFWorker } from "pdfjs-dist";

/** What the window asks of the frame that paints. */
export type PdfQuestion = { open: ArrayBuffer } | { page: number; width: number; height: number };
export interface PdfFacts {
  pages: number;
  /** Of the first one. */
  width: number;
  height: number;
}
/** A document may need files beside its own bytes, which the frame cannot read. */
export interface FileQuestion {
  file: string;
}
export type Answer = { value: unknown } | { error: string };

interface PaintingFrame {
  pdfjsLib: {
    getDocument: typeof getDocument;
    /** Any port serves, not only a worker's own. */
    PDFWorker: { create(options: { port: MessagePort }): PDFWorker };
  };
  requestAnimationFrame: unknown;
  parent: Window;
}

/**
 * Runs in a frame that has a process of its own, as text, so it may use nothing from outside itself. A page that takes for
 * ever to paint, as a file of a kilobyte can hold one, keeps nothing else waiting there.
 */
export function paintPdf(frame: PaintingFrame, largestPicture: number): void {
  const { getDocument, PDFWorker } = frame.pdfjsLib;
  const reader = new MessageChannel();
  const talk = new MessageChannel();
  // A frame that nobody sees is never given one.
  frame.requestAnimationFrame = (step: () => void) => setTimeout(step);

  class PdfFiles {
    fetch({ filename }: { filename: string }): Promise<unknown> {
      return new Promise((resolve, reject) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = ({ data }) => ("error" in data ? reject(new Error(data.error)) : resolve(data.value));
        talk.port1.postMessage({ file: filename }, [port2]);
      });
    }
  }

  let pdf: PDFDocumentProxy | null = null;
  const open = async (data: ArrayBuffer): Promise<PdfFacts> => {
    pdf = await getDocument({
      data,
      worker: PDFWorker.create({ port: reader.port1 }),
      BinaryDataFactory: PdfFiles,
      useWorkerFetch: false,
      isEvalSupported: false,
      // Pictures come as plain bytes, which find their way into another process.
      isOffscreenCanvasSupported: false,
      isImageDecoderSupported: false,
      maxImageSize: largestPicture,
    }).promise;
    const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
    return { pages: pdf.numPages, width, height };
  };
  const paint = async (number: number, width: number, height: number) => {
    const page = await pdf?.getPage(number);
    const canvas = document.createElement("canvas");
    const context = canvas.getContext("2d", { willReadFrequently: true });
    if (!page || !context) throw new Error("There is no such page");
    const whole = page.getViewport({ scale: 1 });
    const viewport = page.getViewport({ scale: Math.min(width / whole.width, height / whole.height) });
    canvas.width = viewport.width;
    canvas.height = viewport.height;
    await page.render({ canvas, viewport }).promise;
    page.cleanup();
    return context.getImageData(0, 0, canvas.width, canvas.height);
  };
  talk.port1.onmessage = async ({ data, ports: [answer] }: MessageEvent<PdfQuestion>) => {
    try {
      const value = await ("open" in data ? open(data.open) : paint(data.page, data.width, data.height));
      answer?.postMessage({ value });
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      const isLocked = error instanceof Error && error.name === "PasswordException";
      answer?.postMessage({ error: isLocked ? "This document has a password. Download it to open it." : reason });
    }
  };
  reader.port1.start();
  frame.parent.postMessage("qor-pdf-ready", "*", [reader.port2, talk.port2]);
}
