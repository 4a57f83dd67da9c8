/*
 * Shows one open list: a head with the view switch, the trigger, the columns button and delete,
 * and below it the items in the chosen view. The detail is not held as state here; changes to the
 * columns and the trigger go through one function that updates the shared LIST_DETAIL entry for
 * this channel and list. The chosen view, the table's active saved view and whether the columns
 * dialog is open are local state. A failed delete and a failed reload share one banner, in which
 * the delete comes first.
 */
import { Banner, Button, changeShared, type FocusHeir, Segmented, useKeptFocus, useWrites } from "@core";
import { type ComponentType, type MouseEvent, useCallback, useState } from "react";
import type { ChannelMember } from "../../../record";
import { ToolHead, ToolPage } from "../../frame";
import { ListBoardView } from "../board/list-board-view";
import { ListCalendarView } from "../calendar/list-calendar-view";
import { ListGalleryView } from "../gallery/list-gallery-view";
import { ListGanttView } from "../gantt/list-gantt-view";
import { ChangeNotes } from "../items";
import type { ListViewProps } from "../list-view-props";
import { deleteList, LIST_DETAIL, type ListColumn, type ListDetail, type ListPlace } from "../record";
import { ListTableView } from "../table/list-table-view";
import type { ActiveView } from "../table/use-list-arrangement";
import { ListTrigger } from "./list-trigger";
import { ManageListColumnsDialog } from "./manage-list-columns-dialog";
import "./tab.css";

/**
 * Gives both the order of the switch and the type ListViewMode, so a new entry does not compile
 * until OTHER_VIEWS has a component for it.
 */
const VIEWS = [
  { value: "table", label: "Table" },
  { value: "board", label: "Board" },
  { value: "calendar", label: "Calendar" },
  { value: "gallery", label: "Gallery" },
  { value: "gantt", label: "Gantt" },
] as const;

export type ListViewMode = (typeof VIEWS)[number]["value"];

/**
 * The table is left out because it takes more than ListViewProps: the change of columns and the
 * active view.
 */
const OTHER_VIEWS: Readonly<Record<Exclude<ListViewMode, "table">, ComponentType<ListViewProps>>> = {
  board: ListBoardView,
  calendar: ListCalendarView,
  gallery: ListGalleryView,
  gantt: ListGanttView,
};

const DOUBLE_CLICK_MS = 500;

/** After a note above the items is gone, the keyboard goes on at the first of them. */
const firstItem: FocusHeir = ([around]) =>
  around?.classList.contains("open-list") ? around.querySelector<HTMLElement>('.scroll [tabindex="0"]') : null;

export interface OpenListProps extends ListPlace {
  detail: ListDetail;
  members: readonly ChannelMember[];
  currentUserId: string;
  /** Why it could not be loaded anew. */
  error: string | null;
  onClose: () => void;
}

/** One list, in one of its views. */
export function OpenList(props: OpenListProps) {
  const { channelSlug, listId, detail, members, currentUserId, error, onClose } = props;
  const { list, columns } = detail;
  // Read once, when the list is opened. A defaultView of "gantt" starts on Gantt, one that is not
  // in VIEWS starts on the table, and a later change of the default does not switch the view.
  const [mode, setMode] = useState<ListViewMode>(
    () => VIEWS.find(({ value }) => value === list.defaultView)?.value ?? "table",
  );
  // Held here and not in the table, which is unmounted while another view shows, so the active
  // view is still known on the way back.
  const [activeView, setActiveView] = useState<ActiveView["activeView"]>();
  const [managesColumns, setManagesColumns] = useState(false);
  const writes = useWrites();
  const page = useKeptFocus<HTMLDivElement>(firstItem);
  // Takes a function of the known detail and not a finished one, so a new trigger and new columns
  // that arrive close together each replace their own part and keep the other. It stays the same
  // function until the channel or the list changes, and changeColumns with it.
  const change = useCallback(
    (update: (known: ListDetail) => ListDetail) => changeShared(LIST_DETAIL, { channelSlug, listId }, update),
    [channelSlug, listId],
  );
  const changeColumns = useCallback(
    (changed: ListColumn[]) => change((known) => ({ ...known, columns: changed })),
    [change],
  );
  const view: ListViewProps = { channelSlug, list, columns, members, currentUserId };
  const OtherView = mode === "table" ? null : OTHER_VIEWS[mode];
  // Once it is deleted it can't be loaded anew, which is no news to whoever deletes it.
  const problem = writes.error ?? (writes.running("delete") ? null : error);
  // The initializer runs once and so keeps the time of the first render; a plain call in the body
  // would move it on with each render.
  const [openedAt] = useState(() => performance.now());
  /** Who opens a list by a double click must not change what comes up under the pointer. */
  const ignoreLateClick = (event: MouseEvent) => {
    // The second press of a double click has a detail of 2: 200 ms after opening it is swallowed,
    // at 700 ms it goes through, and so does a single click at any time. As this runs in the
    // capture phase, the event is stopped before the buttons within the page get it.
    if (event.detail < 2 || performance.now() - openedAt > DOUBLE_CLICK_MS) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <ToolPage ref={page} className="open-list" onClickCapture={ignoreLateClick}>
      <ToolHead title={`${list.icon} ${list.name}`.trim()} back={{ label: "Lists", onClick: onClose }}>
        <span className="meta grow">{`${list.itemCount} items`}</span>
        <Segmented quiet label="View" options={VIEWS} value={mode} onChange={setMode} />
        <ListTrigger
          place={{ channelSlug, listId }}
          list={list}
          members={members}
          onChange={(triggerAgentId) => change((known) => ({ ...known, list: { ...known.list, triggerAgentId } }))}
        />
        <Button kind="quiet" small onClick={() => setManagesColumns(true)}>
          Columns
        </Button>
        <Button
          kind="quiet"
          small
          className="danger"
          busy={writes.running("delete")}
          onClick={() => void writes.write("delete", () => deleteList({ channelSlug, listId }), onClose)}
        >
          Delete
        </Button>
      </ToolHead>
      {problem && (
        <Banner tone="danger" onDismiss={writes.error ? writes.clearError : undefined}>
          {problem}
        </Banner>
      )}
      <ChangeNotes channelSlug={channelSlug} listId={listId} members={members} />
      {OtherView ? (
        <OtherView {...view} />
      ) : (
        <ListTableView {...view} onColumnsChange={changeColumns} activeView={activeView} onActiveView={setActiveView} />
      )}
      {managesColumns && (
        <ManageListColumnsDialog
          channelSlug={channelSlug}
          listId={listId}
          columns={columns}
          onColumnsChange={changeColumns}
          onClose={() => setManagesColumns(false)}
        />
      )}
    </ToolPage>
  );
}
