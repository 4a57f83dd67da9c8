/*
 * Turns a value of unknown shape into a question that a card can draw. Reading and judging are
 * separate steps: readAskPayload drops each unusable field and keeps the rest, then
 * parseAskPayload refuses a question that cannot be asked and cuts long lists. Callers that can
 * use an incomplete question take the first step alone.
 */
import { listOf } from "@core";
import { asFields, isFilled } from "../wire-values";
import type { AskUserOption, AskUserPayload, AskUserQuestion } from "./ask-user";

const MAX_OPTIONS = 50;
const MAX_QUESTIONS = 4;
const TYPES = ["choice", "confirm", "text_input"] as const;

const filled = (value: unknown): string | undefined => (isFilled(value) ? value : undefined);
/**
 * An empty list becomes undefined, so the check in parseAskPayload can treat a list whose entries
 * were all dropped like a missing one.
 */
const orNone = <T>(list: T[]): T[] | undefined => (list.length ? list : undefined);

/**
 * An entry without a usable value is dropped, as choosing it could send nothing. One without a
 * label shows its value: { value: "y" } is labelled "y".
 */
const readOptions = (value: unknown): AskUserOption[] =>
  listOf(value).flatMap((entry) => {
    const option = asFields(entry);
    if (!isFilled(option?.value)) return [];
    const { value: answer, label, description } = option;
    return [{ value: answer, label: filled(label) ?? answer, description: filled(description) }];
  });

const readQuestions = (value: unknown): AskUserQuestion[] =>
  listOf(value).flatMap((entry) => {
    const question = asFields(entry);
    if (!isFilled(question?.key) || !isFilled(question.title)) return [];
    const { key, title, type, options, placeholder } = question;
    return [
      {
        key,
        title,
        type: type === "choice" ? type : "text_input",
        options: orNone(readOptions(options)),
        placeholder: filled(placeholder),
      },
    ];
  });

/** A question as an agent wrote it, without the fields that no card could show. */
export function readAskPayload(value: unknown): Omit<AskUserPayload, "type"> & { type?: AskUserPayload["type"] } {
  const ask = asFields(value) ?? {};
  return {
    title: filled(ask.title) ?? "",
    type: TYPES.find((type) => type === ask.type),
    description: filled(ask.description),
    placeholder: filled(ask.placeholder),
    options: orNone(readOptions(ask.options)),
    questions: orNone(readQuestions(ask.questions)),
    allow_custom: ask.allow_custom === true || undefined,
    skippable: ask.skippable === true || undefined,
  };
}

/** A question as the engine keeps it, within bounds; null when no card could ask it. */
export function parseAskPayload(value: unknown): AskUserPayload | null {
  const { title, type, options, questions, ...ask } = readAskPayload(value);
  // Only a choice can lack a way to answer, so it needs options, a form or leave to type. The
  // other types bring their own.
  if (!title || !type || (type === "choice" && !options && !questions && !ask.allow_custom)) return null;
  return {
    ...ask,
    title,
    type,
    options: options?.slice(0, MAX_OPTIONS),
    questions: questions
      ?.slice(0, MAX_QUESTIONS)
      .map((question) => ({ ...question, options: question.options?.slice(0, MAX_OPTIONS) })),
  };
}

/** Asks for a typed answer where the question itself was lost. */
export const fallbackAskPayload = (title: string | null): AskUserPayload => ({
  title: title || "The agent is waiting for your answer",
  type: "text_input",
});
