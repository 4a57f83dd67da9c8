/*
 * Joins the tabs, the list of saved items and the detail of the selected one. useLater holds the
 * items and sends the changes; the selection holds only an id, and the selected item is looked up
 * in the current list at each render. Moving or removing the selected item first passes the
 * selection to a neighbour and then changes the list. The detail is keyed by item id, so another
 * item starts with a fresh note field.
 */
import {
  Banner,
  Bones,
  DetailPane,
  EmptyState,
  FailedState,
  focusSoon,
  isComposingKeyEvent,
  ListWithDetail,
  moveSelectionByKey,
  openPlace,
  type SavedItem,
  TabPanel,
  Tabs,
  useDetailSelection,
  usePaneLayout,
} from "@core";
import { type KeyboardEvent, useRef } from "react";
import { handQuestionToAgent, ORCHESTRATOR_AGENT_SLUG } from "../../channels";
import { LoadMore } from "../frame";
import { LaterItemDetail } from "./later-item-detail";
import { LaterRow, laterRowId } from "./later-row";
import { LATER_TABS, laterHandoffDraft, laterTab, neighbourOf } from "./later-texts";
import { SAVED_KIND } from "./saved-kind";
import { useLater } from "./use-later";
import "./later.css";

/** The messages, runs and approvals that the user has put aside. */
export function LaterPage() {
  const later = useLater();
  const page = useRef<HTMLDivElement>(null);
  const detail = useRef<HTMLElement>(null);
  const layout = usePaneLayout(page);
  const { items, status } = later;
  const ids = items.map(({ id }) => id);
  const selection = useDetailSelection(ids, layout, detail);
  // Undefined once the item has left the list, even if the selection still names it.
  const selected = items.find(({ id }) => id === selection.selectedId);
  // The row that takes Tab: the selected one, else the first, and none in an empty list.
  const tabStop = selected?.id ?? ids[0];

  // The row is looked up inside the callback rather than now, since closing the detail may be what
  // brings the list back on screen.
  const focusRow = (id: string | undefined) => focusSoon(() => (id ? document.getElementById(laterRowId(id)) : null));
  const goBack = () => {
    selection.close();
    focusRow(tabStop);
  };
  // Uses the items of this render, which still hold the entry, to find who takes its place. With
  // one entry left that is null; a selection elsewhere stays as it is.
  const passOn = (item: SavedItem) => {
    if (item.id === selection.selectedId) selection.select(neighbourOf(items, item.id));
  };
  const handOff = (item: SavedItem) => handQuestionToAgent(ORCHESTRATOR_AGENT_SLUG, laterHandoffDraft(item));
  const jump = ({ ref: { channelSlug, messageId } }: SavedItem) => {
    if (channelSlug) openPlace({ kind: "channel", slug: channelSlug, messageId });
  };
  const onRowKey = (event: KeyboardEvent, item: SavedItem) => {
    if (isComposingKeyEvent(event.nativeEvent)) return;
    const target = moveSelectionByKey(ids, item.id, event.key);
    if (!target) return;
    event.preventDefault();
    selection.select(target);
    const row = document.getElementById(laterRowId(target));
    row?.scrollIntoView?.({ block: "nearest" });
    // scrollIntoView has already moved the list as little as needed, so focus must not scroll it
    // again.
    row?.focus({ preventScroll: true });
  };

  return (
    <ListWithDetail
      ref={page}
      layout={layout}
      list={
        selection.showsList && (
          <>
            <Tabs
              id="later"
              label="Later"
              tabs={LATER_TABS}
              value={status}
              onChange={(next) => {
                // The selected id belongs to the old tab, so the selection is dropped before the
                // new tab is chosen.
                selection.select(null);
                selection.close();
                later.choose(next);
              }}
            />
            {later.banner && <Banner tone="danger">{later.banner}</Banner>}
            <TabPanel id="later" value={status} className="list-rows scroll">
              <LaterList later={later}>
                <ul aria-label={laterTab(status).label}>
                  {items.map((item) => (
                    <LaterRow
                      key={item.id}
                      item={item}
                      selected={item.id === selected?.id}
                      inTabOrder={item.id === tabStop}
                      onOpen={() => selection.open(item.id)}
                      onKeyDown={(event) => onRowKey(event, item)}
                      onHandOff={() => handOff(item)}
                    />
                  ))}
                </ul>
              </LaterList>
            </TabPanel>
          </>
        )
      }
    >
      {(selection.showsDetail || selected) && (
        <DetailPane
          ref={detail}
          label="Saved item detail"
          title={selected && SAVED_KIND[selected.kind].label}
          backLabel={layout === "replace" ? "Back to Later" : undefined}
          onBack={goBack}
          hidden={!selection.showsDetail}
          empty="Pick something from the list to see it here."
        >
          {selected && (
            <LaterItemDetail
              key={selected.id}
              item={selected}
              onMove={(to) => {
                passOn(selected);
                void later.move(selected, to);
              }}
              onRemove={() => {
                passOn(selected);
                void later.remove(selected);
              }}
              onNote={(note) => later.note(selected, note)}
              onHandOff={() => handOff(selected)}
              onJump={() => jump(selected)}
              onOpenRun={() => openPlace({ kind: "run", id: selected.ref.traceId })}
            />
          )}
        </DetailPane>
      )}
    </ListWithDetail>
  );
}

/** The four states of a tab. */
function LaterList({ later, children }: { later: ReturnType<typeof useLater>; children: React.ReactNode }) {
  const { items, loading, error, hasMore, loadingMore, next, status } = later;
  // Checked before the error and the list, so no rows show while the first page loads.
  if (loading) return <Bones shape="messages" label="Loading" />;
  if (error) {
    return (
      <FailedState retryLabel="Try again" onRetry={() => void later.reload()}>
        <b className="strong">Could not load Later</b>
        <br />
        {error}
      </FailedState>
    );
  }
  // An empty page with a cursor is not an empty tab, so the empty text waits until next is null.
  const { empty } = laterTab(status);
  return (
    <>
      {items.length > 0 && children}
      {items.length === 0 && next === null && <EmptyState title={empty.title}>{empty.body}</EmptyState>}
      {hasMore && <LoadMore loading={loadingMore} onLoad={() => void later.loadMore()} />}
    </>
  );
}
