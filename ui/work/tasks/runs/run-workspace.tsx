/*
 * Shows one run in three tabs: its record with the latest steps, its whole kept activity and its
 * evidence. useRunWorkspace supplies the current run, the step log and the state of loading, and
 * everything drawn here derives from those. The record and the activity share one log, so changing
 * tabs shows the same steps at different length. Reading again by hand, from the header or after a
 * failure, goes through the same load.
 */
import { Banner, Bones, Button, FailedState, IconButton, StateLabel, TabPanel, Tabs } from "@core";
import { ArrowLeft, RefreshCw } from "lucide-react";
import { type ReactNode, useState } from "react";
import { type CrewlineRun, type PrLink, UNKNOWN_LABEL } from "../../../crewline";
import { TaskSection } from "../parts/section";
import { timeInSentence } from "../parts/shown-time";
import { PrChips } from "./pr-chips";
import { mergeBranchPrLinks, type RawPrLink } from "./pr-links";
import { RunEvidenceTab } from "./run-evidence-tab";
import { TaskRunMeta } from "./run-meta";
import { RunRing } from "./run-ring";
import { RunStepRow } from "./run-step-row";
import { latestRunSteps, type RunStepLog } from "./run-steps";
import { isLiveRunStatus, runEvidenceCount } from "./run-words";
import { RUN_REFRESH_MS, useRunWorkspace } from "./use-run-workspace";

/**
 * The one source of the tabs: their order, their labels and, through RunTab, the values that the
 * tab state may take.
 */
export const RUN_WORKSPACE_TABS = [
  { value: "record", label: "Record" },
  { value: "activity", label: "Activity" },
  { value: "evidence", label: "Evidence" },
] as const;
type RunTab = (typeof RUN_WORKSPACE_TABS)[number]["value"];

export interface TaskRunWorkspaceProps {
  run: CrewlineRun;
  taskPrLinks?: readonly RawPrLink[];
  /**
   * False while the workspace is covered: a live run is then labelled as paused and loses its
   * working tone.
   */
  open?: boolean;
  onBack: () => void;
  onRunUpdate: (run: CrewlineRun) => void;
}

/**
 * A run that is no longer live reads "Not refreshing" whether the workspace is open or not. The
 * interval in the label comes from the constant, so the two cannot drift apart.
 */
const liveLabel = (isLive: boolean, open: boolean) =>
  isLive ? (open ? `Live · every ${RUN_REFRESH_MS / 1000}s` : "Paused") : "Not refreshing";

/** All that is known of one run, renewed while it goes on. */
export function TaskRunWorkspace({ run: first, taskPrLinks, open = true, onBack, onRunUpdate }: TaskRunWorkspaceProps) {
  // The run given by the parent is only the first one; from here on the hook's own is shown.
  // Failures have to reach two before the banner appears, and only if there is a log to fall back
  // on. Without a log the failed state in the tab tells of the error.
  const { run, log, stepsError, failures, isSpinning, load } = useRunWorkspace(first, open, onRunUpdate);
  const [tab, setTab] = useState<RunTab>("record");
  const isLive = isLiveRunStatus(run.status);
  // Merged once and handed to the record, the evidence and the count, so all three speak of the
  // same links.
  const prs = mergeBranchPrLinks(run, taskPrLinks);
  // Dropped steps are counted too: 500 kept and 200 let go give 700. A count of 0 is passed to the
  // tabs as undefined, so no zero is shown.
  const counts: Partial<Record<RunTab, number>> = {
    activity: log ? log.steps.length + log.dropped : 0,
    evidence: runEvidenceCount(run.evidence, prs.length),
  };
  // Both step views go through this, so they wait and fail alike. The log is asked for first: once
  // there is one, a later error does not take the steps off the screen. With neither a log nor an
  // error, the first load is still on its way.
  const steps = (draw: (known: RunStepLog) => ReactNode) => {
    if (log) return draw(log);
    if (!stepsError) return <Bones label="Loading steps…" />;
    return (
      <FailedState retrying={isSpinning} onRetry={load}>
        Steps could not load: {stepsError}
      </FailedState>
    );
  };
  return (
    <section className="task-workspace" data-testid="cwl-run-workspace" aria-label="Run workspace">
      <header className="task-run-bar">
        <Button kind="quiet" small icon={ArrowLeft} title="Back to all runs" onClick={onBack}>
          All runs
        </Button>
        <b className="bot grow cut">{run.agentName}</b>
        <StateLabel tone={isLive && open ? "working" : undefined} data-testid="cwl-run-live">
          {liveLabel(isLive, open)}
        </StateLabel>
        <IconButton icon={RefreshCw} size="sm" label="Refresh run" busy={isSpinning} onClick={load} />
      </header>
      <Tabs
        id="cwl-run"
        label="Run workspace"
        tabs={RUN_WORKSPACE_TABS.map((one) => ({ ...one, count: counts[one.value] || undefined }))}
        value={tab}
        onChange={setTab}
      />
      {failures >= 2 && log && (
        <Banner tone="danger">Live refresh is failing ({failures}×). Showing the last loaded state.</Banner>
      )}
      <TabPanel id="cwl-run" value={tab} className="scroll" tabIndex={0} data-testid={`cwl-run-${tab}`}>
        {tab === "record" && (
          <>
            <RunHead run={run} prs={prs} />
            <TaskSection title="Step timeline" testId="cwl-run-timeline">
              {steps((known) => (
                <Timeline log={known} />
              ))}
            </TaskSection>
          </>
        )}
        {tab === "activity" && steps((known) => <Activity log={known} />)}
        {tab === "evidence" && <RunEvidenceTab evidence={run.evidence} prs={prs} />}
      </TabPanel>
    </section>
  );
}

/**
 * The top of the record. An error of the run is shown here in full as preformatted text, so its
 * line breaks survive.
 */
function RunHead({ run, prs }: { run: CrewlineRun; prs: readonly PrLink[] }) {
  const { taskTitle, startedAt, completedAt, repo, evidence } = run;
  // A missing start is said outright, while a missing end or repository is left out. Unlike the
  // cards in the list, an end is shown even if the start is unknown.
  const times = [
    startedAt ? `Started ${timeInSentence(startedAt)}` : `Started: ${UNKNOWN_LABEL}`,
    completedAt && `Done ${timeInSentence(completedAt)}`,
    repo && `Repo ${repo}`,
  ];
  return (
    <div className="item task-run-head">
      <RunRing run={run} />
      <div className="item-body">
        {taskTitle && <h3>{taskTitle}</h3>}
        <TaskRunMeta run={run} />
        <p className="meta">{times.filter(Boolean).join(" · ")}</p>
        <PrChips prs={prs} />
        {evidence.error && <pre className="output tone-danger">{evidence.error}</pre>}
      </div>
    </div>
  );
}

/**
 * The short view of the steps. It draws no output, only one line for each step.
 */
function Timeline({ log }: { log: RunStepLog }) {
  const shown = latestRunSteps(log);
  // Counts what was let go as well, so with 500 kept and 200 dropped the note reads "the latest
  // 100 of 700".
  const total = log.steps.length + log.dropped;
  if (total === 0) return <p className="task-words meta">No steps recorded for this run yet.</p>;
  return (
    <>
      {total > shown.length && (
        <p className="task-words meta">
          Showing the latest {shown.length} of {total} steps.
        </p>
      )}
      <ol className="task-steps">
        {shown.map((step) => (
          <RunStepRow key={step.seq} step={step} />
        ))}
      </ol>
    </>
  );
}

/**
 * Shows every step still in the log, with its output. The note counts only the steps dropped from
 * the log, since none of the kept ones is held back here. The sequence number is a fit key because
 * the loader keeps one step for each.
 */
function Activity({ log: { steps, dropped } }: { log: RunStepLog }) {
  if (steps.length === 0) return <p className="task-words meta">No activity recorded for this run yet.</p>;
  return (
    <>
      {dropped > 0 && <p className="task-words meta">{dropped} older steps are not shown.</p>}
      <ol className="task-steps">
        {steps.map((step) => (
          <RunStepRow key={step.seq} step={step} whole />
        ))}
      </ol>
    </>
  );
}
