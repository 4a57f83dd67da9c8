import { Busy, Button, FieldNote, LOCAL_DATE_TIME, openPlace, timeText, useLoaded, useWrites } from "@core";
import { useState } from "react";
import {
  deleteAutomationTrigger,
  getChannelHookStats,
  listFlowExecutions,
  setChannelHookEnabled,
} from "./automation-client";
import { type HookRun, parseRunSource, runStatusLabel } from "./automation-runs";
import "./automation.css";

export interface AutomationRunsPanelProps {
  flowId: string;
  hookId: string;
  channelSlug: string;
  enabled: boolean;
  /** Told once the engine has taken it over. */
  onEnabledChange: (enabled: boolean) => void;
  onDeleted: () => void;
}

/** What came of an automation so far; it can be paused, taken up again and deleted here. */
export function AutomationRunsPanel(props: AutomationRunsPanelProps) {
  const { flowId, hookId, channelSlug, enabled, onEnabledChange, onDeleted } = props;
  const choice = { flowId, hookId, channelSlug };
  const runs = useLoaded(choice, (chosen, signal) => listFlowExecutions(chosen.flowId, chosen.hookId, signal));
  const stats = useLoaded(choice, (chosen, signal) => getChannelHookStats(chosen.channelSlug, chosen.hookId, signal));
  const [isAsking, setAsking] = useState(false);
  const { error, running, write } = useWrites();
  const isBusy = running();

  const toggle = () =>
    write(
      "hook",
      () => setChannelHookEnabled(channelSlug, hookId, !enabled),
      () => onEnabledChange(!enabled),
    );
  const remove = async () => {
    if (!(await write("hook", () => deleteAutomationTrigger(flowId, hookId), onDeleted))) setAsking(false);
  };

  return (
    <div className="automation-runs" data-testid="automation-runs">
      <div className="acts">
        <Button
          small
          disabled={isBusy}
          data-testid="automation-toggle"
          // The second press of a double click would undo the first.
          onClick={({ detail }) => detail < 2 && void toggle()}
        >
          {enabled ? "Pause" : "Resume"}
        </Button>
        {isAsking ? (
          <>
            <Button
              small
              kind="danger"
              disabled={isBusy}
              data-testid="automation-delete-confirm"
              autoFocus
              // It stands where "Delete" stood, and nobody answers a question with a double click.
              onClick={({ detail }) => detail < 2 && void remove()}
            >
              Delete automation
            </Button>
            <Button small disabled={isBusy} onClick={() => setAsking(false)}>
              Keep
            </Button>
          </>
        ) : (
          <Button small disabled={isBusy} data-testid="automation-delete" onClick={() => setAsking(true)}>
            Delete
          </Button>
        )}
        <span className="meta" data-testid="automation-state">
          {enabled ? "Active" : "Paused"}
        </span>
      </div>
      {stats.value && (
        <p className="meta" data-testid="automation-stats">
          {`${stats.value.dispatched} started · ${stats.value.deduped} skipped as duplicates · ${stats.value.blocked} blocked`}
        </p>
      )}
      <h3>Recent runs</h3>
      {runs.loading && !runs.value ? (
        <p className="meta">
          <Busy /> Loading runs…
        </p>
      ) : (
        runs.value && <RunList runs={runs.value} />
      )}
      {(error ?? runs.error) && <FieldNote error>{error ?? runs.error}</FieldNote>}
    </div>
  );
}

function RunList({ runs }: { runs: readonly HookRun[] }) {
  if (runs.length === 0)
    return (
      <p className="meta" data-testid="automation-no-runs">
        No runs yet. It starts when a matching message is posted.
      </p>
    );
  return (
    <ul className="automation-run-list scroll" data-testid="automation-run-list">
      {runs.map(({ id, status, createdAt, inputText, error }) => {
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
