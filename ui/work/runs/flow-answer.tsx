/*
 * Shows an administrator what a paused workflow run asks and sends the answer. FlowAnswer loads
 * the question and loads it again when the run record changes; FlowAnswerForm sends the text and
 * then calls onSent, so that the owner can read the run anew. The draft is kept under a key of run
 * and step that the form and UnsentAnswer share, which is how text can still be shown after
 * somebody else has answered.
 */
import {
  Button,
  canActAsAdmin,
  cutText,
  FieldNote,
  isComposingKeyEvent,
  LinkButton,
  listOf,
  recordOf,
  requestAsAdmin,
  safePath,
  stripControlChars,
  TextArea,
  TextParts,
  textOf,
  useKeptText,
  useLoaded,
  useWrites,
} from "@core";
import { type FormEvent, type KeyboardEvent, useEffect, useState } from "react";
import type { RunRecord } from "../../agents";

/**
 * Limits both the typing in the field and the value that is sent.
 */
const ANSWER_MAX = 2000;

interface FlowQuestion {
  /** The step that asks: another one needs an answer of its own. */
  stepId: string;
  text: string;
}

/** What the run of a workflow wants to know; nothing while it doesn't ask. */
const readQuestion = (runId: string): Promise<FlowQuestion | null> =>
  requestAsAdmin(safePath`/api/admin/executions/${runId}`, {
    otherwise: "Could not load what the flow asks.",
    parse: (answer) => {
      const steps = listOf(recordOf(answer)["steps"]).map(recordOf);
      // The first waiting step is the one that is asked about; if none waits, the result is null.
      const step = steps.find(({ status }) => status === "awaiting_input");
      // An empty output counts as none, so the input of the step takes its place.
      const text = textOf(step?.["output_text"]) || textOf(step?.["input_text"]);
      return step ? { stepId: textOf(step["id"]) ?? "", text: stripControlChars(text).trim() } : null;
    },
  });

/**
 * Statuses with a text of their own. Others get the general one: 500 gives "Failed — HTTP 500."
 */
const REFUSALS: Readonly<Record<number, string>> = {
  401: "Admin session expired — re-enter the admin secret.",
  409: "Already answered (or no longer awaiting input).",
};

const sendAnswer = (runId: string, value: string): Promise<unknown> =>
  requestAsAdmin(safePath`/api/admin/flows/runs/${runId}/answer`, {
    method: "POST",
    json: { value },
    unanswered: "Network error — try again.",
    refusal: (status) => REFUSALS[status] ?? `Failed — HTTP ${status}.`,
  });

/**
 * Run and step together keep a draft from turning up under the next question: run A with step s1
 * gives "answer:A:s1".
 */
const answerTo = (runId: string, stepId: string) => `answer:${runId}:${stepId}`;

/** What was written when somebody else had answered. */
function UnsentAnswer({ keptAs }: { keptAs: string }) {
  // A successful sending empties the draft, so only text that was left behind appears here.
  const [text] = useKeptText(keptAs);
  return text && <p className="run-quiet">{`The question was answered. Not sent: ${text}`}</p>;
}

/** Lets an administrator answer a workflow that waits for a person. */
function FlowAnswerForm({ runId, stepId, onSent }: { runId: string; stepId: string; onSent: () => void }) {
  const [text, setText] = useKeptText(answerTo(runId, stepId));
  const [sent, setSent] = useState(false);
  const { error, running, write } = useWrites();
  const value = cutText(stripControlChars(text), ANSWER_MAX).trim();
  const send = () => {
    // The keyboard gets here without the button, so its disabled state alone wouldn't stop an
    // empty answer.
    if (!value) return;
    void write(
      "answer",
      () => sendAnswer(runId, value),
      () => {
        // Must be emptied once the answer is accepted, or UnsentAnswer would call it not sent as
        // soon as the question is gone.
        setText("");
        setSent(true);
        onSent();
      },
    );
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    send();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone stays a line break, and an Enter that ends the composing of a character must not
    // send.
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey) || isComposingKeyEvent(event.nativeEvent)) return;
    event.preventDefault();
    send();
  };
  if (sent) return <p role="status">Answer sent — resuming the flow…</p>;
  return (
    <form onSubmit={submit}>
      <TextArea
        rows={2}
        maxLength={ANSWER_MAX}
        aria-label="Answer"
        placeholder="Type your answer… (⌘/Ctrl+Enter to send)"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {error && <FieldNote error>{error}</FieldNote>}
      <Button kind="primary" type="submit" small disabled={!value} busy={running("answer")}>
        Send answer
      </Button>
    </form>
  );
}

/** The question of a workflow's run, with the place for its answer. */
export function FlowAnswer({ run, onSent }: { run: RunRecord; onSent: () => void }) {
  const { value: question, error, reload } = useLoaded(canActAsAdmin() ? run.id : null, readQuestion);
  // The record for which the question was last read. It starts with the first one, since useLoaded
  // reads for that already; only a later record causes a reload.
  const [shown, setShown] = useState(run);
  const [last, setLast] = useState(question);
  // Outlives the question, because its stepId is needed to find the draft afterwards. The
  // comparison keeps this set during rendering from going round for ever.
  if (question && question !== last) setLast(question);
  useEffect(() => {
    // Each reading of the run may bring its next question.
    if (run !== shown) void reload({ quiet: true }).then(() => setShown(run));
  }, [run, shown, reload]);
  // An error shows only when there is no question; otherwise the form stays, with what is being
  // typed.
  if (!question && error)
    return (
      <FieldNote error>
        {error} <LinkButton onClick={() => void reload()}>Retry</LinkButton>
      </FieldNote>
    );
  if (!question) return last && <UnsentAnswer keptAs={answerTo(run.id, last.stepId)} />;
  // The form is keyed by step: without that, the next question would meet a form that still says
  // the last answer was sent.
  return (
    <section className="run-question" aria-label="Question">
      <h3 className="tone-attention">Flow is asking for input</h3>
      <p>
        <TextParts text={question.text || "This run is paused, waiting for your input."} />
      </p>
      <FlowAnswerForm key={question.stepId} runId={run.id} stepId={question.stepId} onSent={onSent} />
    </section>
  );
}
