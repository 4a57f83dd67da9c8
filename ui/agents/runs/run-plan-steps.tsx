/*
 * Draws a plan as a list, one row a step, with an icon and tone for its status, its title, its
 * time span and how long it took. The rows come in the order of the array and depend on nothing
 * but the plan passed in.
 */
import { Icon } from "@core";
import { Check, Circle, LoaderCircle, type LucideIcon, Minus, X } from "lucide-react";
import { formatPlanStepDuration } from "./run-durations";
import type { RunPlanStatus, RunPlanStep } from "./run-record";
import { RunSpan } from "./run-span";
import "./runs.css";

interface StatusLook {
  label: string;
  icon: LucideIcon;
  className?: string;
}

/**
 * Typed by RunPlanStatus, so each status must have a look. Those without a className keep the
 * icon's plain colour.
 */
const STATUS_LOOKS: Record<RunPlanStatus, StatusLook> = {
  pending: { label: "Pending", icon: Circle },
  running: { label: "Running", icon: LoaderCircle, className: "tone-working turning" },
  done: { label: "Done", icon: Check, className: "tone-ok" },
  failed: { label: "Failed", icon: X, className: "tone-danger" },
  skipped: { label: "Skipped", icon: Minus },
};

/** The steps of a plan in order, each with how it stands. */
export const RunPlanSteps = ({ plan }: { plan: RunPlanStep[] }) => (
  <ol>
    {plan.map(({ title, status, startedAt, endedAt, durationMs }, index) => {
      // A step without a status is drawn as pending. With a duration the label gets it too: a done
      // step of 8400 ms ends in "Done · 8.4 s", and one with null in just "Done".
      const { label, icon, className } = STATUS_LOOKS[status ?? "pending"];
      // The key is the step's place in the plan, so repeated titles do no harm.
      return (
        <li key={index} className="run-line on-edge">
          <span className="gut">
            <Icon icon={icon} size="sm" className={className} />
          </span>
          <span className={status === "skipped" ? "grow cut skipped" : "grow cut"} title={title}>
            {title}
          </span>
          <RunSpan startedAt={startedAt} endedAt={endedAt} tone={status === "failed" && "danger"} />
          <span className="meta">
            {durationMs === null ? label : `${label} · ${formatPlanStepDuration(durationMs)}`}
          </span>
        </li>
      );
    })}
  </ol>
);
