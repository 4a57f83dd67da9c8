/*
 * Shows pending approvals and activity as one list that is worked by keyboard, with the chosen
 * entry in a pane beside it or in its place. On each render the entries are sorted into two
 * groups, and their ids in that order drive both the selection and the arrow keys. The chosen id
 * is written to the remembered place, from which the next mount starts. Approvals decided in the
 * detail card are kept here and flow back into the poll and the grouping.
 */
import {
  Bones,
  DetailPane,
  EmptyState,
  focusSoon,
  isComposingKeyEvent,
  ListWithDetail,
  moveSelectionByKey,
  useDetailSelection,
  usePaneLayout,
} from "@core";
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { handQuestionToAgent, ORCHESTRATOR_AGENT_SLUG } from "../../channels";
import { LoadMore } from "../frame";
import { ActivityDetailCard } from "./activity-detail-card";
import { activityPlace } from "./activity-place";
import type { ActivityRecord } from "./activity-record";
import type { ActivityDescription } from "./activity-rules";
import { activityHandoffDraft, type InboxEntry, inboxGroups } from "./inbox-entries";
import { InboxRow, inboxRowId } from "./inbox-row";
import { usePendingApprovalsPoll } from "./use-pending-approvals-poll";

export interface ActivityInboxProps {
  activities: readonly ActivityRecord[];
  approvalsEnabled: boolean;
  /**
   * Together with the watermark this decides which activity stands under "Needs you".
   */
  isMention: (record: ActivityRecord) => boolean;
  /** When the user was here before; null while that is not known. */
  watermark: string | null;
  /**
   * Placeholders appear only while there is no entry at all; approvals that are already there are
   * shown without waiting for the activity.
   */
  loading: boolean;
  /** Null where something else already says why there is nothing. */
  empty: { title: string; body: string } | null;
  hasMore: boolean;
  loadingMore: boolean;
  onLoadMore: () => void;
  describe: (record: ActivityRecord) => ActivityDescription;
  relativeTime: (time: string) => string;
  onOpenSource: (record: ActivityRecord) => void;
}

/** What happened and what waits for the user in one list, with the chosen entry beside it. */
export function ActivityInbox(props: ActivityInboxProps) {
  const { activities, isMention, watermark, loading, empty, describe, relativeTime } = props;
  // Ids of approvals that were decided in this pane. They leave "Needs you" at once, without
  // waiting for the next answer of the poll.
  const [decided, setDecided] = useState<ReadonlySet<string>>(new Set());
  const approvals = usePendingApprovalsPoll(props.approvalsEnabled, decided);
  const page = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const detail = useRef<HTMLElement>(null);
  const layout = usePaneLayout(page);

  const { needsYou, rest } = inboxGroups({ approvals, activities, decided, isMention, watermark });
  // The same order as on the screen. If the two differed, the arrow keys would jump between the
  // groups.
  const entries = [...needsYou, ...rest];
  const ids = entries.map(({ id }) => id);
  // Read once, at the first render. The effect below writes to the same store, and following it
  // here would feed the selection back into itself.
  const [before] = useState(() => activityPlace.getState().selectedId);
  const selection = useDetailSelection(ids, layout, detail, before);
  const { selectedId, select, open, close, showsList, showsDetail } = selection;
  // Undefined when nothing is chosen or no entry has the id; the pane then shows its hint to pick
  // something.
  const selected = entries.find(({ id }) => id === selectedId);
  const verb = selected?.kind === "activity" ? describe(selected.act).verb : "";

  useEffect(() => {
    // A missing selection is not written down. Otherwise the list, still empty on mount, could
    // wipe the remembered entry before it has loaded.
    if (!selectedId) return;
    activityPlace.setState({ selectedId });
    // The row is missing while the list is hidden, and some DOMs, such as jsdom, have no
    // `scrollIntoView`; both cases are passed over.
    document.getElementById(inboxRowId(selectedId))?.scrollIntoView?.({ block: "nearest" });
  }, [selectedId]);

  const goBack = () => {
    close();
    // Where the detail replaces the list, the list is drawn again only after closing. The ref is
    // therefore handed over as a function, to be read later.
    focusSoon(() => list.current);
  };
  // The focus stays on the listbox itself, and `aria-activedescendant` names the chosen row, so
  // this one handler serves every row.
  const onListKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and the arrows belong to it.
    if (isComposingKeyEvent(event.nativeEvent)) return;
    const target = moveSelectionByKey(ids, selectedId, event.key);
    const isOpening = event.key === "Enter" || event.key === " ";
    // Other keys, such as Tab, keep their usual effect.
    if (!target && !isOpening) return;
    // Otherwise the arrows and the space bar would also scroll. Enter without a selection ends
    // here too and does nothing more.
    event.preventDefault();
    // Moving only selects, while Enter or the space bar opens what is selected.
    if (target) select(target);
    else if (selectedId) open(selectedId);
  };
  // A group without entries is dropped together with its heading, so no title stands above a count
  // of 0.
  const groups = [
    { title: "Needs you", entries: needsYou },
    { title: "Everything else", entries: rest },
  ].filter((group) => group.entries.length > 0);

  // The card's key is the entry's id, so it starts with fresh state for each entry. When an id is
  // already in `decided`, `onResolved` returns the same set, which spares React another render;
  // otherwise it makes a new set, because a changed old one would go unnoticed.
  return (
    <ListWithDetail
      ref={page}
      layout={layout}
      list={
        showsList && (
          <>
            {loading && entries.length === 0 && <Bones shape="messages" count={4} label="Loading" />}
            {!loading && entries.length === 0 && empty && <EmptyState title={empty.title}>{empty.body}</EmptyState>}
            {entries.length > 0 && (
              <div className="list-rows scroll">
                <div
                  ref={list}
                  role="listbox"
                  aria-label="Activity"
                  tabIndex={0}
                  aria-activedescendant={selectedId ? inboxRowId(selectedId) : undefined}
                  onKeyDown={onListKey}
                >
                  {groups.map((group) => (
                    <InboxGroup key={group.title} {...group}>
                      {(entry) => (
                        <InboxRow
                          key={entry.id}
                          entry={entry}
                          selected={entry.id === selectedId}
                          describe={describe}
                          relativeTime={relativeTime}
                          onOpen={() => open(entry.id)}
                        />
                      )}
                    </InboxGroup>
                  ))}
                </div>
                {props.hasMore && (
                  <LoadMore loading={props.loadingMore} busyLabel="Loading…" onLoad={props.onLoadMore} />
                )}
              </div>
            )}
          </>
        )
      }
    >
      {showsDetail && (
        <DetailPane
          ref={detail}
          label="Activity detail"
          title={
            selected &&
            (selected.kind === "approval" ? "Approval request" : <span className="activity-verb">{verb}</span>)
          }
          backLabel={layout === "replace" ? "Back to activity" : undefined}
          onBack={goBack}
          empty="Pick something from the list to see the details here."
        >
          {selected && (
            <ActivityDetailCard
              key={selected.id}
              item={selected}
              label={verb}
              relativeTime={relativeTime}
              onResolved={(id) => setDecided((before) => (before.has(id) ? before : new Set([...before, id])))}
              onOpenSource={props.onOpenSource}
              onAsk={() => handQuestionToAgent(ORCHESTRATOR_AGENT_SLUG, activityHandoffDraft(selected))}
            />
          )}
        </DetailPane>
      )}
    </ListWithDetail>
  );
}

interface InboxGroupProps {
  title: string;
  entries: readonly InboxEntry[];
  /**
   * Draws one row. The caller has to give it a key, since the group puts the results straight into
   * its list.
   */
  children: (entry: InboxEntry) => React.ReactNode;
}

function InboxGroup({ title, entries, children }: InboxGroupProps) {
  // Ties the group to its visible title for screen readers. Both groups are on the page together,
  // so the id must differ between them.
  const id = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of options is no fieldset
    <div role="group" aria-labelledby={id}>
      <div className="rule">
        <span id={id}>{title}</span>
        <span role="img" aria-label={`${entries.length} items`}>
          {entries.length}
        </span>
      </div>
      {entries.map(children)}
    </div>
  );
}
