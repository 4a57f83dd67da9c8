import { Icon, mergeClassNames, takeLostFocus, usePaneLayout } from "@core";
import { ArrowLeft } from "lucide-react";
import { type ComponentProps, type ReactNode, useRef } from "react";
import "./tool-page.css";

/** The page of a channel's tool, below the channel's tabs: a `ToolHead`, and what scrolls under it. */
export const ToolPage = ({ className, ...rest }: ComponentProps<"div">) => (
  <div className={mergeClassNames("tool-page", className)} {...rest} />
);

export interface ToolHeadProps {
  title: ReactNode;
  /** Where the page was opened from. */
  back?: { label: string; onClick: () => void };
  /** What one can do here. In a narrow page it stands in a line of its own. */
  children?: ReactNode;
}

const ONE_LINE_FROM = 660;

export function ToolHead({ title, back, children }: ToolHeadProps) {
  const head = useRef<HTMLElement>(null);
  const isTight = usePaneLayout(head, ONE_LINE_FROM) === "replace";
  return (
    <header ref={head} className={mergeClassNames("tool-head", isTight && back && "tight")}>
      {back ? (
        <button type="button" ref={takeLostFocus} className="tool-back" onClick={back.onClick}>
          <Icon icon={ArrowLeft} className="mark" />
          {back.label}
        </button>
      ) : (
        <span className="mark" />
      )}
      <h2
        className={mergeClassNames("tool-title", !back && "grow")}
        title={typeof title === "string" ? title : undefined}
      >
        <span className="cut">{title}</span>
      </h2>
      {children}
    </header>
  );
}
