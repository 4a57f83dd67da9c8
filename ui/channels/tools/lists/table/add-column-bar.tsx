import { Button, Field, keepComposedEnter, Select } from "@core";
import { useState } from "react";
import { AddItem } from "../../frame";
import { LIST_COLUMN_TYPES } from "../record";

/** An agent's column needs more than a name: it is made in the columns dialog. */
const TYPES = LIST_COLUMN_TYPES.filter(({ value }) => value !== "ai");

export interface AddColumnBarProps {
  isBusy: boolean;
  onAdd: (name: string, type: string) => void;
  onCancel: () => void;
}

export function AddColumnBar({ isBusy, onAdd, onCancel }: AddColumnBarProps) {
  const [name, setName] = useState("");
  const [type, setType] = useState<string>("text");
  return (
    <AddItem
      onSubmit={(event) => {
        event.preventDefault();
        if (name.trim()) onAdd(name.trim(), type);
      }}
      onKeyDown={keepComposedEnter}
    >
      <Field
        aria-label="Column name"
        placeholder="Column name"
        autoFocus
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
      <Select fit aria-label="Type" options={TYPES} value={type} onChange={setType} />
      <Button type="submit" busy={isBusy}>
        Add
      </Button>
      <Button kind="quiet" onClick={onCancel}>
        Cancel
      </Button>
    </AddItem>
  );
}
