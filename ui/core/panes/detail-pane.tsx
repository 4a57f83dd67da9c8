import { ArrowLeft, type LucideIcon } from "lucide-react";
import type { KeyboardEvent, ReactNode, RefObject } from "react";
import { EmptyState, Icon, IconButton } from "../look";
import { isComposingKeyEvent } from "../overlay/composition";

export interface DetailPaneProps {
  ref: RefObject<HTMLElement | null>;
  label: string;
  /** Absent while nothing is selected. */
  title?: ReactNode;
  /** Stands in the gutter before the title, unless the way back does. */
  icon?: LucideIcon;
  /** Names the way back, where the detail stands in the place of the list. */
  backLabel?: string;
  /** Closes the detail and gives the focus back to the list. */
  onBack: () => void;
  /** What to say while nothing is selected. */
  empty: string;
  emptyTitle?: string;
  /** Out of sight, what is typed in it stays. */
  hidden?: boolean;
  children: ReactNode;
}

/** The chosen entry beside its list, or in its place. */
export function DetailPane({
  ref,
  label,
  title,
  icon,
  backLabel,
  onBack,
  empty,
  hidden,
  children,
  ...rest
}: DetailPaneProps) {
  const { emptyTitle = "Select an item" } = rest;
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.defaultPrevented || isComposingKeyEvent(event.nativeEvent)) return;
    event.preventDefault();
    event.stopPropagation();
    onBack();
  };
  return (
    <section ref={ref} className="detail-pane" aria-label={label} tabIndex={-1} hidden={hidden} onKeyDown={onKeyDown}>
      {title === undefined ? (
        <EmptyState title={emptyTitle}>{empty}</EmptyState>
      ) : (
        <>
          <header className="pane-head">
            {backLabel && <IconButton icon={ArrowLeft} label={backLabel} onClick={onBack} />}
            {icon && !backLabel && <Icon icon={icon} className="mark" />}
            <h2 className="cut">{title}</h2>
          </header>
          <div className="scroll">{children}</div>
        </>
      )}
    </section>
  );
}
