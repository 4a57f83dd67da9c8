/*
 * Shows one file according to the state it is given: a hint, progress, an error, a reason why
 * there is no preview, or the text. It reads nothing itself; `onRetry` goes back to the caller.
 * Sizes are written by one helper, so they look alike in each case that has one.
 */
import { Busy, CodeText, EmptyState, FailedState } from "@core";
import type { CodeViewerState } from "./use-browsing";

const KIB = 1024;

/**
 * Divides by 1024 and keeps one decimal: 1023 gives "1023 B", 1536 gives "1.5 KB" and 1048576
 * gives "1.0 MB". The unit is chosen before rounding, so 1048575 still reads "1024.0 KB". There is
 * no unit above MB.
 */
export function formatWorkspaceFileSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  return bytes < KIB * KIB ? `${(bytes / KIB).toFixed(1)} KB` : `${(bytes / KIB / KIB).toFixed(1)} MB`;
}

/** One file of a bound folder, to read. */
export const CodeFileViewer = ({ view, onRetry }: { view: CodeViewerState; onRetry: () => void }) => (
  <section className="code-viewer" aria-label="File">
    <Content view={view} onRetry={onRetry} />
  </section>
);

function Content({ view, onRetry }: { view: CodeViewerState; onRetry: () => void }) {
  switch (view.kind) {
    case "idle":
      return <EmptyState>Select a file to view it.</EmptyState>;
    case "loading":
      return (
        <div className="blank" role="status">
          <span className="mark">
            <Busy className="tone-working" />
          </span>
          <p>Opening {view.name}...</p>
        </div>
      );
    case "error":
      return <FailedState onRetry={onRetry}>{view.message}</FailedState>;
    case "binary":
      return (
        <EmptyState title={view.name}>
          Binary file ({formatWorkspaceFileSize(view.size)}). It cannot be previewed.
        </EmptyState>
      );
    // The kind arrives with the state. No size is compared here, and the limit in the sentence is
    // fixed text.
    case "too-large":
      return (
        <EmptyState title={view.name}>
          This file is too large to preview ({formatWorkspaceFileSize(view.size)}). The limit is 1 MB.
        </EmptyState>
      );
    case "text":
      // The `pre` is keyed by the name, so a file with another name gets a new element, not one
      // that has been scrolled.
      return (
        <>
          <header className="code-viewer-head">
            <span className="cut" title={view.name}>
              <b className="strong">{view.name}</b> - {formatWorkspaceFileSize(view.size)}
            </span>
          </header>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by the keyboard */}
          <pre className="code-source scroll" tabIndex={0} key={view.name}>
            <CodeText text={view.text} />
          </pre>
        </>
      );
  }
}
