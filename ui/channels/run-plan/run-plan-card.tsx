/*
 * Shows a collapsible plan under an agent's message. The message's metadata yields a run
 * reference, or nothing is drawn; opening the card makes `useRun` load that run and poll it while
 * it goes on. The label starts from the message's tool count and changes to the run's own steps
 * and phases once an activity has been loaded. The body shows plan steps when they all have a
 * status, then the activity or a note in its place.
 */
import { Busy, countText, Icon, openPlace, placeAddress, placeLink } from "@core";
import { ChevronRight, ListChecks } from "lucide-react";
import { useId, useState } from "react";
import { planHasStatuses, type RunActivity, RunActivityView, RunPlanSteps, toggleSetMember } from "../../agents";
import type { ChannelMessage } from "../record";
import { loadRunForPlanCard } from "./load-run";
import { type RunReference, runReferenceOf } from "./run-reference";
import { type LoadRun, useRun } from "./use-run";
import "./run-plan.css";

/**
 * Before a run is loaded, 7 tool calls read "Plan · 7 steps". With two phases of 2 and 3 steps it
 * becomes "Plan · 5 steps · 2 phases".
 */
export function runPlanLabel(toolCalls: number, activity: RunActivity | null | undefined): string {
  if (!activity) return `Plan · ${countText(toolCalls, "step")}`;
  const steps = activity.segments.reduce((sum, segment) => sum + segment.stepCount, 0);
  // Phases may add up to zero steps; the message's count then stands in, so the label does not
  // drop to 0.
  return `Plan · ${countText(steps || toolCalls, "step")} · ${countText(activity.segments.length, "phase")}`;
}

export interface RunPlanCardProps {
  message: ChannelMessage;
  /**
   * Replaceable so that a test can answer without a network. Keep it the same function between
   * renders: a new one makes a new `loadAgain` in `useRun` and restarts the poll timer.
   */
  load?: LoadRun;
}

/** Under an agent's message: the run that it came from, to open. */
export function RunPlanCard({ message, load = loadRunForPlanCard }: RunPlanCardProps) {
  // The hooks live in `RunPlan`, so a message without a run sets up no state and no timers.
  const reference = runReferenceOf(message);
  return reference && <RunPlan {...reference} load={load} />;
}

function RunPlan({ traceId, toolCalls, load }: RunReference & { load: LoadRun }) {
  const [isOpen, setOpen] = useState(false);
  // Kept here and not in the body, so the opened phases outlast closing the card and each refresh
  // of the run.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const { run, note, loading } = useRun(traceId, isOpen, load);
  const bodyId = useId();
  const place = { kind: "run", id: traceId } as const;
  // Undefined until a run is there, null when the run has no timeline; the label treats both
  // alike, the note below does not.
  const activity = run?.activity;
  return (
    <div className="run-plan on-edge" data-testid="run-plan-card" data-trace-id={traceId}>
      <span className="gut">
        <Icon icon={ListChecks} />
      </span>
      <div className="run-plan-head">
        <button
          type="button"
          className="run-toggle"
          aria-expanded={isOpen}
          aria-controls={isOpen ? bodyId : undefined}
          onClick={() => setOpen((open) => !open)}
        >
          <span className="cut" data-testid="run-plan-label">
            {runPlanLabel(toolCalls, activity)}
          </span>
          <Icon icon={ChevronRight} size="sm" />
          {loading && <Busy label="Loading" />}
          {!activity && !loading && <span className="meta">Phases</span>}
        </button>
        <a href={`#${placeAddress(place)}`} className="meta" title={placeLink(place)} data-testid="run-plan-open">
          Open run
        </a>
      </div>
      {isOpen && (
        <div id={bodyId} data-testid="run-plan-body">
          {run && planHasStatuses(run.plan) && (
            <div data-testid="run-plan-steps-wrap">
              <RunPlanSteps plan={run.plan} />
            </div>
          )}
          {activity ? (
            <RunActivityView
              activity={activity}
              traceId={traceId}
              expanded={expanded}
              onToggle={(key) => setExpanded((before) => toggleSetMember(before, key))}
              onShowReceipt={() => openPlace(place)}
            />
          ) : (
            <RunNote note={note ?? (run && "No phase timeline for this run yet.")} />
          )}
        </div>
      )}
    </div>
  );
}

/**
 * No note means that neither a run nor a failure has come yet, hence the loading text.
 */
const RunNote = ({ note }: { note: string | null }) =>
  note ? (
    <p className="meta" data-testid="run-plan-note">
      {note}
    </p>
  ) : (
    <p className="meta">Loading plan…</p>
  );
