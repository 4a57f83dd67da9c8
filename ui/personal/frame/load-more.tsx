/*
 * Shows a button that asks its owner for more; during loading it is busy and aria-disabled, but
 * onClick stays attached.
 */
import { Button } from "@core";

export interface LoadMoreProps {
  loading: boolean;
  busyLabel?: string;
  onLoad: () => void;
}

/** Ends a list of which there is more. */
export const LoadMore = ({ loading, busyLabel = "Loading...", onLoad }: LoadMoreProps) => (
  <Button
    kind="quiet"
    className="load-more"
    busy={loading}
    busyLabel={busyLabel}
    aria-disabled={loading || undefined}
    onClick={onLoad}
  >
    Load more
  </Button>
);
