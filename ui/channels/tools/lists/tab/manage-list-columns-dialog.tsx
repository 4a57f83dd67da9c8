/*
 * Renames, deletes and adds the columns of a list in a dialog. The rows and the form for a new
 * column share one writes object, in which a row's writes run under the column's id, so a running
 * write marks its own row and errors come out in one place. The columns belong to the owner: after
 * a successful write the dialog builds a new array from the latest columns and hands it up through
 * onColumnsChange.
 */
import {
  Button,
  Dialog,
  DialogError,
  Field,
  isComposingKeyEvent,
  useEscape,
  useKeptFocus,
  useLatest,
  useWrites,
  type Writes,
} from "@core";
import { Columns3 } from "lucide-react";
import { useRef, useState } from "react";
import { deleteColumn, type ListColumn, type ListPlace, renameColumn, withRecord } from "../record";
import { NewColumnFields } from "./new-column-fields";
import "./tab.css";

export interface ManageListColumnsDialogProps extends ListPlace {
  columns: readonly ListColumn[];
  onColumnsChange: (columns: ListColumn[]) => void;
  onClose: () => void;
}

/** The columns of a list: their names, and which there are. */
export function ManageListColumnsDialog(props: ManageListColumnsDialogProps) {
  const { channelSlug, listId, columns, onColumnsChange, onClose } = props;
  const place = { channelSlug, listId };
  const writes = useWrites();
  // Deleting a column takes away the very button that was pressed, so the focus needs a place to
  // go on.
  const rows = useKeptFocus<HTMLUListElement>();
  const [editedId, setEdited] = useState<string | null>(null);
  // Another column may have been changed while an answer was on its way.
  const latest = useLatest(columns);
  const remove = ({ id }: ListColumn) =>
    void writes.write(
      id,
      () => deleteColumn(place, id),
      () => onColumnsChange(latest.current.filter((column) => column.id !== id)),
    );
  // Returns the promise of the write, because NameField waits for it to learn whether the name was
  // accepted.
  const rename = ({ id }: ListColumn, name: string) =>
    writes.write(
      id,
      () => renameColumn(place, id, name),
      (renamed) => {
        onColumnsChange(withRecord(latest.current, renamed));
        // Closes the field of this column only: if another was opened for editing while the rename
        // ran, editedId holds that other id and stays.
        setEdited((edited) => (edited === id ? null : edited));
      },
    );
  return (
    <Dialog icon={Columns3} title="Manage Columns" className="list-columns-dialog" onClose={onClose}>
      <ul ref={rows} className="list-columns">
        {columns.map((column) => (
          <li key={column.id}>
            <span className="acts grow">
              {editedId === column.id ? (
                <NameField name={column.name} onEnd={() => setEdited(null)} onSave={(name) => rename(column, name)} />
              ) : (
                <span className="cut">{column.name}</span>
              )}
              <span className="meta mono">{column.type}</span>
              {column.isPrimary && <span className="meta">primary</span>}
            </span>
            <ColumnActs column={column} writes={writes} onEdit={() => setEdited(column.id)} onDelete={remove} />
          </li>
        ))}
      </ul>
      <NewColumnFields
        place={place}
        writes={writes}
        onAdded={(column) => onColumnsChange(withRecord(latest.current, column))}
      />
      <DialogError>{writes.error}</DialogError>
    </Dialog>
  );
}

interface ColumnActsProps {
  column: ListColumn;
  writes: Writes;
  onEdit: () => void;
  onDelete: (column: ListColumn) => void;
}

/**
 * The primary column gets no Delete button, so it can be renamed here but not removed. A press
 * from the keyboard has a detail of 0 and passes the check against double clicks.
 */
const ColumnActs = ({ column, writes, onEdit, onDelete }: ColumnActsProps) => (
  <>
    <Button kind="quiet" small disabled={writes.running(column.id)} onClick={onEdit}>
      Edit
    </Button>
    {!column.isPrimary && (
      <Button
        kind="quiet"
        small
        className="danger"
        busy={writes.running(column.id)}
        // The second press of a double click would meet the next column.
        onClick={({ detail }) => detail < 2 && onDelete(column)}
      >
        Delete
      </Button>
    )}
  </>
);

interface NameFieldProps {
  name: string;
  /** Gives false when the name was refused; the field then stays. */
  onSave: (name: string) => Promise<boolean>;
  onEnd: () => void;
}

/**
 * Enter and the loss of the focus both save, while Escape leaves without saving.
 */
function NameField({ name, onSave, onEnd }: NameFieldProps) {
  const [text, setText] = useState(name);
  // A ref and not state: Enter and a blur right after it must see the change at once, without a
  // render in between.
  const isSaving = useRef(false);
  useEscape(true, () => {
    // The field that goes away still tells that it has lost the focus.
    isSaving.current = true;
    onEnd();
  });
  const save = async () => {
    const wanted = text.trim();
    // A blank name is not saved and leaves the field open; a save under way holds back a second
    // one.
    if (!wanted || isSaving.current) return;
    if (wanted === name) return onEnd();
    isSaving.current = true;
    // After a success the flag stays true, so the blur of the vanishing field does not save again;
    // after a refusal it turns false and another try can be made.
    isSaving.current = await onSave(wanted);
  };
  return (
    <Field
      autoFocus
      aria-label="Column name"
      value={text}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => setText(target.value)}
      onBlur={() => void save()}
      onKeyDown={(event) => {
        if (event.key !== "Enter" || isComposingKeyEvent(event.nativeEvent)) return;
        // It would also press what takes the focus after the field.
        event.preventDefault();
        void save();
      }}
    />
  );
}
