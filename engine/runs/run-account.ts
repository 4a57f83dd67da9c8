import type { Phase, Run, RunStep } from "./run";

/** Pages read no more than these. */
const mostSteps = 300;

interface Segment {
  phase: Phase;
  step_ids: string[];
  step_count: number;
  started_at: string;
  ended_at: string | null;
}

const endOf = ({ at, duration_ms }: RunStep): string | null =>
  duration_ms === undefined ? null : new Date(Date.parse(at) + duration_ms).toISOString();

/** The latest steps, and the stretches in which the run did one kind of thing. */
export function activityOf(all: RunStep[]) {
  const steps = all.slice(-mostSteps);
  const phases: Segment[] = [];
  for (const step of steps) {
    const last = phases.at(-1);
    if (last?.phase === step.phase) {
      last.step_count = last.step_ids.push(step.id);
      last.ended_at = endOf(step);
    } else
      phases.push({
        phase: step.phase,
        step_ids: [step.id],
        step_count: 1,
        started_at: step.at,
        ended_at: endOf(step),
      });
  }
  return {
    phases,
    steps: steps.map(({ tool_args: _, tokens: _tokens, output_text: _text, duration_ms: _took, ...step }) => step),
    steps_truncated: all.length > steps.length,
  };
}

/** Whether what was asked for is there; only once the agent says that it is done. */
export function doneCheckOf({ status, criteria, enforces_criteria = false }: Run) {
  if (status !== "completed") return null;
  const count = (wanted: string) => criteria.filter((criterion) => criterion.status === wanted).length;
  const summary = {
    total: criteria.length,
    met: count("met"),
    unmet: count("unmet"),
    skipped: count("skipped"),
    pending: count("pending"),
  };
  const verdict = !criteria.length ? "not_applicable" : summary.unmet + summary.pending ? "would_block" : "pass";
  return { verdict, enforced: enforces_criteria, summary };
}

export function effectsOf({ effects }: Run) {
  if (!effects) return { state: "none", pending: [], settlements: [] };
  return { state: effects.pending.length ? "outcome_unknown" : "settled", ...effects };
}
