/*
 * Draws a list as an editable table and owns the screen state around it: which cell is open,
 * whether a column is being added, and whether the new item was begun here. Items are filtered,
 * sorted and grouped, held still while somebody edits or presses, and then flattened into lines
 * for the grid. Cell edits go through `typed`, while new columns and new items share one write
 * helper, whose error appears in the banner. The callbacks handed to the rows stay the same
 * objects between renders as far as possible and read changing values through a ref.
 */
import { Banner, Bones, Button, type FocusHeir, Icon, ListStates, useKeptFocus, useLatest, useWrites } from "@core";
import { Plus } from "lucide-react";
import { useDeferredValue, useMemo, useState } from "react";
import { AddItem } from "../../frame";
import { useListItems, useNewItem } from "../items";
import type { ListViewProps } from "../list-view-props";
import { addColumn, addItem, type ListColumn, type ListPlace, withRecord } from "../record";
import { AddColumnBar } from "./add-column-bar";
import { ArrangeBar } from "./arrange-bar";
import { deriveListRows } from "./derive-list-rows";
import { toggleSortLevel } from "./list-arrangement";
import { ListGrid } from "./list-grid";
import type { RowActs } from "./list-rows";
import { NewItemRow } from "./new-item-row";
import { useAiRuns } from "./use-ai-runs";
import { type ActiveView, useListArrangement } from "./use-list-arrangement";
import { usePress, useStillRows, useTableLines } from "./use-table-lines";
import "./table.css";

export interface ListTableViewProps extends ListViewProps, ActiveView {
  /**
   * Gets the whole new array of columns, not just the added one.
   */
  onColumnsChange: (columns: ListColumn[]) => void;
}

/** After a new item is written, the keyboard goes on at the way to the next one. */
const nextItem: FocusHeir = ([around]) =>
  around?.matches("tbody") ? around.closest(".list-table")?.querySelector<HTMLElement>(".list-foot button") : null;

/** A list as a table, whose cells are changed in place. */
export function ListTableView(props: ListTableViewProps) {
  const { channelSlug, list, columns, members, onColumnsChange } = props;
  // Built from the two ids and not from `list`, so a new list object with the same id leaves
  // everything that depends on the place alone.
  const place = useMemo((): ListPlace => ({ channelSlug, listId: list.id }), [channelSlug, list.id]);
  const { items, loaded, typed, setCompleted, remove } = useListItems(place);
  const writes = useWrites();
  const arrangement = useListArrangement(place, columns, writes, props);
  const { hiddenColumns, sort, groupBy } = arrangement.state;
  // What is typed into a filter shows at once, whatever a long list takes.
  const filters = useDeferredValue(arrangement.state.filters);
  const { runs, runAiCellForItem } = useAiRuns(place, columns);
  // One cell at most is open, and opening another replaces it. While this is set, the rows are
  // also held still.
  const [open, setOpen] = useState<{ itemId: string; columnId: string } | null>(null);
  const [isAddingColumn, setAddingColumn] = useState(false);
  const region = useKeptFocus<HTMLDivElement>(nextItem);

  // While a filter is being typed, the first render still has the old `filters` and reuses the
  // former rows; the costly work follows in a deferred render.
  const derived = useMemo(
    () => deriveListRows(items, filters, sort, groupBy, columns, members),
    [items, filters, sort, groupBy, columns, members],
  );
  const { isPressed, press } = usePress();
  // A saved cell may give its row another place in the sort. The row moves only once no cell is
  // open and the press has ended, so that a click lands on the line where it began.
  const rows = useStillRows(derived, items, open !== null || isPressed);
  const { lines, toggleGroup } = useTableLines(rows);
  // Only the display leaves hidden columns out. `deriveListRows` above gets the full `columns`, so
  // a sort, filter or group can still find a hidden one.
  const shownColumns = useMemo(() => columns.filter(({ id }) => !hiddenColumns.includes(id)), [columns, hiddenColumns]);

  // Keeps `columns` and the run function out of the dependencies of `acts`, which would otherwise
  // be rebuilt with each change of them.
  const latest = useLatest({ columns, runAiCellForItem });
  const acts = useMemo((): RowActs => {
    const endCell: RowActs["endCell"] = (itemId, column, change) => {
      // Closes only the cell that has ended. If a press in cell B opens it before the end of cell
      // A is reported, `now` already names B and stays as it is.
      setOpen((now) => (now?.itemId === itemId && now.columnId === column.id ? null : now));
      // Settles what `typeInCell` has kept for this cell: a change is saved, and without one the
      // kept text is dropped.
      if (change) typed.save(itemId, column.id, change);
      else typed.drop(itemId, column.id);
    };
    return {
      endCell,
      openCell: (item, column) => setOpen({ itemId: item.id, columnId: column.id }),
      typeInCell: (itemId, column, written) => typed.keep(itemId, column.id, written),
      complete: setCompleted,
      remove,
      // The promise can be let go, because the run catches its own failure and shows it through
      // `runs`.
      runAi: (item, column) => void latest.current.runAiCellForItem(item, column),
    };
  }, [typed, setCompleted, remove]);

  // The bar closes only where the stored column comes back, so after a failed write it is still
  // open beside the error.
  const createColumn = (name: string, type: string, options?: object) =>
    void writes.write(
      "create column",
      () => addColumn(place, name, type, options),
      (column) => {
        // Reads the columns when the answer arrives, not when the write began, so that a column
        // added in the meantime is kept.
        onColumnsChange(withRecord(latest.current.columns, column));
        setAddingColumn(false);
      },
    );

  const { draft, setDraft, endDraft } = useNewItem(place);
  /** An item that was left unfinished waits without asking for attention. */
  const [isBegunHere, setBegunHere] = useState(false);
  const beginItem = () => {
    setBegunHere(true);
    // An empty object is enough to show the new row, since `draft` is tested for truth; null is
    // what hides it.
    setDraft({});
  };
  const saveDraft = () => {
    // Counts the keys and not their values: `{}`, as it is right after "New item", is not sent,
    // while a draft with one key is.
    if (!draft || Object.keys(draft).length === 0) return;
    void writes.write(
      "create item",
      () => addItem(place, draft),
      (item) => {
        // At once: whoever comes back to a slow list would find the words still there, and send them again.
        endDraft(draft);
        // Puts the stored item among the known ones before the reload answers, so that it does not
        // vanish between the end of the draft and the new data. If the answer held no item, the
        // reload alone brings it.
        if (item) loaded.change((known) => withRecord(known, item));
        void loaded.reload({ quiet: true });
      },
    );
  };

  return (
    <>
      {writes.error && (
        <Banner tone="danger" onDismiss={writes.clearError}>
          {writes.error}
        </Banner>
      )}
      <ListStates
        loaded={loaded}
        isEmpty={false}
        empty={null}
        bones={<Bones shape="table" columns={shownColumns.map(({ name }) => name)} label="Loading items..." />}
      >
        <ArrangeBar {...arrangement} columns={columns} />
        <div ref={region} className="scroll" onPointerDownCapture={press}>
          <ListGrid
            label={list.name}
            lines={lines}
            columns={shownColumns}
            members={members}
            hasCheckMarks={list.todoMode}
            sort={sort}
            onSort={(columnId, withShift) => arrangement.change({ sort: toggleSortLevel(sort, columnId, withShift) })}
            onToggleGroup={toggleGroup}
            onAddColumn={isAddingColumn ? undefined : () => setAddingColumn(true)}
            open={open}
            runs={runs}
            acts={acts}
            lastLine={
              draft && (
                <NewItemRow
                  columns={shownColumns}
                  members={members}
                  draft={draft}
                  takesFocus={isBegunHere}
                  onChange={(columnId, value) => setDraft({ ...draft, [columnId]: value })}
                  onSave={saveDraft}
                />
              )
            }
            foot={
              <>
                {draft ? (
                  <AddItem
                    onSubmit={(event) => {
                      // Without this the browser would submit the form itself and load the page
                      // anew.
                      event.preventDefault();
                      // The same way as Enter in the new row, so an empty draft is held back here
                      // too.
                      saveDraft();
                    }}
                  >
                    <Button small kind="primary" type="submit" busy={writes.running("create item")}>
                      Save
                    </Button>
                    <Button small kind="quiet" onClick={() => setDraft(null)}>
                      Cancel
                    </Button>
                  </AddItem>
                ) : (
                  <button type="button" className="row" onClick={beginItem}>
                    <Icon icon={Plus} />
                    New item
                  </button>
                )}
                {isAddingColumn && (
                  <AddColumnBar
                    isBusy={writes.running("create column")}
                    onAdd={createColumn}
                    onCancel={() => setAddingColumn(false)}
                  />
                )}
              </>
            }
          />
        </div>
      </ListStates>
    </>
  );
}
