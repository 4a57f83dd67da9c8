/*
 * Draws the card that a gate puts in place of a screen, along with the parts that go into it: a
 * notice, an error line and a submit button. The card owns the form element, so the button placed
 * among its children submits it, as does Enter in a field. It keeps no state of its own; whether
 * it is busy, blocked or in error comes from the caller.
 */
import { CircleAlert, type LucideIcon } from "lucide-react";
import { type FormEvent, type ReactNode, useId } from "react";
import { Busy, Button, Icon } from "../look";
import { ProductMark } from "./product-mark";
import { Skin } from "./skin";
import "./gate.css";

export interface GateCardProps {
  icon: LucideIcon;
  title: string;
  line: string;
  onSubmit: () => void;
  children: ReactNode;
}

/** The form that stands in the way of a screen. Words keep to one edge, marks hang in the gutter before it. */
export function GateCard({ icon, title, line, onSubmit, children }: GateCardProps) {
  // Ties the form to its heading, so that the title is also the accessible name of the form.
  const titleId = useId();
  const submit = (event: FormEvent) => {
    // Without this the browser would send the form itself and load the page anew, losing what was
    // typed.
    event.preventDefault();
    onSubmit();
  };
  return (
    <Skin as="main" className="gate">
      <span className="rail-logo">
        <ProductMark label="Tamberlyn" />
      </span>
      <form className="signin" aria-labelledby={titleId} onSubmit={submit}>
        <Icon icon={icon} size="lg" className="mark" />
        <h1 id={titleId}>{title}</h1>
        <p>{line}</p>
        {children}
      </form>
    </Skin>
  );
}

export const GateNotice = ({ icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <>
    <Icon icon={icon} className="mark tone-attention" />
    <p className="notice" role="status">
      {children}
    </p>
  </>
);

/** Its line is always there, so that nothing moves when an error comes. */
export const GateError = ({ children }: { children: string }) => (
  <>
    {children && <Icon icon={CircleAlert} className="mark tone-danger" />}
    <p className="error" role="alert">
      {children}
    </p>
  </>
);

export interface GateSubmitProps {
  label: string;
  busyLabel: string;
  busy: boolean;
  disabled: boolean;
}

/**
 * Busy blocks the button whatever `disabled` says, so callers pass only their own condition, such
 * as an empty field.
 */
export const GateSubmit = ({ label, busyLabel, busy, disabled }: GateSubmitProps) => (
  <Button type="submit" kind="primary" disabled={busy || disabled}>
    {busy ? busyLabel : label}
    <span className="key" aria-hidden="true">
      {busy ? <Busy /> : "⏎"}
    </span>
  </Button>
);
