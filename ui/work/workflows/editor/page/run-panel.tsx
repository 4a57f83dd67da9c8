/*
 * Starts a flow by hand with one message and shows what came of it in the same panel. Submitting
 * clears the last outcome, sends the message through runFlow, and turns the answer or the failure
 * into one text for the output block. A run id found in the answer adds a button that opens that
 * run. Apart from this, the runs that wait for somebody are loaded by the flow's id and listed
 * below.
 */
import {
  Button,
  Field,
  failureText,
  keepComposedEnter,
  openPlace,
  recordOf,
  statusText,
  TextParts,
  textOf,
  useKeptText,
  useLoaded,
  wasAnswered,
} from "@core";
import { type FormEvent, useState } from "react";
import { listWaitingRuns, RunList } from "../../automation";
import { runFlow } from "../../model";
import { PanelFailure } from "../fields/panel-failure";

const DURABLE_TEXT = `This flow pauses at its "Ask user" / "Claude Code" step. Watch it in Console → Monitoring → Runs (amber "Awaiting input" badge) — answer there, or reply in the step's channel (Claude Code's reply resumes it automatically).`;

/**
 * A direct run shows its whole answer as indented JSON, a durable one only that it was dispatched
 * and where to reply. With the executionId "r1" the first line ends in "lane — run r1."; without
 * an id the dash goes, too.
 */
function outputOf(answer: unknown, durable: boolean): string {
  if (!durable) return JSON.stringify(answer, null, 2);
  const run = textOf(recordOf(answer)["executionId"]);
  return `Dispatched on the durable lane${run ? ` — run ${run}` : ""}.\n${DURABLE_TEXT}`;
}

/** The status, and the engine's reason where it gives one. */
function failureOf(failure: unknown): string {
  // Only an answered failure is read for its status and message; the others have no such pair to
  // show.
  if (!wasAnswered(failure)) return failureText(failure, "Execution failed");
  const status = statusText(failure.status);
  // A message that only repeats the status text is dropped, so the same words don't stand there
  // twice.
  return failure.message === status ? status : `${status}\n${failure.message}`;
}

/** The panel ends with the button that was pressed, so what comes of it would appear below the window. */
const bringIntoView = (outcome: Element | null) => outcome?.scrollIntoView?.({ block: "nearest" });

export interface RunPanelProps {
  flowId: string;
  /** The run may wait for an answer, longer than any request does. */
  durable: boolean;
}

/** Starts the flow as the engine has it, and shows what came of it. */
export function RunPanel({ flowId, durable }: RunPanelProps) {
  /** It stays after a run: the next one often tries the same. */
  const [message, setMessage] = useKeptText(`run-flow:${flowId}`);
  const [running, setRunning] = useState(false);
  // Null hides the output block; an empty text would still show it.
  const [output, setOutput] = useState<string | null>(null);
  const [runId, setRunId] = useState<string>();
  const waiting = useLoaded(flowId, listWaitingRuns);
  const isReady = message.trim() !== "";

  const run = async (event: FormEvent) => {
    event.preventDefault();
    // Checked here besides the button, so a submit during a run sends nothing. Spaces alone count
    // as no message, but a message that passes is sent untrimmed.
    if (!isReady || running) return;
    setRunning(true);
    // Cleared before the request, so the last run's text and button can't be taken for the new
    // one's. It also unmounts the output block, and its ref scrolls to the new outcome only when
    // the block is mounted again.
    setOutput(null);
    setRunId(undefined);
    const answered = (answer: unknown) => {
      setRunId(textOf(recordOf(answer)["executionId"]));
      return outputOf(answer, durable);
    };
    // A rejected run becomes text as well, so the line after this is reached and the button is
    // freed.
    setOutput(await runFlow(flowId, message, { durable }).then(answered, failureOf));
    setRunning(false);
  };
  return (
    <section aria-label="Run manually">
      <header className="flow-part">
        <h2>Run manually</h2>
      </header>
      <p className="meta">
        Fire the manual trigger with an input message. Save your edits first to run the latest version; the flow must be
        Active.
      </p>
      <form className="acts" onSubmit={(event) => void run(event)} onKeyDown={keepComposedEnter}>
        <Field
          aria-label="Message"
          placeholder="Enter a message to run the flow"
          value={message}
          onChange={(event) => setMessage(event.target.value)}
        />
        <Button type="submit" disabled={!isReady} busy={running}>
          Run
        </Button>
      </form>
      {output !== null && (
        <div ref={bringIntoView}>
          <pre className="flow-output mono scroll" role="status">
            <TextParts text={output} />
          </pre>
          {runId && (
            <Button small onClick={() => openPlace({ kind: "run", id: runId })}>
              Open run
            </Button>
          )}
        </div>
      )}
      {waiting.value && waiting.value.length > 0 && (
        <>
          <h3>Runs that wait for somebody</h3>
          <RunList runs={waiting.value} />
        </>
      )}
      <PanelFailure error={null} loaded={waiting} />
    </section>
  );
}
