/*
 * Turns a form's submissions into CSV text, one row per submission under a header row.
 * submissionsCsv first builds rows of plain values, then sends each cell, labels included, through
 * csvQuote.
 */
import type { CrewlineForm, CrewlineSubmission } from "../../../crewline";
import { formatAnswerCell } from "./form-answers";

const FORMULA = /^[=+\-@\t\r]/;
const NEGATIVE_NUMBER = /^-\d+([.,]\d+)?$/;

/** A spreadsheet would run a cell that begins like a formula; behind an apostrophe it stays text. */
const asText = (text: string) => (FORMULA.test(text) && !NEGATIVE_NUMBER.test(text) ? `'${text}` : text);

export function csvQuote(text: string): string {
  // The apostrophe goes on before the quotes: =A1,B1 becomes '=A1,B1 and then "'=A1,B1", while a
  // plain -5 stays as it is.
  const cell = asText(text);
  return /[",\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}

/** The part of a file's name that a form gives. */
export const formFileSlug = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "") || "form";

export function submissionsCsv(form: CrewlineForm, submissions: readonly CrewlineSubmission[]): string {
  const { fields, createsTask } = form;
  const cellOf = (answer: unknown) => {
    const text = formatAnswerCell(answer);
    // A lone dash from formatAnswerCell becomes an empty cell.
    return text === "—" ? "" : text;
  };
  // Header and submission rows must test createsTask alike, or the answers would slide out from
  // under their labels.
  const rows = [
    [
      "Submission ID",
      "Submitted At",
      "Submitted By",
      ...(createsTask ? ["Task ID"] : []),
      ...fields.map(({ label }) => label),
    ],
    ...submissions.map(({ id, submittedAt = "", submittedBy = "Anonymous", taskId = "", data }) => [
      id,
      submittedAt,
      submittedBy,
      ...(createsTask ? [taskId] : []),
      ...fields.map((field) => cellOf(data[field.id])),
    ]),
  ];
  return rows.map((row) => row.map(csvQuote).join(",")).join("\n");
}
