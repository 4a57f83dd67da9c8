/*
 * Draws a progress bar that takes its accessible name from the visible label through a generated
 * id; without a label the percentage is not written out either.
 */
import { useId } from "react";

export interface RichBlockProgressProps {
  /** In percent. */
  value: number;
  label?: string;
}

export function RichBlockProgress({ value, label }: RichBlockProgressProps) {
  const labelId = useId();
  // NaN and infinity count as 0, and 140 becomes 100. The bar keeps the fraction that the text
  // rounds: 33.4 shows 33% and fills 0.334.
  const percent = Number.isFinite(value) ? Math.min(100, Math.max(0, value)) : 0;
  return (
    <div className="progress">
      {label && (
        <>
          <span className="cut" id={labelId}>
            {label}
          </span>
          <span className="meta">{Math.round(percent)}%</span>
        </>
      )}
      <div
        className="bar"
        role="progressbar"
        aria-labelledby={label ? labelId : undefined}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(percent)}
        style={{ "--done": percent / 100 }}
      />
    </div>
  );
}
