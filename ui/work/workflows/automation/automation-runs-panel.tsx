/*
 * Shows the past runs and counters of one automation and offers pause, resume and delete for it.
 * Runs and counters load separately for the same choice of ids, so either can appear without the
 * other. Both writes go through one `useWrites`, whose running state disables the buttons and
 * whose error is shown in preference to a loading error. The panel keeps no copy of the enabled
 * state: it reports a successful change to its parent and shows whatever comes back as a prop.
 */
import { Busy, Button, FieldNote, useLoaded, useWrites } from "@core";
import { useState } from "react";
import {
  deleteAutomationTrigger,
  getChannelHookStats,
  listFlowExecutions,
  setChannelHookEnabled,
} from "./automation-client";
import { RunList } from "./run-list";
import "./automation.css";

export interface AutomationRunsPanelProps {
  flowId: string;
  /**
   * One id for two uses: the workflow's trigger when deleting, the channel's hook when toggling or
   * reading runs and counters.
   */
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
  // The request covers 100 runs of the whole workflow, and those of this hook are picked out
  // afterwards, so a busy workflow can push older ones off the list.
  const runs = useLoaded(choice, (chosen, signal) => listFlowExecutions(chosen.flowId, chosen.hookId, signal));
  // A failed read gives null instead of an error, so the counters are then simply absent.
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
  // A failed delete brings the plain "Delete" button back, so another try has to be confirmed
  // again.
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
      {runs.value?.length === 0 && (
        <p className="meta" data-testid="automation-no-runs">
          No runs yet. It starts when a matching message is posted.
        </p>
      )}
      {(error ?? runs.error) && <FieldNote error>{error ?? runs.error}</FieldNote>}
    </div>
  );
}
