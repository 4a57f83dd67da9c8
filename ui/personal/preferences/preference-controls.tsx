import { mergeClassNames, Segmented, Select, type SelectProps, Switch } from "@core";
import type { ComponentProps, ReactNode } from "react";

/** The panes name the look's controls by what a preference is: on or off, one of a few, one of several. */
export { Segmented as SegmentedControl, Switch as PreferenceSwitch };

export interface PreferenceSelectProps<V extends string> extends SelectProps<V> {
  label: string;
}

export const PreferenceSelect = <V extends string>({ label, ...select }: PreferenceSelectProps<V>) => (
  <Select aria-label={label} {...select} />
);

export interface PreferenceRowProps extends ComponentProps<"div"> {
  label: ReactNode;
  hint?: ReactNode;
}

/** What is chosen on the left, the choice on the right. */
export const PreferenceRow = ({ label, hint, className, children, ...rest }: PreferenceRowProps) => (
  <div className={mergeClassNames("pref", className)} {...rest}>
    <div className="pref-text">
      <span>{label}</span>
      {hint && <div className="meta">{hint}</div>}
    </div>
    {children}
  </div>
);
