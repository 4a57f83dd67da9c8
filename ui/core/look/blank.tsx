import { CircleAlert, type LucideIcon } from "lucide-react";
import { type ComponentProps, type ReactNode, useEffect } from "react";
import { onLineBack } from "../session";
import { useLatest } from "../use-latest";
import { Button } from "./button";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

export interface EmptyStateProps extends Omit<ComponentProps<"div">, "title"> {
  icon?: LucideIcon;
  title?: ReactNode;
  /** A button that fills the list. */
  action?: ReactNode;
}

/** Nothing there: one sentence, and what fills the list. */
export function EmptyState({ icon, title, action, className, children, ...rest }: EmptyStateProps) {
  return (
    <div className={mergeClassNames("blank", className)} {...rest}>
      {icon ? <Icon icon={icon} /> : <span className="mark" />}
      <div>
        {title && <h2>{title}</h2>}
        {children && <p>{children}</p>}
        {action}
      </div>
    </div>
  );
}

export interface FailedStateProps extends ComponentProps<"div"> {
  onRetry?: () => void;
  retrying?: boolean;
  retryLabel?: string;
}

/** It did not work: what happened, and another try, which is also made as soon as a broken line is back. */
export function FailedState(props: FailedStateProps) {
  const { onRetry, retrying, retryLabel = "Retry", className, children, ...rest } = props;
  const retry = useLatest(onRetry);
  useEffect(() => onLineBack(() => retry.current?.()), []);
  return (
    <div className={mergeClassNames("blank", className)} role="alert" {...rest}>
      <Icon icon={CircleAlert} className="tone-danger" />
      <div>
        <p>{children}</p>
        {onRetry && (
          <Button busy={retrying} onClick={onRetry}>
            {retryLabel}
          </Button>
        )}
      </div>
    </div>
  );
}
