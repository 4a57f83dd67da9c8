import { failureText, watchSize } from "@core";
import { useVirtualizer } from "@tanstack/react-virtual";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { ArtifactFailure } from "./artifact-failure";
import { type OpenPdf, openPdf } from "./open-pdf";

/** The browser lays nothing out that is much higher than so many pages. */
const MOST_PAGES = 10_000;
/** Height by width. A first page out of these bounds must not stretch all the others. */
const SHAPE = { least: 0.2, most: 3 };
const GAP = 12;

/** Dots of the screen for a pixel of the page. The window's own zoom shows only in how much less fits into it. */
function dotsByPixel(): number {
  const zoom = outerWidth / innerWidth;
  // The rest is the window's frame.
  return devicePixelRatio * (zoom > 1.1 ? zoom : 1);
}

/** A document's pages as pictures: without its links, forms and scripts. */
export function PdfPages({ file }: { file: Blob }) {
  const [opened, setOpened] = useState<OpenPdf | null>(null);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    const leave = new AbortController();
    openPdf(file, leave.signal).then(
      (document) => leave.signal.aborted || setOpened(document),
      (failure) => leave.signal.aborted || setError(failureText(failure)),
    );
    return () => leave.abort();
  }, [file]);

  if (error) return <ArtifactFailure>{error}</ArtifactFailure>;
  if (!opened) return <p role="status">Loading…</p>;
  return <Pages pdf={opened} />;
}

/** Only the pages near the view exist, since a small file can claim a million of them. */
function Pages({ pdf }: { pdf: OpenPdf }) {
  // The others are fitted into the same room as the first.
  const shape = Math.min(SHAPE.most, Math.max(SHAPE.least, pdf.height / pdf.width));
  const frame = useRef<HTMLDivElement>(null);
  const [{ width, dots }, setSize] = useState({ width: 0, dots: 1 });
  useLayoutEffect(() => {
    const { current } = frame;
    if (!current) return;
    const measure = () => setSize({ width: current.clientWidth, dots: dotsByPixel() });
    const stop = watchSize(current, measure);
    // Zooming may leave the width as it was.
    window.addEventListener("resize", measure);
    return () => {
      stop();
      window.removeEventListener("resize", measure);
    };
  }, []);
  const height = Math.round(width * shape);
  const virtual = useVirtualizer({
    count: Math.min(pdf.pages, MOST_PAGES),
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
            <PdfPage key={width} pdf={pdf} number={index + 1} room={{ width, height, dots }} />
          </div>
        ))}
      </div>
      {pdf.pages > MOST_PAGES && (
        <p className="meta">
          The first {MOST_PAGES.toLocaleString("en")} pages are shown — download for the full artifact.
        </p>
      )}
    </>
  );
}

interface PdfPageProps {
  pdf: OpenPdf;
  number: number;
  room: { width: number; height: number; dots: number };
}

function PdfPage({ pdf, number, room: { width, height, dots } }: PdfPageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isDamaged, setDamaged] = useState(false);

  useEffect(() => {
    const paper = canvas.current;
    if (!paper) return;
    const leave = new AbortController();
    const { signal } = leave;
    const room = { width: width * dots, height: height * dots };
    pdf.paint(number, room, signal).then(
      (picture) => {
        if (signal.aborted) return;
        paper.width = picture.width;
        paper.height = picture.height;
        paper.style.width = `${picture.width / dots}px`;
        paper.getContext("2d")?.putImageData(picture, 0, 0);
      },
      () => signal.aborted || setDamaged(true),
    );
    return () => leave.abort();
  }, [pdf, number, width, height, dots]);

  if (isDamaged) return <p className="meta">Page {number} cannot be shown.</p>;
  return <canvas ref={canvas} role="img" aria-label={`Page ${number} of ${pdf.pages}`} />;
}
