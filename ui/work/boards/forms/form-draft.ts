import { mergeChanges, recordOf } from "@core";
import type { CrewlineForm, CrewlineFormField } from "../../../crewline";
import type { FormFieldValidation } from "./form-answers";

export const FORM_FIELD_TYPE_LABELS: Readonly<Record<string, string>> = {
  text: "Short text",
  paragraph: "Paragraph",
  select: "Dropdown",
  multi_select: "Multi-select",
  date: "Date",
  number: "Number",
  file: "File",
  checkbox: "Checkbox",
};

export const FORM_PRIORITIES = ["low", "medium", "high", "urgent"] as const;

export const hasOptions = (type: string): boolean => type === "select" || type === "multi_select";

/** The bounds that a field of a type can have, with their names. */
export function boundsOf(type: string): readonly { name: keyof FormFieldValidation; label: string }[] {
  if (type === "number") {
    return [
      { name: "min", label: "Min" },
      { name: "max", label: "Max" },
    ];
  }
  if (type !== "text" && type !== "paragraph") return [];
  return [
    { name: "minLength", label: "Min length" },
    { name: "maxLength", label: "Max length" },
  ];
}

export interface FormFieldOption {
  id: string;
  label: string;
  value: string;
}

/** A field while the form is written. */
export interface EditableFormField {
  id: string;
  type: string;
  label: string;
  placeholder: string;
  description: string;
  required: boolean;
  options: FormFieldOption[];
  validation: FormFieldValidation;
  conditional: CrewlineFormField["conditional"];
  expanded: boolean;
}

/** A form while it is written. */
export interface FormDraft {
  name: string;
  description: string;
  createsTask: boolean;
  priority: string;
  labels: string;
  fields: readonly EditableFormField[];
}

export const newFormItemId = (prefix: "fld" | "opt"): string =>
  `${prefix}_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;

function toEditableField(field: CrewlineFormField, place: number): EditableFormField {
  const {
    id,
    type,
    label,
    placeholder = "",
    description = "",
    required,
    options = [],
    validation,
    conditional,
  } = field;
  return {
    // Without one it is known by its place, the same each time the form is read.
    id: id || `fld_${place}`,
    ...{ type, label, placeholder, description, required, conditional },
    options: [...options],
    validation: recordOf(validation),
    expanded: false,
  };
}

export const newField = (type: string): EditableFormField => ({
  ...{ id: newFormItemId("fld"), type, label: "", placeholder: "", description: "", required: false },
  ...{ options: [], validation: {}, conditional: undefined, expanded: true },
});

export const newOption = (): FormFieldOption => ({ id: newFormItemId("opt"), label: "", value: "" });

/** An option is stored under a name that its words give. */
export const renamedOption = (option: FormFieldOption, label: string): FormFieldOption => ({
  ...option,
  label,
  value: label.toLowerCase().replace(/\s+/g, "_"),
});

export const draftOf = (form: CrewlineForm | null): FormDraft => ({
  name: form?.name ?? "",
  description: form?.description ?? "",
  createsTask: form?.createsTask ?? false,
  priority: form?.defaultPriority ?? "medium",
  labels: form?.defaultLabels.join(", ") ?? "",
  fields: form?.fields.map(toEditableField) ?? [],
});

/** The list with one entry a place further up or down; past its ends nothing moves. */
export function moved<T>(list: readonly T[], from: number, by: 1 | -1): readonly T[] {
  const to = from + by;
  const item = list[from];
  if (item === undefined || to < 0 || to >= list.length) return list;
  const rest = list.filter((_, place) => place !== from);
  return [...rest.slice(0, to), item, ...rest.slice(to)];
}

/** What a form still lacks. */
export function formLack({ name, fields }: FormDraft): string | null {
  if (!name.trim()) return "A form name is required.";
  if (fields.length === 0) return "Add at least one field.";
  return fields.some(({ label }) => !label.trim()) ? "Every field needs a label." : null;
}

const textOrNothing = (text: string) => text.trim() || undefined;

/** What is stored. Undefined is left out on the way; a null clears what stands there. */
export function formSaveInput(draft: FormDraft, isNew: boolean) {
  const { name, description, createsTask, priority, labels, fields } = draft;
  return {
    name: name.trim(),
    description: textOrNothing(description) ?? (isNew ? undefined : null),
    createsTask,
    defaultPriority: createsTask ? priority : undefined,
    defaultLabels: createsTask
      ? labels
          .split(",")
          .map((label) => label.trim())
          .filter(Boolean)
      : undefined,
    fields: fields.map(({ id, type, label, placeholder, description: about, required, ...field }, order) => ({
      ...{ id, type, label: label.trim(), required, order },
      placeholder: textOrNothing(placeholder),
      description: textOrNothing(about),
      options: hasOptions(type) ? field.options.filter((option) => option.label.trim()) : undefined,
      validation: Object.keys(field.validation).length ? field.validation : undefined,
      conditional: field.conditional,
    })),
  };
}

export type FormSaveInput = ReturnType<typeof formSaveInput>;

type SavedFields = FormSaveInput["fields"];

function mergedFields(from: SavedFields, mine: SavedFields, now: FormDraft): SavedFields {
  // A field is not changed by what comes or goes before it.
  const [before, own, theirs] = [from, mine, formSaveInput(now, false).fields].map((fields) =>
    fields.map((field) => ({ ...field, order: 0 })),
  );
  const merged = mergeChanges(before, own, theirs).value as SavedFields;
  return merged.map((field, order) => ({ ...field, order }));
}

export const fieldPart = ({ id }: { id: string }) => `field:${id}`;

/** What of the form somebody else has changed since it was opened, in another way than it was changed here. */
export function clashesIn(form: CrewlineForm, input: FormSaveInput, now = form): ReadonlySet<string> {
  const stored = [form, now].map((one) => formSaveInput(draftOf(one), false));
  const [before, theirs, mine] = [...stored, input].map(
    ({ name, description, fields }) =>
      new Map<string, unknown>([
        ["name", name],
        ["description", description],
        ...fields.map((field) => [fieldPart(field), { ...field, order: 0 }] as const),
      ]),
  );
  const isClash = (part: string) =>
    theirs?.has(part) && mergeChanges(before?.get(part), mine?.get(part), theirs.get(part)).isClash;
  return new Set([...(mine?.keys() ?? [])].filter(isClash));
}

const PARTS = ["name", "description", "createsTask", "defaultPriority", "defaultLabels", "fields"] as const;

/**
 * What was changed in the builder. Somebody else may have changed the rest since it was opened, and other fields than
 * those: `now` is the form as it is stored.
 */
export function changedParts(form: CrewlineForm, input: FormSaveInput, now = form): Partial<FormSaveInput> {
  const untouched = formSaveInput(draftOf(form), false);
  const changed: Partial<FormSaveInput> = { ...input };
  for (const part of PARTS) if (JSON.stringify(input[part]) === JSON.stringify(untouched[part])) delete changed[part];
  if (changed.fields) changed.fields = mergedFields(untouched.fields, input.fields, draftOf(now));
  return changed;
}
