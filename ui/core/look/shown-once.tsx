import { KeyRound } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "./button";
import { CopyLine } from "./copy-line";
import { Icon } from "./icon";

export interface ShownOnceProps {
  /** What it is, and that it is shown only once. */
  title: string;
  text: string;
  /** How it is used. */
  children?: ReactNode;
  onDismiss?: () => void;
}

/** A credential that nobody can see again: its user has to take it now. */
export const ShownOnce = ({ title, text, children, onDismiss }: ShownOnceProps) => (
  <section className="ask waits shown-once" aria-label={title}>
    <div className="ask-title">
      <Icon icon={KeyRound} className="tone-attention" />
      <h3 className="grow">{title}</h3>
      {onDismiss && (
        <Button kind="quiet" small onClick={onDismiss}>
          Dismiss
        </Button>
      )}
    </div>
    <CopyLine text={text} label="Copy" />
    {children && <p className="meta">{children}</p>}
  </section>
);
