import { Checkbox, Icon, IconButton, isComposingKeyEvent, mergeClassNames } from "@core";
import { ChevronDown, ChevronRight, X } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, memo } from "react";
import type { ChannelMember } from "../../../record";
import { ByAgent, ListCellView } from "../cells";
import type { WrittenValue } from "../items";
import { inALine, isByAgent, type ListColumn, type ListItem } from "../record";
import { OpenCell } from "./editable-cell";
import { type AiRuns, runKey } from "./use-ai-runs";

/** What a row can do. The functions stay the same while the table lives, so that only changed rows are drawn anew. */
export interface RowActs {
  openCell: (item: ListItem, column: ListColumn) => void;
  typeInCell: (itemId: string, column: ListColumn, typed: WrittenValue) => void;
  endCell: (itemId: string, column: ListColumn, change?: WrittenValue) => void;
  complete: (itemId: string, completed: boolean) => void;
  remove: (itemId: string) => void;
  runAi: (item: ListItem, column: ListColumn) => void;
}

export interface ItemRowProps {
  item: ListItem;
  index: number;
  columns: readonly ListColumn[];
  members: readonly ChannelMember[];
  hasCheckMarks: boolean;
  /** The column whose cell is being changed. */
  openColumn: string | undefined;
  runs: AiRuns;
  acts: RowActs;
}

const CONTROLS = "button, a, input, select, textarea, label";

export const ItemRow = memo(function ItemRow(props: ItemRowProps) {
  const { item, index, columns, members, hasCheckMarks, openColumn, runs, acts } = props;
  return (
    <tr data-row={index} aria-rowindex={index + 2}>
      <td className="lead">
        {hasCheckMarks && (
          <Checkbox aria-label="Done" checked={item.completed} onChange={(done) => acts.complete(item.id, done)} />
        )}
      </td>
      {columns.map((column) => (
        <ItemCell key={column.id} {...{ item, column, members, runs, acts }} isOpen={openColumn === column.id} />
      ))}
      <td className="list-tail" colSpan={2}>
        <IconButton
          icon={X}
          label="Delete item"
          // One for each row: a tooltip of the kit's would cost as much as the rest of it.
          tooltip={false}
          title="Delete item"
          // The second press of a double click would meet the next row.
          onClick={({ detail }) => detail < 2 && acts.remove(item.id)}
          // So would a key that is held down: the next row has the focus by then.
          onKeyDown={(event) => event.repeat && event.key === "Enter" && event.preventDefault()}
        />
      </td>
    </tr>
  );
});

interface ItemCellProps extends Pick<ItemRowProps, "item" | "members" | "runs" | "acts"> {
  column: ListColumn;
  isOpen: boolean;
}

function ItemCell({ item, column, members, runs, acts, isOpen }: ItemCellProps) {
  const value = item.fieldValues[column.id];
  const isFilledByAgent = column.type === "ai";
  const open = () => acts.openCell(item, column);
  const press = ({ target, currentTarget }: MouseEvent) => {
    // A link in the cell leads to its own place.
    const isControl = target !== currentTarget && target instanceof Element && target.closest(CONTROLS);
    if (!isOpen && !isControl) open();
  };
  const type = (event: KeyboardEvent) => {
    const isOwn = event.target === event.currentTarget && !isOpen && !isComposingKeyEvent(event.nativeEvent);
    if (!isOwn || !["Enter", "F2"].includes(event.key)) return;
    event.preventDefault();
    open();
  };
  const cell = {
    className: mergeClassNames(column.type === "number" && "n", column.isPrimary && "list-name", isOpen && "open"),
    // The cell of an agent takes the focus of its button, which goes while it runs.
    ...(isFilledByAgent ? { tabIndex: -1 } : { tabIndex: isOpen ? -1 : 0, onClick: press, onKeyDown: type }),
  };
  const shown = isOpen ? (
    <OpenCell
      {...{ column, value, members }}
      onType={(typed) => acts.typeInCell(item.id, column, typed)}
      onEnd={(change) => acts.endCell(item.id, column, change)}
    />
  ) : (
    <span className="list-value">
      <ListCellView
        column={column}
        value={value}
        members={members}
        run={
          isFilledByAgent ? { start: () => acts.runAi(item, column), state: runs.get(runKey(item, column)) } : undefined
        }
      />
      {column.isPrimary && isByAgent(item) && <ByAgent />}
    </span>
  );
  return column.isPrimary ? (
    <th scope="row" {...cell}>
      {shown}
    </th>
  ) : (
    <td {...cell}>{shown}</td>
  );
}

export interface GroupRowProps {
  index: number;
  label: string;
  count: number;
  isOpen: boolean;
  /** How many cells lie beside the one in the gutter. */
  width: number;
  onToggle: (label: string) => void;
}

export const GroupRow = memo(function GroupRow({ index, label, count, isOpen, width, onToggle }: GroupRowProps) {
  const name = inALine(label);
  return (
    <tr data-row={index} aria-rowindex={index + 2} className="list-group" onClick={() => onToggle(label)}>
      <td className="lead">
        <button type="button" className="icon-btn" aria-expanded={isOpen} aria-label={name}>
          <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
        </button>
      </td>
      <th colSpan={width} scope="rowgroup">
        <span className="strong">{name}</span> <span className="faint">· {count}</span>
      </th>
    </tr>
  );
});
