/*
 * Edits one field of a form draft as a list item: a head that folds the details open and shut,
 * buttons to move or delete the field, and inputs for what its type allows. No state is held here.
 * Each input reports its change through onChange as a partial field, and the owner has to merge it
 * and render again, even for folding, since expanded is part of the field. The option list works
 * the same way one level down: it hands up a whole new array, which goes on as the options part.
 */
import {
  Button,
  beginningOf,
  Checkbox,
  clashText,
  Field,
  FieldNote,
  Icon,
  IconButton,
  Labelled,
  numberOf,
} from "@core";
import { ArrowDown, ArrowUp, ChevronRight, Plus, Trash2, X } from "lucide-react";
import {
  boundsOf,
  type EditableFormField,
  FORM_FIELD_TYPE_LABELS,
  type FormFieldOption,
  hasOptions,
  newOption,
  renamedOption,
} from "./form-draft";

export interface FormFieldEditorProps {
  field: EditableFormField;
  /** Somebody else is changing it, too. */
  isClash: boolean;
  isFirst: boolean;
  isLast: boolean;
  /**
   * Holds just the parts that change, but each part is complete: options and validation replace
   * the old value and are not merged into it.
   */
  onChange: (changed: Partial<EditableFormField>) => void;
  /**
   * A step in the list: -1 goes towards its start, 1 towards its end.
   */
  onMove: (by: 1 | -1) => void;
  onDelete: () => void;
}

/** A field of the form: its line, and below it what can be said about it. */
export function FormFieldEditor({ field, isClash, isFirst, isLast, onChange, onMove, onDelete }: FormFieldEditorProps) {
  const { type, label, required, expanded } = field;
  // Without this fallback an empty label would leave the head blank and the move and delete
  // buttons with nothing to tell which field they act on.
  const name = label || "Untitled field";
  return (
    <li className="form-field">
      <div className="form-field-line">
        <button
          type="button"
          className="form-field-head"
          aria-expanded={expanded}
          onClick={() => onChange({ expanded: !expanded })}
        >
          <Icon icon={ChevronRight} size="sm" />
          <span className="form-field-type">{FORM_FIELD_TYPE_LABELS[type] ?? type}</span>
          <b className="cut">{beginningOf(name)}</b>
          {required && <span className="meta">required</span>}
        </button>
        <IconButton icon={ArrowUp} label={`Move ${name} up`} disabled={isFirst} onClick={() => onMove(-1)} />
        <IconButton icon={ArrowDown} label={`Move ${name} down`} disabled={isLast} onClick={() => onMove(1)} />
        <IconButton icon={Trash2} label={`Delete ${name}`} onClick={onDelete} />
      </div>
      {isClash && <FieldNote error>{clashText("field")}</FieldNote>}
      {expanded && <FieldDetails field={field} onChange={onChange} />}
    </li>
  );
}

function FieldDetails({ field, onChange }: Pick<FormFieldEditorProps, "field" | "onChange">) {
  const { type, label, placeholder, required, options, validation } = field;
  // An empty list means the type has no limits, and the row of number inputs is left out. Each
  // bound's name is its key in validation. An emptied input stores undefined, because Number("")
  // is 0 and would turn "no limit" into a limit of zero. The other bounds are copied along: with
  // min 2 and max 5, emptying max leaves min at 2.
  const bounds = boundsOf(type);
  return (
    <div className="form-field-details">
      <div className="form-pair">
        <Labelled label="Label">
          <Field value={label} onChange={(event) => onChange({ label: event.target.value })} />
        </Labelled>
        {type !== "checkbox" && type !== "file" && (
          <Labelled label="Placeholder">
            <Field value={placeholder} onChange={(event) => onChange({ placeholder: event.target.value })} />
          </Labelled>
        )}
      </div>
      <Checkbox checked={required} onChange={(isOn) => onChange({ required: isOn })}>
        Required
      </Checkbox>
      {hasOptions(type) && <Options options={options} onChange={(changed) => onChange({ options: changed })} />}
      {bounds.length > 0 && (
        <div className="form-pair">
          {bounds.map((bound) => (
            <Labelled key={bound.name} label={bound.label}>
              <Field
                type="number"
                step="any"
                value={numberOf(validation[bound.name]) ?? ""}
                onChange={({ target: { value } }) =>
                  onChange({ validation: { ...validation, [bound.name]: value === "" ? undefined : Number(value) } })
                }
              />
            </Labelled>
          ))}
        </div>
      )}
    </div>
  );
}

interface OptionsProps {
  options: readonly FormFieldOption[];
  onChange: (options: FormFieldOption[]) => void;
}

/**
 * An option is changed or removed by object identity, so two options with the same label are not
 * mixed up. The number shown is the place plus one and moves up after a removal, while the key is
 * the id, so the inputs that remain keep their focus.
 */
const Options = ({ options, onChange }: OptionsProps) => (
  <div className="form-options">
    <span className="form-options-name">Options</span>
    {options.map((option, place) => (
      <div key={option.id} className="acts">
        <Field
          aria-label={`Option ${place + 1}`}
          placeholder={`Option ${place + 1}`}
          value={option.label}
          onChange={({ target }) =>
            onChange(options.map((other) => (other === option ? renamedOption(option, target.value) : other)))
          }
        />
        <IconButton
          icon={X}
          label={`Remove option ${place + 1}`}
          onClick={() => onChange(options.filter((other) => other !== option))}
        />
      </div>
    ))}
    <Button kind="quiet" small flush icon={Plus} onClick={() => onChange([...options, newOption()])}>
      Add option
    </Button>
  </div>
);
