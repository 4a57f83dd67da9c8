/*
 * Shows the runs of a task as cards, or in their place the workspace of the one that was opened.
 * The runs come from the parent; what an open workspace reads afterwards is laid over them by id,
 * so that a card is up to date when the user goes back. That overlay belongs to one runs array and
 * is dropped as soon as another arrives.
 */
import { Button, ShownPart } from "@core";
import { useState } from "react";
import type { CrewlineRun } from "../../../crewline";
import { RunWithAgentHost } from "../dispatch/run-with-agent-host";
import { TaskSection } from "../parts/section";
import { timeInSentence } from "../parts/shown-time";
import { PrChips } from "./pr-chips";
import { mergeBranchPrLinks, parsePrLinks, type RawPrLink } from "./pr-links";
import { TaskRunMeta } from "./run-meta";
import { RunRing } from "./run-ring";
import { TaskRunWorkspace } from "./run-workspace";
import "../tasks.css";

export interface TaskRunListProps {
  /**
   * Null and undefined are treated like an empty list.
   */
  runs: readonly CrewlineRun[] | null | undefined;
  /** The task's pull requests, as the boards tell them. */
  prLinks?: readonly RawPrLink[];
  now?: number;
  /** False while something stands in front: nothing is read again. */
  active?: boolean;
  /**
   * Read at the first render only; a later change does not open another run.
   */
  initialOpenRunId?: string | null;
  /** Given where agents can be started. */
  dispatch?: { taskId: string; onRunsChange: (runs: CrewlineRun[]) => void };
}

/** What agents have done for a task, and the workspace of the run that is open. */
export function TaskRunList(props: TaskRunListProps) {
  const { runs, prLinks, now, active = true, initialOpenRunId = null, dispatch } = props;
  const [openId, setOpenId] = useState(initialOpenRunId);
  /** What workspaces have read since; a new list knows better. */
  const [reported, setReported] = useState({ runs, latest: new Map<string, CrewlineRun>() });
  // Setting state while rendering makes React render again at once, before the children, and the
  // comparison stops it from looping. Arrays are compared by identity, so a parent that builds a
  // new one on each render throws the reported runs away each time.
  if (reported.runs !== runs) setReported({ runs, latest: new Map() });
  // React finishes the current pass before it starts over, so the overlay may still belong to the
  // former list here. The comparison keeps its runs from showing in that pass.
  const latest = (run: CrewlineRun) => (reported.runs === runs && reported.latest.get(run.id)) || run;

  // Looked up in the current list, so a run that has left it gives way to the cards. The id is
  // kept, and the workspace returns if the run does.
  const open = runs?.find(({ id }) => id === openId);
  if (open) {
    return (
      <TaskRunWorkspace
        key={open.id}
        run={latest(open)}
        taskPrLinks={prLinks}
        open={active}
        onBack={() => setOpenId(null)}
        onRunUpdate={(run) => setReported((before) => ({ ...before, latest: new Map(before.latest).set(run.id, run) }))}
      />
    );
  }
  // All links of the task, whatever their branch. A card shows its run's own and those of its
  // branch, so one pull request may appear in both places.
  const taskPrs = parsePrLinks(prLinks);
  return (
    <div className="task-parts">
      {dispatch && <RunWithAgentHost {...dispatch} />}
      {!runs?.length && taskPrs.length === 0 && <p className="task-words meta">No runs for this task.</p>}
      {taskPrs.length > 0 && (
        <TaskSection title="Pull requests on this task" testId="cwl-task-prs">
          <div className="task-words">
            <PrChips prs={taskPrs} />
          </div>
        </TaskSection>
      )}
      {Boolean(runs?.length) && (
        <ul className="task-runs">
          <ShownPart of={runs ?? []} inList>
            {(run) => (
              <RunCard key={run.id} run={latest(run)} prLinks={prLinks} now={now} onOpen={() => setOpenId(run.id)} />
            )}
          </ShownPart>
        </ul>
      )}
    </div>
  );
}

interface RunCardProps {
  run: CrewlineRun;
  prLinks: TaskRunListProps["prLinks"];
  now?: number;
  onOpen: () => void;
}

/**
 * One run in the list. Its links are merged anew from the run and the task, so a change in either
 * shows here.
 */
function RunCard({ run, prLinks, now, onOpen }: RunCardProps) {
  const { agentName, progress, startedAt, completedAt, evidence } = run;
  // An end without a start is not shown. Missing entries stay falsy and are filtered out before
  // joining, so no separator is left over.
  const times = [
    startedAt && `Started ${timeInSentence(startedAt)}`,
    startedAt && completedAt && `Done ${timeInSentence(completedAt)}`,
  ];
  return (
    <li className="item">
      <RunRing run={run} />
      <div className="item-body">
        <span className="item-line">
          {agentName && <b className="bot">{agentName}</b>}
          <span className="item-title faint">{progress !== undefined && `${progress}%`}</span>
          <Button
            small
            aria-label={`Open the run workspace${agentName ? ` for ${agentName}` : ""}`}
            title="Open the run workspace: record, activity, evidence"
            onClick={onOpen}
          >
            Open
          </Button>
        </span>
        <TaskRunMeta run={run} now={now} />
        <span className="meta">{times.filter(Boolean).join(" · ")}</span>
        <PrChips prs={mergeBranchPrLinks(run, prLinks)} />
        {evidence.error && <span className="task-said tone-danger">{evidence.error}</span>}
      </div>
    </li>
  );
}
