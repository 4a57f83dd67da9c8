import { Check, CircleAlert, type LucideIcon } from "lucide-react";
import { type ComponentProps, type ReactNode, useEffect, useState } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { OverlayPortal } from "../overlay/overlay-portal";
import { Button } from "./button";
import { Clamp } from "./clamp";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

export type ToastTone = "plain" | "ok" | "danger";

export interface ToastAction {
  label: string;
  run: () => void;
}

export interface ToastOptions {
  tone?: ToastTone;
  action?: ToastAction;
  durationMs?: number;
}

const TONES: Record<ToastTone, { icon?: LucideIcon; className?: string }> = {
  plain: {},
  ok: { icon: Check, className: "tone-ok" },
  danger: { icon: CircleAlert, className: "tone-danger" },
};

const DURATION_MS = 4000;
const DURATION_WITH_ACTION_MS = 8000;

export interface ToastProps extends ComponentProps<"div"> {
  tone?: ToastTone;
  action?: ReactNode;
}

/** The piece itself; `showToast` is what screens call. */
export function Toast({ tone = "plain", action, className, children, ...rest }: ToastProps) {
  const { icon, className: toneClass } = TONES[tone];
  return (
    <div className={mergeClassNames("toast", className)} role={tone === "danger" ? "alert" : "status"} {...rest}>
      {icon && <Icon icon={icon} className={toneClass} />}
      {children}
      {action}
    </div>
  );
}

interface ShownToast extends ToastOptions {
  id: number;
  text: string;
}

const shown = createStore<{ toasts: readonly ShownToast[] }>(() => ({ toasts: [] }));
let lastId = 0;

const hideToast = (id: number) =>
  shown.setState(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) }));

/** Says something that goes by itself. Gives the function that takes it away earlier. */
export function showToast(text: string, options: ToastOptions = {}): () => void {
  lastId += 1;
  const id = lastId;
  shown.setState(({ toasts }) => ({ toasts: [...toasts, { ...options, id, text }] }));
  return () => hideToast(id);
}

/** Stands once in the page, at its root. */
export function ToastHost() {
  const { toasts } = useStore(shown);
  // The place comes with the first toast, so that a dialog opened before it has not made it inert.
  if (toasts.length === 0) return null;
  return (
    <OverlayPortal>
      <div className="toasts">
        {toasts.map((toast) => (
          <TimedToast key={toast.id} toast={toast} />
        ))}
      </div>
    </OverlayPortal>
  );
}

/** Each toast has its own time, which stands still while the pointer or the focus is on it. */
function TimedToast({ toast }: { toast: ShownToast }) {
  const { id, text, tone, action } = toast;
  const [held, setHeld] = useState(false);
  const duration = toast.durationMs ?? (action ? DURATION_WITH_ACTION_MS : DURATION_MS);
  useEffect(() => {
    if (held) return;
    const timer = setTimeout(() => hideToast(id), duration);
    return () => clearTimeout(timer);
  }, [held, id, duration]);
  const answer = () => {
    hideToast(id);
    action?.run();
  };
  return (
    <Toast
      tone={tone}
      action={
        action && (
          <Button kind="quiet" small onClick={answer}>
            {action.label}
          </Button>
        )
      }
      onPointerEnter={() => setHeld(true)}
      onPointerLeave={() => setHeld(false)}
      onFocus={() => setHeld(true)}
      onBlur={() => setHeld(false)}
    >
      <Clamp>{text}</Clamp>
    </Toast>
  );
}
