/*
 * Tests the rules behind the forms without rendering anything: when a question is shown, what is
 * wrong with an answer, how submissions become CSV, and what is sent when a form is saved. Most
 * inputs pass through the parsers first, so the rules meet the same shapes as in the app.
 */
import { expect, it } from "vitest";
import { parseCrewlineForm, parseCrewlineFormField, parseCrewlineSubmission } from "../../../crewline";
import { isFieldVisible, validateFieldAnswer } from "./form-answers";
import {
  changedParts,
  draftOf,
  formLack,
  formSaveInput,
  moved,
  newField,
  newOption,
  renamedOption,
} from "./form-draft";
import { csvQuote, formFileSlug, submissionsCsv } from "./submissions-csv";

/**
 * The given parts come last, so a case can override the id and label; the messages below start
 * with "Rows" because of this label.
 */
const field = (fields: object) => parseCrewlineFormField({ id: "f", label: "Rows", ...fields });

// An unticked false counts as not filled, and an empty list as empty. Values are compared as text:
// the list red, blue equals "red,blue", and true equals "true". A condition of an unknown kind
// shows the field.
it.each([
  ["is_filled", undefined, true, true],
  ["is_filled", undefined, false, false],
  ["is_empty", undefined, [], true],
  ["equals", "red,blue", ["red", "blue"], true],
  ["equals", undefined, undefined, true],
  ["not_equals", "true", true, false],
  ["sometimes", "x", "y", true],
])("shows a field %s %j when the other answer is %j: %s", (showWhen, value, answer, isShown) => {
  expect(isFieldVisible(field({ conditional: { dependsOnFieldId: "o", showWhen, value } }), { o: answer })).toBe(
    isShown,
  );
});

// A required number accepts 0, while a required checkbox does not accept false. An empty optional
// number is not measured against min. Three spaces satisfy both required and a maxLength of 3, so
// text is judged untrimmed.
it.each([
  [{ type: "checkbox", required: true }, false, "Rows is required"],
  [{ type: "number", required: true }, 0, null],
  [{ type: "multi_select", required: true }, [], "Rows is required"],
  [{ type: "number", validation: { min: 2 } }, "", null],
  [{ type: "number", validation: { min: 2, max: 5 } }, 1, "Rows: must be ≥ 2"],
  [{ type: "number", validation: { max: 5 } }, 6, "Rows: must be ≤ 5"],
  [{ validation: { minLength: 3 } }, "ab", "Rows: min 3 characters"],
  [{ required: true, validation: { maxLength: 3 } }, "   ", null],
])("judges by %j the answer %j", (fields, answer, lack) => {
  expect(validateFieldAnswer(field(fields), answer)).toBe(lack);
});

// A cell starting with =, +, - or @ gets an apostrophe in front, unless it is a plain number such
// as -3.5. CSV quoting comes after that, so the apostrophe ends up inside the quotes.
it.each([
  ["=HYPERLINK(1)", "'=HYPERLINK(1)"],
  ["+49 651", "'+49 651"],
  ["-2+3", "'-2+3"],
  ["@SUM(A1)", "'@SUM(A1)"],
  ["-3.5", "-3.5"],
  ['=a,"b"', '"\'=a,""b"""'],
  ["a\rb", "a\rb"],
  ["two\nlines", '"two\nlines"'],
])("writes the cell %j so that a spreadsheet runs nothing", (text, cell) => {
  expect(csvQuote(text)).toBe(cell);
});

it("exports what people have answered", () => {
  // Listed against their order values, to show that the columns follow order: =Name with 1 comes
  // before Rows with 2.
  const fields = [
    { id: "b", label: "Rows", order: 2 },
    { id: "a", label: "=Name", order: 1 },
  ];
  const form = parseCrewlineForm({ name: "Ärger!", createsTask: true, fields });
  const submissions = [parseCrewlineSubmission({ id: 7, data: { b: ["x", "y"] }, taskId: "t1" })];
  expect(submissionsCsv(form, submissions)).toBe(
    `Submission ID,Submitted At,Submitted By,Task ID,'=Name,Rows\n7,,Anonymous,t1,,"x, y"`,
  );
  // Characters that do not fit are dropped, not transcribed, and a name with nothing left becomes
  // "form".
  expect([formFileSlug("Ärger, oh!"), formFileSlug("植物")]).toEqual(["rger-oh", "form"]);
});

it("stores a form as it was written", () => {
  const draft = draftOf(null);
  // The second option stays without a label, and the saved form below no longer has it.
  const choice = {
    ...newField("select"),
    label: " Rows ",
    options: [renamedOption(newOption(), "Upper  Row"), newOption()],
  };
  // Each draft gets one step further than the one before, so each message shows which lack is
  // named first.
  const lacks = [
    draft,
    { ...draft, name: "Frost" },
    { ...draft, name: "Frost", fields: [newField("text")] },
    { ...draft, name: "Frost", fields: [choice] },
  ].map(formLack);
  expect(lacks).toEqual(["A form name is required.", "Add at least one field.", "Every field needs a label.", null]);

  const written = { ...draft, name: " Frost ", labels: "a, ,b", fields: [choice] };
  // The round trip through JSON drops undefined keys but keeps null. So a new form has no
  // description at all, while an existing one sends null to clear it.
  const sent = (isNew: boolean, fields = written) => JSON.parse(JSON.stringify(formSaveInput(fields, isNew)));
  expect(sent(true)).toEqual({
    name: "Frost",
    createsTask: false,
    fields: [
      {
        ...{ id: choice.id, type: "select", label: "Rows", required: false, order: 0 },
        options: [{ id: choice.options[0]?.id, label: "Upper  Row", value: "upper_row" }],
      },
    ],
  });
  expect(sent(false, { ...written, createsTask: true })).toMatchObject({
    description: null,
    defaultLabels: ["a", "b"],
  });
  // A step past the start leaves the order as it was.
  expect([moved(["a", "b"], 0, 1), moved(["a", "b"], 0, -1)]).toEqual([
    ["b", "a"],
    ["a", "b"],
  ]);
});

it("sends only what was changed of a form, since others may have changed the rest", () => {
  const form = parseCrewlineForm({
    id: "f1",
    name: "Frost",
    description: "Words",
    fields: [{ id: "a", label: "Row" }],
  });
  // An untouched draft must give no parts at all. A description of spaces alone counts as removed
  // and is sent as null, since leaving it out would mean unchanged.
  const sent = (change: object) => changedParts(form, formSaveInput({ ...draftOf(form), ...change }, false));
  expect(sent({})).toEqual({});
  expect(sent({ name: "Hail" })).toEqual({ name: "Hail" });
  expect(sent({ description: " " })).toEqual({ description: null });
});
