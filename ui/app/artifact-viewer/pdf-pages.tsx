import { failureText } from "@core";
import type { PDFDocumentProxy } from "pdfjs-dist";
import { useEffect, useRef, useState } from "react";
import { ArtifactFailure } from "./artifact-failure";
import { openPdf } from "./open-pdf";

/** A document's pages as pictures: without its links, forms and scripts. */
export function PdfPages({ file }: { file: Blob }) {
  const [pdf, setPdf] = useState<PDFDocumentProxy | null>(null);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    const leave = new AbortController();
    openPdf(file, leave.signal).then(
      (opened) => leave.signal.aborted || setPdf(opened),
      (failure) => leave.signal.aborted || setError(failureText(failure)),
    );
    return () => leave.abort();
  }, [file]);

  if (error) return <ArtifactFailure>{error}</ArtifactFailure>;
  if (!pdf) return <p role="status">Loading…</p>;
  return Array.from({ length: pdf.numPages }, (_, place) => (
    <PdfPage key={place} pdf={pdf} number={place + 1} onFailure={(failure) => setError(failureText(failure))} />
  ));
}

interface PdfPageProps {
  pdf: PDFDocumentProxy;
  number: number;
  onFailure: (failure: unknown) => void;
}

/** Drawn once it comes near. */
function PdfPage({ pdf, number, onFailure }: PdfPageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const report = useRef(onFailure);
  report.current = onFailure;

  useEffect(() => {
    const paper = canvas.current;
    if (!paper) return;
    let left = false;
    const draw = async () => {
      const page = await pdf.getPage(number);
      if (left) return;
      const scale = (paper.clientWidth * devicePixelRatio) / page.getViewport({ scale: 1 }).width;
      const viewport = page.getViewport({ scale });
      paper.width = viewport.width;
      paper.height = viewport.height;
      await page.render({ canvas: paper, viewport }).promise;
    };
    const near = new IntersectionObserver(
      ([entry]) => {
        if (!entry?.isIntersecting) return;
        near.disconnect();
        draw().catch((failure) => left || report.current(failure));
      },
      { rootMargin: "100%" },
    );
    near.observe(paper);
    return () => {
      left = true;
      near.disconnect();
    };
  }, [pdf, number]);

  return <canvas ref={canvas} className="pdf-page" role="img" aria-label={`Page ${number} of ${pdf.numPages}`} />;
}
