/*
 * Decides which fields of a form are asked, whether an answer will do, and how it reads in a
 * table. Answers are looked up by field id, and `isFilled` is the notion of emptiness that
 * conditions and required fields share. Nothing is stored, so the checks can be repeated after
 * each change. `validateFieldAnswer` does not look at the condition: its caller has to leave out
 * fields that are not visible.
 */
import { plainText, recordOf } from "@core";
import type { CrewlineFormField } from "../../../crewline";

/** What people fill in, by the ids of the fields. */
export type FormAnswers = Readonly<Record<string, unknown>>;

export interface FormFieldValidation {
  min?: number;
  max?: number;
  minLength?: number;
  maxLength?: number;
}

export interface FormFieldCondition {
  dependsOnFieldId: string;
  showWhen: string;
  value?: unknown;
}

/**
 * Zero counts as filled; an empty list, an empty text and `false` do not.
 */
const isFilled = (answer: unknown): boolean =>
  Array.isArray(answer) ? answer.length > 0 : ![undefined, null, "", false].some((none) => none === answer);

/** Whether a field is asked at all, given the answers so far. */
export function isFieldVisible({ conditional }: Pick<CrewlineFormField, "conditional">, answers: FormAnswers): boolean {
  if (!conditional) return true;
  const { dependsOnFieldId, showWhen, value } = recordOf(conditional);
  const answer = answers[plainText(dependsOnFieldId)];
  const isSame = plainText(answer) === plainText(value);
  switch (showWhen) {
    case "is_filled":
      return isFilled(answer);
    case "is_empty":
      return !isFilled(answer);
    case "equals":
      return isSame;
    case "not_equals":
      return !isSame;
    // An unknown condition shows the field rather than hiding a question nobody could then answer.
    default:
      return true;
  }
}

/**
 * A checkbox is answered only when ticked, while for other types `false` is an answer.
 */
export const isEmptyAnswer = ({ type }: Pick<CrewlineFormField, "type">, answer: unknown): boolean =>
  type === "checkbox" ? answer !== true : answer !== false && !isFilled(answer);

/** Why an answer does not do; null where it does. */
export function validateFieldAnswer(
  field: Pick<CrewlineFormField, "type" | "label" | "required" | "validation">,
  answer: unknown,
): string | null {
  const { type, label, required } = field;
  if (required && isEmptyAnswer(field, answer)) return `${label} is required`;
  const bounds = recordOf(field.validation);
  // A bound that is missing or not a number is never broken. Bounds are inclusive: with
  // `minLength` 3, "ab" fails and "abc" passes.
  const breaks = (name: keyof FormFieldValidation, isBroken: (bound: number) => boolean) => {
    const bound = bounds[name];
    return typeof bound === "number" && isBroken(bound);
  };
  if (typeof answer === "string" && answer) {
    if (breaks("minLength", (least) => answer.length < least)) return `${label}: min ${bounds["minLength"]} characters`;
    if (breaks("maxLength", (most) => answer.length > most)) return `${label}: max ${bounds["maxLength"]} characters`;
  }
  if (type === "number" && isFilled(answer)) {
    if (breaks("min", (least) => Number(answer) < least)) return `${label}: must be ≥ ${bounds["min"]}`;
    if (breaks("max", (most) => Number(answer) > most)) return `${label}: must be ≤ ${bounds["max"]}`;
  }
  return null;
}

/** An answer as a table shows it. */
export function formatAnswerCell(answer: unknown): string {
  if (answer === undefined || answer === null || answer === "") return "—";
  if (typeof answer === "boolean") return answer ? "Yes" : "No";
  return Array.isArray(answer) ? answer.map(plainText).join(", ") : plainText(answer);
}
