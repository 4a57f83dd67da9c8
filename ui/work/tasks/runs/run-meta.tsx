/*
 * Lines up the facts of a run: runtime, host, status, elapsed time and branch. Runtime, host and
 * elapsed time keep their place when unknown, while a missing status or branch is left out.
 */
import { Icon } from "@core";
import { Bot, GitBranch, type LucideIcon, Server, Timer } from "lucide-react";
import { type CrewlineRun, formatRunDuration, UNKNOWN_LABEL } from "../../../crewline";
import { TaskStatusChip } from "../parts/status-chip";
import { codingRuntimeLabel } from "./run-words";

interface FactProps {
  icon: LucideIcon;
  label: string;
  /**
   * Undefined shows the unknown label in italics. An empty string would show as nothing, since
   * only null and undefined are replaced.
   */
  value: string | undefined;
  mono?: boolean;
}

const Fact = ({ icon, label, value, mono }: FactProps) => (
  <span className={mono ? "mono" : undefined} title={`${label}: ${value ?? UNKNOWN_LABEL}`}>
    <Icon icon={icon} size="sm" />
    <span className="task-heard">{label}: </span>
    {value ?? <i>{UNKNOWN_LABEL}</i>}
  </span>
);

/** How a run stands, on one line. */
export function TaskRunMeta({ run, now }: { run: CrewlineRun; now?: number }) {
  const { runtime, runnerHost, status, startedAt, completedAt, branch } = run;
  // The label for an unknown duration comes back as ordinary text; it is turned into undefined
  // below so that Fact sets it in italics like the others.
  const elapsed = formatRunDuration(startedAt, completedAt, now);
  return (
    <div className="facts task-run-meta" data-testid="cwl-run-meta">
      <Fact icon={Bot} label="Runtime" value={runtime && codingRuntimeLabel(runtime)} />
      <Fact icon={Server} label="Host" value={runnerHost} />
      <TaskStatusChip value={status} />
      <Fact icon={Timer} label="Elapsed" value={elapsed === UNKNOWN_LABEL ? undefined : elapsed} />
      {branch && <Fact icon={GitBranch} label="Branch" value={branch} mono />}
    </div>
  );
}
