/*
 * Draws several questions as one form and hands over all answers at once. The kept text is the
 * only store: each render reads the answers from its JSON, and each change writes the whole set
 * back through put. A question is open while its key is missing or its text blank, and skipped
 * while its value is null.
 */
import { Button, ShownPart, useKeptText } from "@core";
import { TypedAnswer } from "./answer-field";
import { type AskUserAnswer, type AskUserQuestion, CHOICES_AT_ONCE } from "./ask-user";

/** By question key. Null for a skipped question; none for one that is still open. */
type GivenAnswers = ReadonlyMap<string, string | null>;

/**
 * An empty text gives an empty map. Text that is not JSON throws, so callers must know that a form
 * wrote it or catch the error.
 */
export const readAnswers = (kept: string): GivenAnswers =>
  new Map(Object.entries<string | null>(kept ? JSON.parse(kept) : {}));

/** What was written for a question of which nothing else is known any more. */
export function writtenAnswers(kept: string): string[] {
  try {
    // {"a":"x","b":null} gives ["x"]. A plain "{hm" fails to parse and comes back whole from the
    // last line, while blank text gives an empty list.
    if (kept.startsWith("{")) return [...readAnswers(kept).values()].filter(isAnswer);
  } catch {
    // It only begins like a form.
  }
  return [kept].filter(isAnswer);
}

export interface AskUserQuestionFormProps {
  /** Under which name the answers stay until the question is over. */
  keptAs: string;
  questions: readonly AskUserQuestion[];
  skippable?: boolean;
  onSubmit: (answer: Extract<AskUserAnswer, { kind: "answers" }>) => void;
}

const isAnswer = (answer: string | null | undefined): answer is string => Boolean(answer?.trim());

/** Several questions that are answered together. */
export function AskUserQuestionForm({ keptAs, questions, skippable, onSubmit }: AskUserQuestionFormProps) {
  const [kept, keep] = useKeptText(keptAs);
  const answers = readAnswers(kept);
  // Null counts as settled, undefined and blank text do not.
  const isComplete = questions.every(({ key }) => answers.get(key) === null || isAnswer(answers.get(key)));

  // Undefined removes the key and so opens the question again; null marks it as skipped. The map
  // is copied first, as the current one belongs to this render.
  const put = (key: string, answer: string | null | undefined) => {
    const next = new Map(answers);
    if (answer === undefined) next.delete(key);
    else next.set(key, answer);
    keep(JSON.stringify(Object.fromEntries(next)));
  };
  // Skipping all still sends what was already answered: with "red" for a and b open, it gives a
  // "red", b null and skipAll true.
  const hand = (skipAll: boolean) => {
    const given = questions.map(({ key }) => {
      const answer = answers.get(key);
      return [key, isAnswer(answer) ? answer : null] as const;
    });
    // Spreading false adds nothing, so an ordinary submit carries no skipAll key.
    onSubmit({ kind: "answers", answers: Object.fromEntries(given), ...(skipAll && { skipAll }) });
  };
  // Enter in a field comes here without the button, so its disabled state alone would not hold
  // back an incomplete form.
  const submit = () => {
    if (isComplete) hand(false);
  };

  return (
    <>
      <ol className="ask-form">
        {questions.map((question, index) => {
          const { key, title, type, options, placeholder } = question;
          const answer = answers.get(key);
          // A skip replaces the earlier answer with null, so taking it back leaves the question
          // empty.
          const skipped = answer === null;
          return (
            <li key={key} data-question={key}>
              <div className="ask-question">
                <span className="grow">{`${index + 1}. ${title}`}</span>
                {skippable && (
                  <Button
                    kind="quiet"
                    small
                    aria-pressed={skipped}
                    onClick={() => put(key, skipped ? undefined : null)}
                  >
                    {skipped ? "Skipped" : "Skip"}
                  </Button>
                )}
              </div>
              {type === "choice" && options?.length ? (
                <fieldset className="ask-options" aria-label={title} disabled={skipped}>
                  <ShownPart of={options} atOnce={CHOICES_AT_ONCE}>
                    {({ value, label, description }, at) => (
                      <Button
                        key={at}
                        title={description}
                        aria-pressed={answer === value}
                        onClick={() => put(key, value)}
                      >
                        {label}
                      </Button>
                    )}
                  </ShownPart>
                </fieldset>
              ) : (
                <TypedAnswer
                  aria-label={title}
                  placeholder={skipped ? "Skipped" : placeholder || "Type your answer"}
                  disabled={skipped}
                  value={answer ?? ""}
                  onChange={(event) => put(key, event.target.value)}
                  onEnter={submit}
                />
              )}
            </li>
          );
        })}
      </ol>
      <div className="ask-acts">
        <Button kind="primary" disabled={!isComplete} onClick={submit}>
          Submit
        </Button>
        {skippable && (
          <Button kind="quiet" onClick={() => hand(true)}>
            Skip all
          </Button>
        )}
      </div>
    </>
  );
}
