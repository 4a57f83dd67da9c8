/*
 * Draws a list of runs in the order given, each with a button that opens the run and, where its
 * input text names one, a button that opens the message in its channel.
 */
import { Button, LOCAL_DATE_TIME, openPlace, timeText } from "@core";
import { type HookRun, parseRunSource, runStatusLabel } from "./automation-runs";
import "./automation.css";

/** Runs of a workflow, each with the way to it and to the message that has started it. */
export function RunList({ runs }: { runs: readonly HookRun[] }) {
  if (runs.length === 0) return null;
  return (
    <ul className="automation-run-list scroll" data-testid="automation-run-list">
      {runs.map(({ id, status, createdAt, inputText, error }) => {
        // An input text that parses to nothing gives the empty object here, so both names are
        // undefined and the row keeps just its run button.
        const { slug, messageId } = parseRunSource(inputText) ?? {};
        return (
          <li key={id}>
            <Button kind="quiet" small flush title="Open run" onClick={() => openPlace({ kind: "run", id })}>
              {runStatusLabel(status)}
            </Button>
            <span className="meta grow">{`${timeText(LOCAL_DATE_TIME, createdAt, createdAt)}${error ? ` · ${error}` : ""}`}</span>
            {slug && messageId && (
              <Button small onClick={() => openPlace({ kind: "channel", slug, threadRootId: messageId })}>
                Open message
              </Button>
            )}
          </li>
        );
      })}
    </ul>
  );
}
