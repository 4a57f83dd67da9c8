/*
 * Puts a line for loading, failure or emptiness above the rows that are passed in.
 */
import { Busy } from "@core";
import type { ReactNode } from "react";

export interface LoadedRowsProps {
  /**
   * Loading and error are tested separately, and the children are drawn in either case, so rows
   * that are already there stay visible during a reload or after a failed one.
   */
  loaded: { error: string | null; loading: boolean; reload: () => unknown };
  /**
   * When left out, no note about emptiness appears.
   */
  isEmpty?: boolean;
  empty?: string;
  children: ReactNode;
}

/** The states of a short list in the sidebar, each in one line. */
export const LoadedRows = ({ loaded, isEmpty, empty, children }: LoadedRowsProps) => (
  <>
    {loaded.loading && (
      <p className="row faint">
        <span className="mark">
          <Busy />
        </span>
        Loading...
      </p>
    )}
    {loaded.error && (
      <button type="button" className="row tone-danger" title={loaded.error} onClick={() => loaded.reload()}>
        <span className="mark" />
        <span className="grow cut">{loaded.error}</span>
        <span className="strong">Retry</span>
      </button>
    )}
    {isEmpty && !loaded.loading && !loaded.error && (
      <p className="row faint">
        <span className="mark" />
        {empty}
      </p>
    )}
    {children}
  </>
);
