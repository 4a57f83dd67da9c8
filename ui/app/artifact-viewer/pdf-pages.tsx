import { failureText, watchSize } from "@core";
import { useVirtualizer } from "@tanstack/react-virtual";
import type { PDFDocumentProxy, PDFPageProxy, RenderTask } from "pdfjs-dist";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { ArtifactFailure } from "./artifact-failure";
import { openPdf } from "./open-pdf";

/** The browser lays nothing out that is much higher than so many pages. */
const MOST_PAGES = 10_000;
/** Height by width. A first page out of these bounds must not stretch all the others. */
const SHAPE = { least: 0.2, most: 3 };
const GAP = 12;
/** In bytes, of which a corner takes twelve. */
const MOST_OF_A_SHAPE = 10_000_000;

interface OpenDocument {
  pdf: PDFDocumentProxy;
  /** The first page's height by its width; the others are fitted into the same room. */
  shape: number;
}

async function open(file: Blob, signal: AbortSignal): Promise<OpenDocument> {
  const pdf = await openPdf(file, signal);
  const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
  return { pdf, shape: Math.min(SHAPE.most, Math.max(SHAPE.least, height / width)) };
}

/** A document's pages as pictures: without its links, forms and scripts. */
export function PdfPages({ file }: { file: Blob }) {
  const [opened, setOpened] = useState<OpenDocument | null>(null);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    const leave = new AbortController();
    open(file, leave.signal).then(
      (document) => leave.signal.aborted || setOpened(document),
      (failure) => leave.signal.aborted || setError(failureText(failure)),
    );
    return () => leave.abort();
  }, [file]);

  if (error) return <ArtifactFailure>{error}</ArtifactFailure>;
  if (!opened) return <p role="status">Loading…</p>;
  return <Pages {...opened} />;
}

/** Only the pages near the view exist, since a small file can claim a million of them. */
function Pages({ pdf, shape }: OpenDocument) {
  const frame = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const { current } = frame;
    return current ? watchSize(current, () => setWidth(current.clientWidth)) : undefined;
  }, []);
  const height = Math.round(width * shape);
  const virtual = useVirtualizer({
    count: Math.min(pdf.numPages, MOST_PAGES),
    enabled: width > 0,
    getScrollElement: () => frame.current?.closest(".scroll") ?? null,
    estimateSize: () => height,
    gap: GAP,
    overscan: 1,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sizes that it keeps belong to the old width
  useLayoutEffect(() => virtual.measure(), [height]);

  return (
    <>
      <div ref={frame} className="pdf-pages" style={{ height: virtual.getTotalSize() }}>
        {virtual.getVirtualItems().map(({ index, start }) => (
          <div key={index} className="pdf-page" style={{ height, top: start }}>
            <PdfPage key={width} pdf={pdf} number={index + 1} room={{ width, height }} />
          </div>
        ))}
      </div>
      {pdf.numPages > MOST_PAGES && (
        <p className="meta">
          The first {MOST_PAGES.toLocaleString("en")} pages are shown — download for the full artifact.
        </p>
      )}
    </>
  );
}

/** The window stands still while one shape is drawn, and a small file can hold one of many million corners. */
async function isTooMuch(page: PDFPageProxy): Promise<boolean> {
  const { argsArray } = await page.getOperatorList();
  const sizeOf = (value: unknown): number =>
    Array.isArray(value)
      ? value.reduce<number>((sum, part) => sum + sizeOf(part), 0)
      : ArrayBuffer.isView(value)
        ? value.byteLength
        : 0;
  return argsArray.some((values) => sizeOf(values) > MOST_OF_A_SHAPE);
}

interface PdfPageProps {
  pdf: PDFDocumentProxy;
  number: number;
  room: { width: number; height: number };
}

function PdfPage({ pdf, number, room: { width, height } }: PdfPageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isDamaged, setDamaged] = useState(false);

  useEffect(() => {
    const paper = canvas.current;
    if (!paper) return;
    let left = false;
    let task: RenderTask | null = null;
    const draw = async () => {
      const page = await pdf.getPage(number);
      const isHeavy = await isTooMuch(page);
      if (left) return;
      if (isHeavy) return setDamaged(true);
      const whole = page.getViewport({ scale: 1 });
      const scale = Math.min(width / whole.width, height / whole.height);
      const viewport = page.getViewport({ scale: scale * devicePixelRatio });
      paper.width = viewport.width;
      paper.height = viewport.height;
      paper.style.width = `${whole.width * scale}px`;
      task = page.render({ canvas: paper, viewport });
      await task.promise;
    };
    draw().catch(() => left || setDamaged(true));
    return () => {
      left = true;
      task?.cancel();
    };
  }, [pdf, number, width, height]);

  if (isDamaged) return <p className="meta">Page {number} cannot be shown.</p>;
  return <canvas ref={canvas} role="img" aria-label={`Page ${number} of ${pdf.numPages}`} />;
}
