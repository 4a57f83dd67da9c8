import type { LucideIcon } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, type ReactNode, type RefObject, useRef } from "react";
import { Icon } from "../look/icon";
import { mergeClassNames } from "../look/merge-class-names";
import { FocusTrapDialog } from "./focus-trap-dialog";
import { onPressBeside } from "./on-press-beside";
import { OverlayPortal } from "./overlay-portal";

interface QuestionCardProps {
  title: string;
  message?: ReactNode;
  icon: LucideIcon;
  danger?: boolean;
  /** What stands between the text and the answers. */
  children?: ReactNode;
  answers: ReactNode;
}

/** The small card that asks one thing. */
export const QuestionCard = ({ title, message, icon, danger, children, answers }: QuestionCardProps) => (
  <div className={mergeClassNames("tq-layer-dialog tq-anim-dialog confirm", danger && "danger")}>
    <span className="confirm-mark">
      <Icon icon={icon} />
    </span>
    <h2>{title}</h2>
    {message && <p className="scroll">{message}</p>}
    {children}
    <div className="dialog-acts">{answers}</div>
  </div>
);

interface QuestionDialogProps extends QuestionCardProps {
  /** Without one the card itself has the focus. */
  initialFocusRef?: RefObject<HTMLElement | null>;
  onCancel: () => void;
}

/** The second press of a double click, or a key held down, was meant for what opened the question. */
const unmeant = {
  onClickCapture(event: MouseEvent) {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  },
  onKeyDownCapture(event: KeyboardEvent) {
    if (event.repeat && event.key === "Enter") event.preventDefault();
  },
};

/** The card over the whole window, which waits for its answer. */
export function QuestionDialog({ initialFocusRef, onCancel, ...card }: QuestionDialogProps) {
  const dialog = useRef<HTMLDivElement>(null);
  return (
    <OverlayPortal>
      <FocusTrapDialog
        className="tq-layer-scrim tq-anim-overlay"
        role="dialog"
        aria-modal="true"
        aria-label={card.title}
        ref={dialog}
        initialFocusRef={initialFocusRef ?? dialog}
        onEscapeKeyDown={onCancel}
        onMouseDown={onPressBeside(onCancel)}
        {...unmeant}
      >
        <QuestionCard {...card} />
      </FocusTrapDialog>
    </OverlayPortal>
  );
}
