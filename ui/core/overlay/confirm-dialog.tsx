import { CircleQuestionMark, type LucideIcon, TriangleAlert } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { Button } from "../look/button";
import { FieldNote } from "../look/field-note";
import { QuestionDialog } from "./question-dialog";

export interface ConfirmDialogProps {
  open: boolean;
  title: string;
  message?: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  variant?: "default" | "destructive";
  icon?: LucideIcon;
  /** It opens by itself, maybe in the middle of a sentence: the next key must not answer it. */
  isUnasked?: boolean;
  /** What was confirmed is under way. */
  busy?: boolean;
  /** Why it did not work. */
  error?: string | null;
  onConfirm: () => void;
  onCancel: () => void;
}

const VARIANT_ICONS = { default: CircleQuestionMark, destructive: TriangleAlert };

/** Asks before something happens. The caller closes it, in both handlers. */
export function ConfirmDialog({ open, ...question }: ConfirmDialogProps) {
  return open ? <OpenConfirmDialog {...question} /> : null;
}

function OpenConfirmDialog(props: Omit<ConfirmDialogProps, "open">) {
  const { title, message, confirmLabel = "Confirm", cancelLabel = "Cancel", onConfirm, onCancel } = props;
  const { variant = "default", icon = VARIANT_ICONS[variant], busy, error, isUnasked } = props;
  const confirm = useRef<HTMLButtonElement>(null);
  const destructive = variant === "destructive";
  return (
    <QuestionDialog
      title={title}
      message={message}
      icon={icon}
      danger={destructive}
      initialFocusRef={isUnasked ? undefined : confirm}
      onCancel={onCancel}
      answers={
        <>
          <Button onClick={onCancel}>{cancelLabel}</Button>
          <Button ref={confirm} kind={destructive ? "destroy" : "primary"} busy={busy} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      {error && <FieldNote error>{error}</FieldNote>}
    </QuestionDialog>
  );
}
