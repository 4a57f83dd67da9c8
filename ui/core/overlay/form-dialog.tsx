import { type FormEvent, type ReactNode, useRef } from "react";
import { useWrites } from "../data/use-writes";
import { Button } from "../look";
import { keepComposedEnter } from "./composition";
import { Dialog, DialogError, type DialogProps } from "./dialog";
import { useLayerClose } from "./overlay-layer";

interface FormProps<T> {
  children: ReactNode;
  /** The word on the button that sends the form. */
  submitLabel: string;
  busyLabel?: string;
  /** Whether there is something to send yet. */
  isReady?: boolean;
  /** Stands before the button. */
  acts?: ReactNode;
  /** Why the form cannot be sent as it is. The first field that lacks something takes the focus. */
  check?: () => string | null;
  /** Said of a failure without words of its own. */
  failure?: string;
  /** Raises when the change was refused; the form then stays, and says why. */
  send: () => Promise<T>;
  /** Follows a success, when the dialog has closed. */
  onDone?: (answer: T) => void;
}

export interface FormDialogProps<T> extends Omit<DialogProps, "children">, FormProps<T> {}

/** A form in a dialog. It is sent once however often it is pressed, and closes only after a success. */
export function FormDialog<T>(props: FormDialogProps<T>) {
  const { children, submitLabel, busyLabel, isReady, acts, check, failure, send, onDone, ...dialog } = props;
  const form = { children, submitLabel, busyLabel, isReady, acts, check, failure, send, onDone };
  return (
    <Dialog {...dialog}>
      <DialogForm {...form} />
    </Dialog>
  );
}

function DialogForm<T>(props: FormProps<T>) {
  const { children, submitLabel, busyLabel, isReady = true, acts, check, failure, send, onDone } = props;
  const form = useRef<HTMLFormElement>(null);
  const layer = useLayerClose();
  const { error, running, write } = useWrites(failure);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const checked = async () => {
      const lack = check?.();
      if (lack) throw new Error(lack);
      return send();
    };
    const isSent = await write("form", checked, (answer) => {
      layer.close(true);
      onDone?.(answer);
    });
    if (!isSent) form.current?.querySelector<HTMLElement>(":is(input, textarea, select):invalid")?.focus();
  };
  return (
    <form ref={form} noValidate onSubmit={(event) => void submit(event)} onKeyDown={keepComposedEnter}>
      {children}
      <DialogError>{error}</DialogError>
      <div className="dialog-acts">
        {acts}
        <Button kind="primary" type="submit" disabled={!isReady} busy={running("form")} busyLabel={busyLabel}>
          {submitLabel}
        </Button>
      </div>
    </form>
  );
}
