/*
 * Draws the table row in which a new item is written, with an editor for each column that no agent
 * fills. It holds no state: a change goes up through `onChange` and comes back in `draft`.
 */
import { isComposingKeyEvent, mergeClassNames } from "@core";
import type { ChannelMember } from "../../../record";
import { ListCellEditor } from "../cells";
import type { ListColumn, ListItem } from "../record";

export interface NewItemRowProps {
  columns: readonly ListColumn[];
  members: readonly ChannelMember[];
  draft: ListItem["fieldValues"];
  takesFocus: boolean;
  onChange: (columnId: string, value: unknown) => void;
  onSave: () => void;
}

/** The line in which a new item is written. */
export function NewItemRow({ columns, members, draft, takesFocus, onChange, onSave }: NewItemRowProps) {
  // The column whose editor may take the focus: the primary one, or else the first that is not an
  // AI column. With AI columns alone, nothing is focused.
  const first = columns.find(({ isPrimary }) => isPrimary) ?? columns.find(({ type }) => type !== "ai");
  return (
    <tr
      className="list-new"
      onKeyDown={(event) => {
        // Enter in a select, a text area or a button keeps its own meaning there.
        const isField = event.target instanceof HTMLInputElement && event.target.type !== "checkbox";
        // While an input method is composing, Enter accepts the word and must not save the item.
        if (event.key === "Enter" && isField && !isComposingKeyEvent(event.nativeEvent)) onSave();
      }}
    >
      <td className="lead" />
      {columns.map((column) => (
        <td
          key={column.id}
          className={mergeClassNames(column.type === "number" && "n", column.isPrimary && "list-name")}
        >
          {column.type === "ai" ? (
            <span className="faint">Run after saving</span>
          ) : (
            <ListCellEditor
              column={column}
              value={draft[column.id]}
              members={members}
              autoFocus={takesFocus && column === first}
              onChange={(value) => onChange(column.id, value)}
            />
          )}
        </td>
      ))}
      <td colSpan={2} />
    </tr>
  );
}
