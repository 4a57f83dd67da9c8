import { Checkbox, Chip, Field, numberOf, plainText, recordOf, Select, type SelectOption, TextArea } from "@core";
import { type SyntheticEvent, useRef, useState } from "react";
import type { ChannelMember } from "../../../record";
import { inALine, type ListColumn, linkValueUrl, memberName, RATINGS, ratingSymbol, selectOptions } from "../record";
import "./cells.css";

export interface ListCellEditorProps {
  column: ListColumn;
  value: unknown;
  members: readonly ChannelMember[];
  onChange: (value: unknown) => void;
  autoFocus?: boolean;
}

/** Changes a value by hand. Whether a change is kept at once is up to whoever shows it. */
export function ListCellEditor(props: ListCellEditorProps) {
  const { column, value, members, onChange, autoFocus } = props;
  const field = { "aria-label": column.name, autoFocus };
  switch (column.type) {
    case "number":
      return <NumberEditor {...props} />;
    case "date":
      return (
        <BrowserField {...props} type="date" stored={plainText(value).split("T")[0]} read={(text) => text || null} />
      );
    case "select":
      return <ChoiceEditor {...props} options={selectOptions(column)} />;
    case "user":
      return (
        <ChoiceEditor {...props} options={members.map(({ member_id, name }) => ({ value: member_id, label: name }))} />
      );
    case "multi_select":
      return <MultiSelectEditor {...props} />;
    case "checkbox":
      return <Checkbox {...field} checked={value === true} onChange={onChange} />;
    case "link":
      return (
        <Field
          {...field}
          type="url"
          placeholder="https://..."
          value={linkValueUrl(value) ?? ""}
          onChange={({ target }) => onChange(target.value || null)}
        />
      );
    case "rating":
      return <RatingEditor {...props} />;
    default:
      return <TextEditor {...props} />;
  }
}

/** A text of several lines, such as a message that was saved to the list, keeps them. */
function TextEditor({ column, value, onChange, autoFocus }: ListCellEditorProps) {
  const text = plainText(value);
  const [hasLines] = useState(() => text.includes("\n"));
  const names = { "aria-label": column.name, placeholder: column.name, autoFocus, value: text };
  return hasLines ? (
    <TextArea {...names} rows={5} onChange={({ target }) => onChange(target.value)} />
  ) : (
    <Field {...names} onChange={({ target }) => onChange(target.value)} />
  );
}

interface BrowserFieldProps extends Pick<ListCellEditorProps, "column" | "onChange" | "autoFocus"> {
  type: "date" | "number";
  stored: string | undefined;
  read: (text: string) => unknown;
  min?: number;
  max?: number;
}

/** Keeps what is typed by itself: half a number or day has no value yet, and one that is empty again has none. */
function BrowserField({ column, type, stored = "", read, min, max, autoFocus, onChange }: BrowserFieldProps) {
  const told = useRef(stored);
  const tell = ({ currentTarget: { validity, value } }: SyntheticEvent<HTMLInputElement>) => {
    if (validity.badInput || value === told.current) return;
    told.current = value;
    onChange(read(value));
  };
  return (
    <Field
      aria-label={column.name}
      placeholder={column.name}
      type={type}
      step={type === "number" ? "any" : undefined}
      min={min}
      max={max}
      autoFocus={autoFocus}
      defaultValue={stored}
      onInput={tell}
      // Browsers say nothing when the rest of half a day is cleared.
      onKeyUp={tell}
    />
  );
}

function NumberEditor({ value, ...props }: ListCellEditorProps) {
  const { min, max } = recordOf(props.column.options);
  return (
    <BrowserField
      {...props}
      type="number"
      stored={plainText(value)}
      read={(text) => (text === "" ? null : Number(text))}
      min={numberOf(min)}
      max={numberOf(max)}
    />
  );
}

/** The press that opened the editor opens its list, too. */
function openPicker(select: HTMLSelectElement | null): void {
  try {
    select?.showPicker?.();
  } catch {
    // Somebody has come by the keyboard, or long ago: the next key opens it.
  }
}

const NONE: SelectOption = { value: "", label: "—" };

function ChoiceEditor(props: ListCellEditorProps & { options: readonly SelectOption[] }) {
  const { column, value, members, onChange, autoFocus, options } = props;
  const chosen = plainText(value);
  // An option that is gone, or somebody who has left, stays chosen until something else is.
  const isKnown = !chosen || options.some((option) => option.value === chosen);
  const kept = isKnown ? [] : [{ value: chosen, label: inALine(memberName(members, chosen)) }];
  return (
    <Select
      ref={autoFocus ? openPicker : undefined}
      aria-label={column.name}
      autoFocus={autoFocus}
      value={chosen}
      options={[NONE, ...kept, ...options]}
      onChange={(next) => onChange(next || null)}
    />
  );
}

export function MultiSelectEditor({ column, value, onChange, autoFocus }: ListCellEditorProps) {
  const chosen: readonly unknown[] = Array.isArray(value) ? value : [];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend of its own
    <span className="list-choices" role="group" aria-label={column.name}>
      {selectOptions(column).map((option, index) => (
        <Chip
          key={option.value}
          autoFocus={autoFocus && index === 0}
          pressed={chosen.includes(option.value)}
          onChange={(isChosen) =>
            onChange(isChosen ? [...chosen, option.value] : chosen.filter((known) => known !== option.value))
          }
        >
          {option.label}
        </Chip>
      ))}
    </span>
  );
}

export function RatingEditor({ column, value, onChange, autoFocus }: ListCellEditorProps) {
  const stars = numberOf(value) ?? 0;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend of its own
    <span className="list-stars" role="group" aria-label={column.name}>
      {RATINGS.map((place) => (
        <button
          key={place}
          type="button"
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the cell that was pressed
          autoFocus={autoFocus && place === Math.max(stars, 1)}
          className={place > stars ? "none" : undefined}
          aria-label={`${place} of 5`}
          aria-pressed={place === stars}
          onClick={() => onChange(place === stars ? 0 : place)}
        >
          {ratingSymbol(column.options)}
        </button>
      ))}
    </span>
  );
}
