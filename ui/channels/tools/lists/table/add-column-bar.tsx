/*
 * Asks for the name, type and options of a new column and hands them to onAdd on submit. It writes
 * nothing itself: the owner does that, and tells through isBusy that the adding is under way.
 */
import { Button, Field, keepComposedEnter, Select } from "@core";
import { useState } from "react";
import { AddItem } from "../../frame";
import { OptionsField, optionsIn } from "../options-field";
import { LIST_COLUMN_TYPES } from "../record";

/** An agent's column needs more than a name: it is made in the columns dialog. */
const TYPES = LIST_COLUMN_TYPES.filter(({ value }) => value !== "ai");

export interface AddColumnBarProps {
  isBusy: boolean;
  onAdd: (name: string, type: string, options?: object) => void;
  onCancel: () => void;
}

export function AddColumnBar({ isBusy, onAdd, onCancel }: AddColumnBarProps) {
  const [name, setName] = useState("");
  const [type, setType] = useState<string>("text");
  const [options, setOptions] = useState("");
  return (
    <AddItem
      onSubmit={(event) => {
        event.preventDefault();
        // A blank name is passed over and the bar stays as it is, while "  Cost " goes up as
        // "Cost". The options text outlives a change of type, so it is read for the type that is
        // chosen at the moment of submitting.
        if (name.trim()) onAdd(name.trim(), type, optionsIn(options, type));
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
      <OptionsField columnType={type} value={options} onChange={setOptions} />
      <Button type="submit" busy={isBusy}>
        Add
      </Button>
      <Button kind="quiet" onClick={onCancel}>
        Cancel
      </Button>
    </AddItem>
  );
}
