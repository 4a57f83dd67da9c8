/*
 * Draws a run's activity as a list of phases that open to show their steps. It keeps no state: the
 * caller holds the set of open keys, a click reports the segment's key through onToggle, and the
 * new set comes back as a prop. Labels, links, steps and times are worked out from the parsed
 * activity at each drawing.
 */
import { countText, Icon, LinkButton } from "@core";
import { ChevronDown, ChevronRight } from "lucide-react";
import { type RunActivity, type RunActivitySegment, segmentLinks, segmentSteps } from "./run-activity";
import { formatSegmentDuration, formatStepTime } from "./run-durations";
import { RUN_PHASE_INFO, runStepLabel } from "./run-phases";
import { RunSpan } from "./run-span";
import "./runs.css";

export interface RunActivityViewProps {
  activity: RunActivity;
  /**
   * Needed to tell this run's own done-check from others; see segmentLinks.
   */
  traceId: string;
  /** The keys of the open segments. */
  expanded: ReadonlySet<string>;
  /**
   * Gets the key of the clicked segment, open or not; the caller adds it to the set or takes it
   * out.
   */
  onToggle: (segmentKey: string) => void;
  /**
   * Without it no receipt link is drawn, even when the segment has a receipt.
   */
  onShowReceipt?: () => void;
}

/** What a run did: its phases, each with its steps. */
export function RunActivityView(props: RunActivityViewProps) {
  const { activity, expanded } = props;
  return (
    <section>
      <h3 className="run-head">Activity</h3>
      {activity.truncated && <p className="meta">Showing latest activity only</p>}
      <ol>
        {activity.segments.map((segment) => (
          <li key={segment.key}>
            <Segment {...props} segment={segment} isOpen={expanded.has(segment.key)} />
          </li>
        ))}
      </ol>
    </section>
  );
}

interface SegmentProps extends RunActivityViewProps {
  segment: RunActivitySegment;
  isOpen: boolean;
}

/**
 * One phase: its line, and its steps when open. The button is disabled when the segment lists no
 * steps, as there would be nothing to unfold.
 */
function Segment({ activity, traceId, segment, isOpen, onToggle, onShowReceipt }: SegmentProps) {
  const { label, icon } = RUN_PHASE_INFO[segment.phase];
  const { approvalId, receipt } = segmentLinks(activity, segment, traceId);
  // Null when an end is missing or lies before the start; the line then shows the count alone.
  const duration = formatSegmentDuration(segment.startedAt, segment.endedAt);
  // This is the segment's stated count, which can be higher than the number of rows that open
  // below it: ids without a known step are dropped in parsing, and long lists are cut.
  const count = countText(segment.stepCount, "step");
  return (
    <>
      <div className="run-line on-edge">
        <span className={segment.phase === "waiting" ? "gut tone-attention" : "gut"}>
          <Icon icon={icon} size="sm" />
        </span>
        <button
          type="button"
          className="run-toggle"
          aria-expanded={isOpen}
          disabled={segment.stepIds.length === 0}
          onClick={() => onToggle(segment.key)}
        >
          {label}
          {segment.stepIds.length > 0 && <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />}
        </button>
        {approvalId && <a href="#/console/approvals">View approval</a>}
        {receipt && onShowReceipt && (
          <LinkButton className="tone-accent" onClick={onShowReceipt}>
            View receipt
          </LinkButton>
        )}
        <span className="grow" />
        <RunSpan {...segment} tone={segment.phase === "waiting" && "attention"} />
        <span className="meta">{duration ? `${duration} · ${count}` : count}</span>
      </div>
      {isOpen && (
        <ol className="run-steps">
          {segmentSteps(activity, segment).map((step) => (
            <li key={step.id}>
              <span className="grow cut">{runStepLabel(step)}</span>
              {step.status && <span>{step.status}</span>}
              {step.at && <time dateTime={step.at}>{formatStepTime(step.at)}</time>}
            </li>
          ))}
        </ol>
      )}
    </>
  );
}
