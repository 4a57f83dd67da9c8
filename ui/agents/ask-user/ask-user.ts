import { sanitizeText } from "@core";

/** Agents may ask a hundred questions of hundreds of choices: the rest is drawn where somebody looks. */
export const CHOICES_AT_ONCE = 30;

/** The engine's own field names: the payload is handed from frame to card as it comes. */
export interface AskUserOption {
  value: string;
  label: string;
  description?: string;
}

export interface AskUserQuestion {
  key: string;
  title: string;
  type: "choice" | "text_input";
  options?: AskUserOption[];
  placeholder?: string;
}

/** A question on which an agent stands still. */
export interface AskUserPayload {
  title: string;
  description?: string;
  type: "choice" | "confirm" | "text_input";
  options?: AskUserOption[];
  /** A "choice" that also takes a typed answer. */
  allow_custom?: boolean;
  placeholder?: string;
  skippable?: boolean;
  /** A form in place of the single question. */
  questions?: AskUserQuestion[];
}

/** By question key; null for a question that was skipped or not answered. */
export type AskUserAnswers = Record<string, string | null>;

/** A text is an option's value, "confirmed", "declined" or typed. */
export type AskUserAnswer = string | { kind: "skip" } | { kind: "answers"; answers: AskUserAnswers; skipAll?: boolean };

export const isAskSkippable = (payload: AskUserPayload): boolean => payload.skippable === true;

export const hasAskQuestions = (
  payload: AskUserPayload,
): payload is AskUserPayload & { questions: AskUserQuestion[] } =>
  Array.isArray(payload.questions) && payload.questions.length > 0;

export const cleanAskAnswer = (text: string): string => sanitizeText(text, 2000);

const optionLabel = (options: AskUserOption[] | undefined, value: string): string =>
  options?.find((option) => option.value === value)?.label || cleanAskAnswer(value);

export const askAnswerLabel = (question: AskUserQuestion, value: string | null | undefined): string =>
  value ? optionLabel(question.options, value) : "Skipped";

export function askValueLabel(payload: Pick<Partial<AskUserPayload>, "type" | "options">, value: string): string {
  if (payload.type === "confirm" && value === "confirmed") return "Confirmed";
  if (payload.type === "confirm" && value === "declined") return "Cancelled";
  return optionLabel(payload.options, value);
}
