/*
 * Draws steps as an ordered list with a mark for each. MARKS holds sign and colour class by
 * status, and its keys are also the StepStatus type.
 */
import { mergeClassNames } from "@core";
import "./rich-blocks.css";

const MARKS = {
  done: { mark: "✓", className: "tone-ok" },
  running: { mark: "●", className: "tone-working" },
  pending: { mark: "○", className: "faint" },
  error: { mark: "✗", className: "tone-danger" },
} as const;

export type StepStatus = keyof typeof MARKS;

export interface StepListProps {
  /** A status that is none of these counts as pending. */
  steps: readonly { label: string; status?: string }[];
}

/**
 * Object.hasOwn ignores inherited names: with the in operator "toString" would pass as a status
 * and then have no mark.
 */
const isStatus = (status: string | undefined): status is StepStatus =>
  status !== undefined && Object.hasOwn(MARKS, status);

export const StepList = ({ steps }: StepListProps) => (
  <ol className="step-list">
    {steps.map(({ label, status: given }, index) => {
      const status = isStatus(given) ? given : "pending";
      // The sign is drawn as an image named by the status, so a screen reader says "done" and not
      // the character.
      const { mark, className } = MARKS[status];
      return (
        <li key={index} data-status={status}>
          <span className={mergeClassNames("step-mark", className)} role="img" aria-label={status}>
            {mark}
          </span>
          <span className="step-label">{label}</span>
        </li>
      );
    })}
  </ol>
);
