import { Dialog, type DialogProps, mergeClassNames } from "@core";
import "./form-window.css";

/** A dialog that covers the window, for what needs all its room. */
export const FormWindow = ({ className, ...dialog }: DialogProps) => (
  <Dialog className={mergeClassNames("form-window", className)} scrimClassName="form-scrim" {...dialog} />
);
