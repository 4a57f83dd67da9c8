/*
 * Draws what is known of one run, from goal and outcome to plan, steps, criteria and artifacts.
 * RunRecordCard is handed the record and doesn't read it; the Refresh button and a sent answer
 * both go through onRefresh, and a new record comes back as a prop. Between records it remembers
 * two things: what RunControl reported about the right to control, which RunScreen needs, and
 * whether the run has asked a question. RunPlan and RunResults draw nothing when their lists are
 * empty.
 */
import { AgentRing, Button, Icon, IconButton, isRunWaiting, openPlace } from "@core";
import {
  Ban,
  Check,
  CheckCheck,
  Circle,
  CircleX,
  LoaderCircle,
  type LucideIcon,
  Minus,
  RefreshCw,
  TriangleAlert,
  X,
} from "lucide-react";
import { useRef, useState } from "react";
import {
  formatRunArtifactSize,
  isRunActive,
  planHasStatuses,
  RunActivityView,
  type RunCriterion,
  type RunOutcomeTone,
  RunPlanSteps,
  type RunRecord,
  RunTimeline,
  runEffectsNotice,
  runEndReasonLabel,
  runOutcomeLabel,
  runPlanProgress,
  toggleSetMember,
} from "../../agents";
import type { RecheckRun } from "./control/control-poller";
import { RunControl } from "./control/run-control";
import { FlowAnswer } from "./flow-answer";
import { clockTime, runTime, timelineOf } from "./run-times";
import { RunScreen } from "./screen/run-screen";
import "./runs.css";

export interface RunRecordCardProps {
  run: RunRecord;
  loading: boolean;
  onRefresh: () => void;
  /**
   * Reads the run for the control and the screen and says whether it still goes on; null when the
   * reading brought no run.
   */
  recheckRun: RecheckRun;
}

/**
 * blocked and failed share a colour, so the icon and the label have to tell them apart.
 */
const OUTCOMES: Record<RunOutcomeTone, { icon: LucideIcon; className: string }> = {
  running: { icon: LoaderCircle, className: "gut tone-working turning" },
  verified: { icon: CheckCheck, className: "gut tone-ok" },
  done: { icon: Check, className: "gut" },
  claimed: { icon: TriangleAlert, className: "gut tone-attention" },
  blocked: { icon: Ban, className: "gut tone-danger" },
  failed: { icon: CircleX, className: "gut tone-danger" },
};

/** All that is known of a run, with the way to take it over while it goes on. */
export function RunRecordCard({ run, loading, onRefresh, recheckRun }: RunRecordCardProps) {
  // Null until RunControl reports a state, and again when that state goes or leaves the right
  // open. RunScreen is given null as well as true and false.
  const [canControl, setCanControl] = useState<boolean | null>(null);
  // The place onShowReceipt leads to. It can take focus only when the run has activity, and
  // tabIndex -1 keeps it out of the tab order.
  const outcome = useRef<HTMLParagraphElement>(null);
  const isActive = isRunActive(run);
  // Counts only while the run is active; otherwise the ring is idle.
  const activeState = isRunWaiting(run) ? "waits" : "working";
  const { tone, label } = runOutcomeLabel(run);
  const { icon, className } = OUTCOMES[tone];
  const agent = run.agentName ?? "Agent";
  // Null when the time can't be read, and then its separator is left out with it.
  const createdAt = runTime(run.createdAt);
  const lastActivity = runTime(run.lastActivityAt);
  const endReason = runEndReasonLabel(run.endReason);
  const effects = runEffectsNotice(run.effects);
  const { missionId, currentStep } = run;
  // What is being written there must not go with the question.
  const [hasAsked, setAsked] = useState(false);
  // Never taken back. When the run goes from awaiting_input to running, FlowAnswer stays mounted
  // and can still show a draft that wasn't sent. The check of hasAsked keeps this from setting the
  // state at each render.
  if (run.status === "awaiting_input" && !hasAsked) setAsked(true);
  // RunControl and RunScreen are mounted only while the run is active, so the record that shows
  // its end also stops the ticker behind the control.
  return (
    <article className="run-record">
      <header className="on-edge">
        <AgentRing id={run.agentId} name={agent} state={isActive ? activeState : "idle"} />
        <p className="meta grow">
          <span className="bot">{agent}</span>
          {createdAt && ` · ${createdAt}`}
        </p>
        <IconButton icon={RefreshCw} label="Refresh" busy={loading} className="flush-end" onClick={onRefresh} />
      </header>
      <h2 className="run-goal">{run.goal ?? "Run without a stated goal"}</h2>
      <p ref={outcome} className="run-outcome on-edge" tabIndex={run.activity ? -1 : undefined}>
        <span className={className}>
          <Icon icon={icon} />
        </span>
        {label}
      </p>
      {run.error && <p className="tone-danger run-error">{run.error}</p>}
      {hasAsked && <FlowAnswer run={run} onSent={onRefresh} />}
      {endReason && <p className="run-quiet">Ended: {endReason}</p>}
      {effects && (
        <div role="status">
          <p className={effects.tone === "warning" ? "tone-attention" : "run-quiet"}>{effects.headline}</p>
          {effects.lines.map((line, index) => (
            <p key={index} className="run-quiet">
              {line}
            </p>
          ))}
        </div>
      )}
      {missionId && (
        <Button kind="quiet" small flush onClick={() => openPlace({ kind: "mission", id: missionId })}>
          Part of a mission · Open mission
        </Button>
      )}
      {isActive && (
        <>
          <RunControl
            runId={run.id}
            recheckRun={recheckRun}
            onView={(state) => setCanControl(state?.canControl ?? null)}
          />
          <RunScreen runId={run.id} canControl={canControl} recheckRun={recheckRun} />
        </>
      )}
      <RunTimeline value={timelineOf(run)}>
        <RunPlan run={run} />
        {isActive && currentStep && (
          <p className="run-quiet run-now">
            Now: {currentStep.tool_name ?? currentStep.step_type} (step {currentStep.step_number})
          </p>
        )}
        {run.activity && (
          <RunSteps
            run={run}
            activity={run.activity}
            onShowReceipt={() => {
              // The smooth scroll comes first and the focus must not scroll: a plain focus would
              // jump there at once.
              outcome.current?.scrollIntoView({ behavior: "smooth", block: "center" });
              outcome.current?.focus({ preventScroll: true });
            }}
          />
        )}
      </RunTimeline>
      <RunResults run={run} />
      <footer className="meta">
        Run <span className="mono">{run.id}</span>
        {lastActivity && ` · last activity ${lastActivity}`}
      </footer>
    </article>
  );
}

/**
 * Takes one of two forms. A plan with statuses goes to RunPlanSteps, with the first and last clock
 * time above it; one without is a numbered list of titles in which just the current step stands
 * out.
 */
function RunPlan({ run }: { run: RunRecord }) {
  const { plan, status, currentStep } = run;
  if (!plan.length) return null;
  // Null when no start is known or when the span has no length: a single start at 10:00 and
  // nothing later gives no axis.
  const timeline = timelineOf(run);
  const hasStatuses = planHasStatuses(plan);
  // When runPlanProgress has nothing to say, the filter drops it and the heading is "Plan" without
  // a dangling separator.
  return (
    <section>
      <h3 className="run-head">
        <span className="grow">{["Plan", runPlanProgress(run)].filter(Boolean).join(" · ")}</span>
        {timeline && hasStatuses && (
          <span className="run-axis" aria-hidden="true">
            <time>{clockTime(timeline.from)}</time>
            <time>{clockTime(timeline.to)}</time>
          </span>
        )}
      </h3>
      {hasStatuses ? (
        <RunPlanSteps plan={plan} />
      ) : (
        <ol className="run-titles">
          {plan.map(({ title, stepNumber }, index) => {
            // Goes by the number of the step and not by its place in the list. A completed run
            // marks none, even if it still names a current step.
            const isCurrent = status !== "completed" && stepNumber === currentStep?.step_number;
            return (
              <li
                key={index}
                className={isCurrent ? "strong" : undefined}
                aria-current={isCurrent ? "step" : undefined}
              >
                {title}
              </li>
            );
          })}
        </ol>
      )}
    </section>
  );
}

interface RunStepsProps {
  run: RunRecord;
  /**
   * Passed beside the run because the card has already ruled out null, and the type carries that
   * on.
   */
  activity: NonNullable<RunRecord["activity"]>;
  onShowReceipt: () => void;
}

function RunSteps({ run, activity, onShowReceipt }: RunStepsProps) {
  // Kept here and not in the record, so a refresh leaves open what the reader has opened.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  return (
    <RunActivityView
      activity={activity}
      traceId={run.id}
      expanded={expanded}
      onToggle={(key) => setExpanded((before) => toggleSetMember(before, key))}
      onShowReceipt={onShowReceipt}
    />
  );
}

/**
 * The keys are plain strings, so a status can be missing here; Criterion must check before it
 * looks one up.
 */
const CRITERIA: Record<string, { icon: LucideIcon; className: string }> = {
  met: { icon: Check, className: "gut tone-ok" },
  unmet: { icon: X, className: "gut tone-danger" },
  skipped: { icon: Minus, className: "gut" },
};

function Criterion({ criterion, status, note }: RunCriterion) {
  // A bare look-up would also find inherited names: "constructor" would give a function without an
  // icon, and the drawing would fail.
  const known = Object.hasOwn(CRITERIA, status) ? CRITERIA[status] : undefined;
  // A status that isn't listed gets an open circle and is read out as "pending", not by its own
  // word.
  const { icon, className } = known ?? { icon: Circle, className: "gut" };
  return (
    <li className="on-edge">
      <span className={className} role="img" aria-label={known ? status : "pending"}>
        <Icon icon={icon} size="sm" />
      </span>
      {criterion}
      {note && <span className="meta">{note}</span>}
    </li>
  );
}

/** What was asked for, and what came of it. */
function RunResults({ run: { criteria, artifacts } }: { run: RunRecord }) {
  // Keeps an empty box off the page. The sections check their lists again, since one can be filled
  // without the other.
  if (!criteria.length && !artifacts.length) return null;
  // Criteria are keyed by their position, artifacts by their id, which is also what the button
  // opens as a deliverable.
  return (
    <div className="run-results">
      {criteria.length > 0 && (
        <section>
          <h3 className="run-head">Acceptance criteria</h3>
          <ul className="run-criteria">
            {criteria.map((criterion, index) => (
              <Criterion key={index} {...criterion} />
            ))}
          </ul>
        </section>
      )}
      {artifacts.length > 0 && (
        <section>
          <h3 className="run-head">Artifacts</h3>
          {artifacts.map(({ id, title, kind, size, superseded }) => (
            <button key={id} type="button" className="run-file" onClick={() => openPlace({ kind: "deliverable", id })}>
              <span className="cut">{title}</span>
              {superseded && <span className="meta">superseded</span>}
              <span className="grow" />
              <span className="meta">{`${kind} · ${formatRunArtifactSize(size)}`}</span>
            </button>
          ))}
        </section>
      )}
    </div>
  );
}
