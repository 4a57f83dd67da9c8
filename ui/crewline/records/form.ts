/*
 * Reads forms, their fields with the options to choose from, and what people have sent in. A form
 * parses each of its fields, and a field each of its options, so one call to the form's parser
 * gives the whole tree. Absent texts and counts mostly get defaults, which keeps a half-filled
 * form readable.
 */
import { Fields, filledText } from "./fields";

function parseOption(entry: unknown) {
  const option = new Fields(entry);
  const [id, label, value] = [option.text("id"), option.text("label"), option.text("value")];
  const text = filledText(entry);
  // Each member borrows from the others when it is absent. { id: "7", label: "Red" } gets the
  // value "Red", { value: 4 } becomes "4" three times, and a bare text serves as all three.
  return {
    id: id ?? value ?? label ?? text ?? "",
    label: label ?? value ?? text ?? "",
    value: value ?? label ?? text ?? "",
  };
}

export type CrewlineFormField = ReturnType<typeof parseCrewlineFormField>;

/**
 * The options stay undefined when no list is sent. Conditions and bounds are passed on as objects
 * and not checked here.
 */
export function parseCrewlineFormField(value: unknown) {
  const field = new Fields(value);
  return {
    id: field.text("id") ?? "",
    /** text, paragraph, select, multi_select, date, number, file or checkbox. */
    type: field.text("type") ?? "text",
    label: field.text("label") ?? "",
    description: field.text("description"),
    placeholder: field.text("placeholder"),
    required: field.flag("required"),
    options: field.list("options")?.map(parseOption),
    /** When the field is shown. */
    conditional: field.object("conditional"),
    /** Within which bounds an answer lies. */
    validation: field.object("validation"),
    order: field.number("order") ?? 0,
  };
}

export type CrewlineForm = ReturnType<typeof parseCrewlineForm>;

export function parseCrewlineForm(value: unknown) {
  const form = new Fields(value);
  // The fields are sorted by order below. The sort is stable, so fields with the same order, such
  // as those without one, which get 0, stay as they were sent.
  const fields = form.list("fields") ?? [];
  return {
    id: form.text("id") ?? "",
    name: form.text("name") ?? "Untitled form",
    description: form.text("description") ?? "",
    fields: fields.map(parseCrewlineFormField).toSorted((one, other) => one.order - other.order),
    isPublished: form.flag("isPublished"),
    submissionCount: form.number("submissionCount") ?? 0,
    /** Whether what is sent in becomes a task. */
    createsTask: form.flag("createsTask"),
    defaultPriority: form.text("defaultPriority"),
    defaultLabels: form.ids("defaultLabels") ?? [],
    createdAt: form.text("createdAt"),
    updatedAt: form.text("updatedAt"),
  };
}

export type CrewlineSubmission = ReturnType<typeof parseCrewlineSubmission>;

export function parseCrewlineSubmission(value: unknown) {
  const submission = new Fields(value);
  return {
    id: submission.text("id") ?? "",
    formId: submission.text("formId") ?? "",
    /** The answers by their field's id. */
    data: submission.object("data") ?? {},
    submittedAt: submission.text("submittedAt"),
    submittedBy: submission.text("submittedBy"),
    taskId: submission.text("taskId"),
  };
}
