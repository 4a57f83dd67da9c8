/*
 * Draws a labelled bar that is either measured or open-ended. An absent value leaves out the
 * percentage and `aria-valuenow` and adds the class `open`.
 */
import { type ComponentProps, type ReactNode, useId } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface ProgressBarProps extends Omit<ComponentProps<"div">, "children"> {
  label: ReactNode;
  /** From 0 to 1; absent while nobody knows how long it takes. */
  value?: number;
}

export function ProgressBar({ label, value, className, ...rest }: ProgressBarProps) {
  const labelId = useId();
  // Clamped first, so 1.2 fills the bar and reads 100 %. Compared with undefined because 0 is a
  // real value and has to show "0 %". The style gets the exact share, while text and
  // `aria-valuenow` get the rounded one: 0.456 becomes 46.
  const done = value === undefined ? undefined : Math.min(1, Math.max(0, value));
  const percent = done === undefined ? undefined : Math.round(done * 100);
  return (
    <div className={mergeClassNames("progress", className)} {...rest}>
      <span className="grow cut" id={labelId}>
        {label}
      </span>
      {percent !== undefined && <span className="meta">{percent} %</span>}
      <div
        className={mergeClassNames("bar", done === undefined && "open")}
        role="progressbar"
        aria-labelledby={labelId}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        style={{ "--done": done }}
      />
    </div>
  );
}
