/*
 * Lets someone fill in a form and send it, in a window that shows either the questions or the
 * receipt. The answers are kept as one JSON text under a key made from the form's id, and each
 * change writes the whole set again. The answers read back from that text decide which questions
 * are visible, and on submit just the visible ones are checked. A successful submission ends the
 * kept text and brings up the receipt, from which the questions can be opened anew.
 */
import { Button, EmptyState, FieldNote, getUserData, recordOf, TextParts, useKeptText, useWrites } from "@core";
import { CircleCheck, ClipboardList } from "lucide-react";
import { type FormEvent, useEffect, useMemo, useRef, useState } from "react";
import { type CrewlineForm, type CrewlineSubmission, submitCrewlineForm } from "../../../crewline";
import { type FormAnswers, isFieldVisible, validateFieldAnswer } from "./form-answers";
import { FormFieldInput } from "./form-field-input";
import { FormWindow } from "./form-window";

export interface FormRunnerProps {
  form: CrewlineForm;
  onClose: () => void;
  onSubmitted: (submission: CrewlineSubmission) => void;
}

/** A form as those see it who fill it in. */
export function FormRunner({ form, onClose, onSubmitted }: FormRunnerProps) {
  // Null shows the questions. Going back to null mounts them afresh, so errors of the last round
  // are gone.
  const [submission, setSubmission] = useState<CrewlineSubmission | null>(null);
  const finish = (received: CrewlineSubmission) => {
    setSubmission(received);
    onSubmitted(received);
  };
  return (
    <FormWindow icon={ClipboardList} title={form.name} onClose={onClose}>
      <div className="scroll form-body">
        {submission ? (
          <Received form={form} submission={submission} onAgain={() => setSubmission(null)} />
        ) : (
          <Questions form={form} onReceived={finish} />
        )}
      </div>
    </FormWindow>
  );
}

function Questions({ form, onReceived }: { form: CrewlineForm; onReceived: (submission: CrewlineSubmission) => void }) {
  const [kept, keep, endKept] = useKeptText(`form:${form.id}`);
  // Takes over just the ids the form still has, so an answer to a question deleted since is
  // dropped: kept {"a":0,"z":2} with a form that has only a gives {a: 0}. The test is "in" and not
  // truth, so that false, 0 and "" survive.
  const answers = useMemo((): FormAnswers => {
    const all = recordOf(kept ? JSON.parse(kept) : null);
    return Object.fromEntries(form.fields.flatMap(({ id }) => (id in all ? [[id, all[id]]] : [])));
  }, [kept, form]);
  // Filled on submit and not while typing, so a message stays until the next attempt.
  const [errors, setErrors] = useState<Readonly<Record<string, string>>>({});
  const { error, running, write } = useWrites("Submission failed.");
  // Worked out on each render, so an answer can show or hide other questions at once.
  const visible = form.fields.filter((field) => isFieldVisible(field, answers));

  const questions = useRef<HTMLFormElement>(null);
  // Focuses the first control inside the match and does nothing if there is none. The effect below
  // uses it after mounting, when the ref is set; run again on later renders, it would pull the
  // focus back to the first question while someone types.
  const goTo = (question: string) =>
    questions.current?.querySelector<HTMLElement>(`${question} :is(input, select, textarea)`)?.focus();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it opens
  useEffect(() => goTo("[data-field]"), []);

  const submit = (event: FormEvent<HTMLFormElement>) => {
    // Without this the browser would submit the form itself and leave the page.
    event.preventDefault();
    const lacks = visible.flatMap((field) => {
      const lack = validateFieldAnswer(field, answers[field.id]);
      return lack ? [[field.id, lack] as const] : [];
    });
    // Set even when nothing is lacking, since that clears the messages of the attempt before.
    setErrors(Object.fromEntries(lacks));
    const [first] = lacks;
    // The lacks follow the order of the questions, so the first is the topmost. An id can hold
    // quotes or backslashes, which would break the selector unless escaped.
    if (first) return goTo(`[data-field="${CSS.escape(first[0])}"]`);
    const send = () => submitCrewlineForm(form.id, { data: answers, submittedBy: getUserData()?.email || undefined });
    // The kept answers end only once a submission has been received, so a failed attempt can be
    // sent again without retyping.
    void write("submit", send, (received) => {
      endKept();
      onReceived(received);
    });
  };

  return (
    <form ref={questions} className="form-column" noValidate onSubmit={submit}>
      {form.description && (
        <p className="form-about">
          <TextParts text={form.description} />
        </p>
      )}
      {visible.length === 0 && <p className="form-about">This form has no fields.</p>}
      {visible.map((field) => (
        <div key={field.id} data-field={field.id}>
          <FormFieldInput
            field={field}
            answer={answers[field.id]}
            error={errors[field.id]}
            onAnswer={(answer) => keep(JSON.stringify({ ...answers, [field.id]: answer }))}
          />
        </div>
      ))}
      {error && <FieldNote error>{error}</FieldNote>}
      <Button kind="primary" type="submit" busy={running("submit")} busyLabel="Submitting…">
        Submit
      </Button>
    </form>
  );
}

interface ReceivedProps {
  form: CrewlineForm;
  submission: CrewlineSubmission;
  onAgain: () => void;
}

function Received({ form, submission: { id, taskId }, onAgain }: ReceivedProps) {
  // Shown only if the form creates tasks, so the sentence about a missing id does not appear for
  // other forms.
  const outcome = taskId
    ? `A task was created from this submission (task ${taskId}).`
    : "This form auto-creates a task, but no task id was returned.";
  return (
    <EmptyState
      className="form-received"
      role="status"
      icon={CircleCheck}
      title="Submission received"
      action={
        <Button autoFocus onClick={onAgain}>
          Submit another response
        </Button>
      }
    >
      {`ID ${id}`}
      {form.createsTask && (
        <>
          <br />
          {outcome}
        </>
      )}
    </EmptyState>
  );
}
