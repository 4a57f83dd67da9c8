/*
 * Shows the window in which a form is written or changed. The whole form lives in one draft, which
 * the inputs update through `set`, and each render derives from it what would be saved and where
 * that collides with the form as now stored. Clashes are only shown beside their inputs; `check`
 * asks `formLack` for what is missing, and `send` hands the input to `onSave`. The draft is kept
 * under a name of its own, so leaving through `close` has to drop it.
 */
import {
  Button,
  Checkbox,
  clashText,
  dropKeptText,
  Field,
  FormDialog,
  Icon,
  Labelled,
  Select,
  TextArea,
  useKeptForm,
} from "@core";
import { ChevronRight, ClipboardList, TriangleAlert } from "lucide-react";
import { useState } from "react";
import type { CrewlineForm } from "../../../crewline";
import {
  clashesIn,
  draftOf,
  type EditableFormField,
  FORM_FIELD_TYPE_LABELS,
  FORM_PRIORITIES,
  type FormDraft,
  type FormSaveInput,
  fieldPart,
  formLack,
  formSaveInput,
  moved,
  newField,
} from "./form-draft";
import { FormFieldEditor } from "./form-field-editor";
import "./form-window.css";

/**
 * `form` is the state that editing began from and `formNow` the latest one. Both are needed to
 * tell a change made here from one made elsewhere.
 */
export interface FormBuilderProps {
  /** Null for a new one. */
  form: CrewlineForm | null;
  /** The same form as it has become since. */
  formNow: CrewlineForm | undefined;
  onClose: () => void;
  /**
   * Receives the complete form, not just the changed parts; picking those out is left to the
   * caller.
   */
  onSave: (input: FormSaveInput) => Promise<unknown>;
}

const TYPES = Object.entries(FORM_FIELD_TYPE_LABELS).map(([value, label]) => ({ value, label }));
/**
 * Only the label is capitalised, "low" becoming "Low"; the stored value stays as it is.
 */
const PRIORITIES = FORM_PRIORITIES.map((value) => ({ value, label: value.charAt(0).toUpperCase() + value.slice(1) }));

/** Writes a form, or changes one. */
export function FormBuilder({ form, formNow, onClose, onSave }: FormBuilderProps) {
  // Each stored form has its own name, such as "form-builder:f1", so drafts of different forms do
  // not mix. All new forms share "form-builder:".
  const name = `form-builder:${form?.id ?? ""}`;
  const [draft, set] = useKeptForm(name, () => draftOf(form));
  // Serves both Cancel and the dialog's own closing. Calling `onClose` alone would leave the kept
  // draft behind for the next time the form is opened.
  const close = () => {
    dropKeptText(name);
    onClose();
  };
  const { fields } = draft;
  // The second argument marks a new form: an empty description is then left out, whereas for an
  // existing form it becomes null and clears the stored one.
  const input = formSaveInput(draft, form === null);
  // Null for a new form, which nobody else can have changed. Without a `formNow` the form is
  // compared with itself.
  const clashes = form && clashesIn(form, input, formNow);
  // Replaces the one field with this id and leaves the other objects as they are. The id must
  // therefore be unique within the form; it is also the key of the field's editor.
  const setField = (id: string, changed: Partial<EditableFormField>) =>
    set({ fields: fields.map((field) => (field.id === id ? { ...field, ...changed } : field)) });

  return (
    <FormDialog
      className="form-window"
      scrimClassName="form-scrim"
      icon={ClipboardList}
      title={form ? "Edit form" : "New form"}
      acts={<Button onClick={close}>Cancel</Button>}
      submitLabel={form ? "Save changes" : "Create form"}
      busyLabel="Saving…"
      check={() => formLack(draft)}
      failure="Failed to save the form."
      send={() => onSave(input)}
      onClose={close}
    >
      <div className="scroll form-body">
        <div className="form-column">
          <Labelled label="Form name" error={clashes?.has("name") && clashText("name")}>
            <Field
              data-autofocus
              required
              placeholder="e.g. Bug report"
              value={draft.name}
              onChange={(event) => set({ name: event.target.value })}
            />
          </Labelled>
          <Labelled label="Description" error={clashes?.has("description") && clashText("description")}>
            <TextArea
              rows={2}
              placeholder="Shown above the form."
              value={draft.description}
              onChange={(event) => set({ description: event.target.value })}
            />
          </Labelled>
          <section>
            <h3 className="form-part">
              Fields <span>{fields.length}</span>
            </h3>
            <ol>
              {fields.map((field, place) => (
                <FormFieldEditor
                  key={field.id}
                  field={field}
                  isClash={clashes?.has(fieldPart(field)) === true}
                  isFirst={place === 0}
                  isLast={place === fields.length - 1}
                  onChange={(changed) => setField(field.id, changed)}
                  onMove={(by) => set({ fields: moved(fields, place, by) })}
                  onDelete={() => set({ fields: fields.filter((other) => other !== field) })}
                />
              ))}
            </ol>
            <Select
              fit
              className="form-add"
              aria-label="Add a field"
              placeholder="+ Add field…"
              options={TYPES}
              value=""
              onChange={(type) => set({ fields: [...fields, newField(type)] })}
            />
          </section>
          <SubmissionSettings draft={draft} onChange={set} />
        </div>
      </div>
    </FormDialog>
  );
}

/**
 * The settings hold no copy of the draft's values; each change goes up as a partial draft and
 * comes back through `draft`.
 */
interface SubmissionSettingsProps {
  draft: FormDraft;
  onChange: (changed: Partial<FormDraft>) => void;
}

/** What becomes of what people hand in. */
function SubmissionSettings({ draft, onChange }: SubmissionSettingsProps) {
  // `labels` is the raw text as typed and is split only on saving: "hull, ,urgent" becomes "hull"
  // and "urgent". Unticking the task box hides priority and labels but keeps them in the draft,
  // while the saved input omits both.
  const { createsTask, priority, labels } = draft;
  // Starts open if the form already creates tasks. That is only the first value: ticking or
  // unticking the box later does not fold the section.
  const [isOpen, setOpen] = useState(createsTask);
  return (
    <section>
      <h3 className="form-part">
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <Icon icon={ChevronRight} size="sm" />
          Submission settings
        </button>
      </h3>
      {isOpen && (
        <div className="form-settings">
          <Checkbox checked={createsTask} onChange={(isOn) => onChange({ createsTask: isOn })}>
            Auto-create a task from each submission
          </Checkbox>
          {createsTask && (
            <>
              <p className="form-about">
                <Icon icon={TriangleAlert} size="sm" />
                Experimental — auto-task creation may not be supported on every backend; if a submission errors, turn
                this off.
              </p>
              <div className="acts">
                <Select
                  fit
                  aria-label="Priority"
                  options={PRIORITIES}
                  value={priority}
                  onChange={(chosen) => onChange({ priority: chosen })}
                />
                <Field
                  aria-label="Labels"
                  placeholder="labels, comma sep"
                  value={labels}
                  onChange={(event) => onChange({ labels: event.target.value })}
                />
              </div>
            </>
          )}
        </div>
      )}
    </section>
  );
}
