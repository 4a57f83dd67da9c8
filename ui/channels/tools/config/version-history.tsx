/*
 * Lists the versions of a file in a side panel and, where allowed, offers to roll back to one. The
 * key of the load contains the current version, so a save elsewhere on the screen leads to a fresh
 * list. A rollback runs as a write under the id of its version, and the owner hears of it through
 * `onRestored`.
 */
import { Button, FieldNote, ListStates, SHORT_DAY, takeLostFocus, timeText, useLoaded, useWrites } from "@core";
import { type ConfigPlace, loadConfigHistory, restoreConfigVersion } from "./config-files";

export interface VersionHistoryProps {
  place: ConfigPlace;
  /** The current one. A new one is listed at once. */
  version: number | undefined;
  /**
   * When false, the list is only for reading: no line has a button.
   */
  canRestore: boolean;
  onRestored: () => void;
  onClose: () => void;
}

/** The versions of a file, beside it. */
export function VersionHistory({ place, version: current, canRestore, onRestored, onClose }: VersionHistoryProps) {
  const loaded = useLoaded({ ...place, current }, loadConfigHistory, { owner: place });
  // `running(id)` marks the pressed button as busy, and `running()` without an id tells of any
  // write, which disables the other buttons. So one rollback goes at a time.
  const { error, running, write } = useWrites();
  return (
    <aside
      ref={takeLostFocus}
      tabIndex={-1}
      className="config-history"
      aria-label="Version History"
      onKeyDown={(event) => {
        // Escape closes just this panel: it goes no further, so a handler around the panel does
        // not act on it as well.
        if (event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        onClose();
      }}
    >
      <div className="rule">
        <h2>Version History</h2>
      </div>
      {error && <FieldNote error>{error}</FieldNote>}
      <ListStates
        loaded={loaded}
        isEmpty={loaded.value?.length === 0}
        empty={<p className="meta">No version history yet.</p>}
      >
        <ul>
          {loaded.value?.map(({ id, version, change_summary: summary, updated_by_type: by, created_at: at }) => (
            <li key={id} className="item config-version">
              <span className="mark meta mono">v{version}</span>
              <span className="item-body">
                <b className="item-title">{summary || "No description"}</b>
                <span className="meta">{`${by} · ${timeText(SHORT_DAY, at)}`}</span>
              </span>
              {canRestore && (
                <Button
                  kind="quiet"
                  small
                  flush="end"
                  busy={running(id)}
                  disabled={running() && !running(id)}
                  onClick={() => void write(id, () => restoreConfigVersion(place, version), onRestored)}
                >
                  Rollback
                </Button>
              )}
            </li>
          ))}
        </ul>
      </ListStates>
    </aside>
  );
}
