import { KeyRound } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "./button";
import { CopyLine } from "./copy-line";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

interface OneTimeCredentialProps {
  /** What it is, and that it is shown only once. */
  title: string;
  className?: string;
  onDismiss?: () => void;
  children: ReactNode;
}

/** The frame of a credential that nobody can see again: its user has to take it now. */
export const OneTimeCredential = ({ title, className, onDismiss, children }: OneTimeCredentialProps) => (
  <section className={mergeClassNames("ask waits shown-once", className)} aria-label={title}>
    <div className="ask-title">
      <Icon icon={KeyRound} className="tone-attention" />
      <h3 className="grow">{title}</h3>
      {onDismiss && (
        <Button kind="quiet" small onClick={onDismiss}>
          Dismiss
        </Button>
      )}
    </div>
    {children}
  </section>
);

export interface ShownOnceProps extends Omit<OneTimeCredentialProps, "className" | "children"> {
  text: string;
  /** How it is used. */
  children?: ReactNode;
}

/** A credential of one text. */
export const ShownOnce = ({ text, children, ...frame }: ShownOnceProps) => (
  <OneTimeCredential {...frame}>
    <CopyLine text={text} label="Copy" />
    {children && <p className="meta">{children}</p>}
  </OneTimeCredential>
);
