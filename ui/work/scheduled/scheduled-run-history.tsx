/*
 * Shows the runs of a task as a list whose rows unfold to their details, or the loading, failed or
 * empty state in its place. The list holds the id of the open row and passes each row a flag and a
 * toggle, so the rows keep no state. Outcome, tone and detail all come from scheduledRunOutcome,
 * and times are formatted in the timezone given.
 */
import { Bones, Button, Icon, isValidRunId, type Loaded, mergeClassNames, openPlace } from "@core";
import {
  Check,
  ChevronDown,
  ChevronRight,
  CirclePause,
  CircleQuestionMark,
  Hourglass,
  LoaderCircle,
  type LucideIcon,
  Minus,
  OctagonX,
  X,
} from "lucide-react";
import { useId, useState } from "react";
import { scheduledAlertKey } from "./alerts-store";
import type { ScheduledRun } from "./scheduled-records";
import { deliveryText, formatScheduleTime, holdCauseText, scheduledRunOutcome } from "./scheduled-texts";

/**
 * Keyed by the label that scheduledRunOutcome returns, so a label reworded there needs the same
 * change here. One that is not listed gets the LoaderCircle icon.
 */
const ICONS: Record<string, LucideIcon> = {
  Succeeded: Check,
  Failed: X,
  "Waiting for you": Hourglass,
  "Outcome unknown": CircleQuestionMark,
  Blocked: OctagonX,
  Skipped: Minus,
  Interrupted: CirclePause,
};

export interface ScheduledRunHistoryProps {
  loaded: Loaded<ScheduledRun[]>;
  timezone: string;
  /** The alert keys of those that the user has not seen. */
  unread: ReadonlySet<string>;
}

export function ScheduledRunHistory({ loaded, timezone, unread }: ScheduledRunHistoryProps) {
  // One id for the whole list, so at most one row is open: opening another closes the first, and
  // pressing the open one sets it back to null.
  const [openId, setOpenId] = useState<string | null>(null);
  const { value: runs, error } = loaded;
  // The placeholder shows only while there are neither runs nor an error, so a reload with runs at
  // hand does not blank the list.
  if (!runs && !error) return <Bones label="Loading history" />;
  // An error wins over runs that were loaded earlier; Retry loads again and shows as busy
  // meanwhile.
  if (error)
    return (
      <div className="words">
        <p className="tone-danger" role="alert">
          {error}
        </p>
        <Button small busy={loaded.loading} onClick={() => void loaded.reload()}>
          Retry
        </Button>
      </div>
    );
  if (!runs?.length) return <p className="words meta">No runs yet. The first run will appear here.</p>;
  return (
    <ul>
      {runs.map((run) => (
        <RunRow
          key={run.id}
          run={run}
          timezone={timezone}
          isUnread={unread.has(scheduledAlertKey(run))}
          isOpen={run.id === openId}
          onToggle={() => setOpenId(run.id === openId ? null : run.id)}
        />
      ))}
    </ul>
  );
}

interface RunRowProps {
  run: ScheduledRun;
  timezone: string;
  isUnread: boolean;
  isOpen: boolean;
  onToggle: () => void;
}

/**
 * The button refers to the details by id only while they are open, because the element does not
 * exist otherwise. useId keeps that id distinct for each row.
 */
function RunRow({ run, timezone, isUnread, isOpen, onToggle }: RunRowProps) {
  const { label, tone } = scheduledRunOutcome(run);
  const bodyId = useId();
  // Without a tone there is no class; with one, the icon and the label share it.
  const toneClass = tone && `tone-${tone}`;
  return (
    <li>
      <button
        type="button"
        className={mergeClassNames("item scheduled-run", isUnread && "unread")}
        aria-expanded={isOpen}
        aria-controls={isOpen ? bodyId : undefined}
        onClick={onToggle}
      >
        <span className={mergeClassNames("mark", toneClass)}>
          <Icon icon={ICONS[label] ?? LoaderCircle} />
        </span>
        <span className="item-body item-line">
          <span className={mergeClassNames("scheduled-outcome", toneClass)}>{label}</span>
          <span className="item-title">{formatScheduleTime(run.scheduled_for, timezone)}</span>
          {isUnread && <span className="dot" role="img" aria-label="Unread" />}
          <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
        </span>
      </button>
      {isOpen && (
        <div id={bodyId} className="scheduled-more">
          <RunFacts run={run} timezone={timezone} />
        </div>
      )}
    </li>
  );
}

function RunFacts({ run, timezone }: { run: ScheduledRun; timezone: string }) {
  const hold = holdCauseText(run.hold_cause);
  const delivery = deliveryText(run.delivery_status);
  // The finish time may come in either field; finished_at is preferred.
  const finished = formatScheduleTime(run.finished_at ?? run.completed_at, timezone);
  // The full result is opened by the trace id, not by the run's own id, and the button appears
  // only if that id is valid.
  const { trace_id: traceId } = run;
  // Pairs with an empty value are skipped when drawn. Attempts are given only from the second on:
  // one try says nothing new, and null is used in place of a count of 0, which React would print
  // as a bare "0".
  const facts = [
    ["Scheduled for", `${formatScheduleTime(run.scheduled_for, timezone)} (${timezone})`],
    ["Finished", finished],
    ["Attempts", run.attempt_count > 1 ? run.attempt_count : null],
    ["Reason", run.reason],
    ["Delivery", delivery],
  ];
  return (
    <>
      <p>{scheduledRunOutcome(run).detail}</p>
      {hold && <p>{hold}</p>}
      {run.acted_outward && <p>This run acted outside QOR before it stopped. It is never rerun automatically.</p>}
      <dl className="pairs">
        {facts.map(
          ([name, value]) =>
            value && (
              <div key={name}>
                <dt>{name}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
      {isValidRunId(traceId) && (
        <Button small onClick={() => openPlace({ kind: "run", id: traceId })}>
          Open full result
        </Button>
      )}
    </>
  );
}
