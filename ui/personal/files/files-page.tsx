/*
 * Shows the user's files as a searchable list beside a detail pane, or one in place of the other
 * when the layout is "replace". Search text and kind decide which list is loaded, and the
 * selection is kept as an id that is looked up among the loaded items. Selecting, going back and a
 * failed question all work through that id and the shared `askError`. Focus is moved by hand where
 * the list and the detail take each other's place.
 */
import {
  Chip,
  DetailPane,
  EmptyState,
  focusSoon,
  ListWithDetail,
  openPlace,
  useMyAgents,
  usePages,
  usePaneLayout,
} from "@core";
import { useRef, useState } from "react";
import { FindBar, ListLoading, LoadMore, PersonalScreen, SEARCH_PAUSE_MS } from "../frame";
import { type ArtifactKind, FILE_TYPE_FILTERS } from "./artifact-kinds";
import { type ArtifactSummary, listArtifacts } from "./artifact-list";
import { FileDetail } from "./file-detail";
import { FileRow, fileRowId } from "./file-row";
import { askAboutFile } from "./file-texts";
import "./files.css";

/** What the user's agents have made in their runs. */
export function FilesPage() {
  const [search, setSearch] = useState("");
  const [kind, setKind] = useState<ArtifactKind | "">("");
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Without the list, questions go to the orchestrator.
  const agents = useMyAgents();
  const [askError, setAskError] = useState<string | null>(null);
  const page = useRef<HTMLDivElement>(null);
  const detail = useRef<HTMLElement>(null);
  const layout = usePaneLayout(page);
  // An empty kind stands for "All". It is passed on as it is, because the query check treats it as
  // not given.
  const files = usePages(
    { search, kind },
    {
      async load(wanted, cursor) {
        const { artifacts, nextCursor } = await listArtifacts({ q: wanted.search, kind: wanted.kind, cursor });
        return { items: artifacts, next: nextCursor };
      },
      failure: "Could not load files.",
      moreFailure: "Could not load more.",
      delay: search ? SEARCH_PAUSE_MS : 0,
    },
  );
  const { items, loading, loadingMore, reload } = files;
  const error = files.error ?? files.moreError;
  // Looked up on each render, so a file that a new search leaves out is no longer shown as
  // selected, though its id is kept and it is selected again if it returns.
  const selected = items.find(({ id }) => id === selectedId);
  // Needs a found file as well as the layout; otherwise the list would give way to an empty pane.
  const isReplaced = layout === "replace" && selected !== undefined;

  const openRun = ({ traceId }: ArtifactSummary) => {
    if (traceId) openPlace({ kind: "run", id: traceId });
  };
  const ask = (file: ArtifactSummary) => {
    setAskError(null);
    // The error is shown only in the detail pane, so a failure selects the file to make the
    // message visible. `select` is not used for this, as it would clear the error and may move the
    // focus.
    if (askAboutFile(file, agents)) return;
    setSelectedId(file.id);
    setAskError("Could not open the chat. Try again.");
  };
  const select = (id: string) => {
    setSelectedId(id);
    // The error belongs to the file that was asked about and must not appear under another one.
    setAskError(null);
    // In this layout the pane is not mounted until the next render, so the ref is read through a
    // function later, not now.
    if (layout === "replace") focusSoon(() => detail.current);
  };
  const goBack = () => {
    // In the split layout the selection stays and only the focus returns to the row.
    if (layout === "replace") setSelectedId(null);
    // `selectedId` is still the old id here, since the setter above affects only the next render.
    // The row is looked up late because the list may have to be mounted again first.
    if (selectedId) focusSoon(() => document.getElementById(fileRowId(selectedId)));
  };

  return (
    <ListWithDetail
      ref={page}
      layout={layout}
      className="files"
      listLabel="Browse files"
      list={
        !isReplaced && (
          <>
            <FindBar
              label="Search files"
              placeholder="Search files by title"
              search={search}
              onSearch={setSearch}
              reload={reload}
              error={error}
            >
              {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as these rows */}
              <div className="file-kinds" role="group" aria-label="Filter by type">
                {FILE_TYPE_FILTERS.map(({ value, label }) => (
                  <Chip key={value} pressed={value === kind} onChange={() => setKind(value)}>
                    {label}
                  </Chip>
                ))}
              </div>
            </FindBar>
            <div className="list-rows scroll">
              {loading && <ListLoading text="Loading files..." hasRows={items.length > 0} bones="messages" />}
              {!loading && !error && items.length === 0 && <NoFiles isNarrowed={Boolean(search.trim() || kind)} />}
              <ul aria-label="Files" aria-busy={loading}>
                {items.map((file) => (
                  <FileRow
                    key={file.id}
                    file={file}
                    selected={file === selected}
                    onSelect={() => select(file.id)}
                    onOpenRun={() => openRun(file)}
                    onAsk={() => ask(file)}
                  />
                ))}
              </ul>
              {files.hasMore && <LoadMore loading={loadingMore} onLoad={() => void files.loadMore()} />}
            </div>
          </>
        )
      }
    >
      {(layout === "split" || isReplaced) && (
        <DetailPane
          ref={detail}
          label="File detail"
          title={selected?.title}
          backLabel={isReplaced ? "Back to files" : undefined}
          onBack={goBack}
          emptyTitle="Select a file"
          empty="Pick a file to see the run that produced it, then open the run or ask an agent about it."
        >
          {selected && (
            <FileDetail
              file={selected}
              askError={askError}
              onOpenRun={() => openRun(selected)}
              onAsk={() => ask(selected)}
            />
          )}
        </DetailPane>
      )}
    </ListWithDetail>
  );
}

/**
 * Tells a search or filter without results from a user who has no files, as only the first can be
 * helped by changing the search.
 */
const NoFiles = ({ isNarrowed }: { isNarrowed: boolean }) =>
  isNarrowed ? (
    <EmptyState title="Nothing matches">Try a different word or clear the filter.</EmptyState>
  ) : (
    <EmptyState title="No files yet">Files that your agents produce in runs show up here.</EmptyState>
  );

export const FilesHost = () => (
  <PersonalScreen name="files-host" title="Files">
    <FilesPage />
  </PersonalScreen>
);
