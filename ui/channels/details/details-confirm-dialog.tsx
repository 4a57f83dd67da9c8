/*
 * Asks for confirmation in a modal layer and runs the confirmed action from there. While the
 * action runs, its button is busy; if it fails, the card stays with the message above the buttons,
 * so the user can try again or cancel.
 */
import { Button, FieldNote, Icon, OverlayLayer, useLayerClose, useWrites } from "@core";
import type { LucideIcon } from "lucide-react";

export interface DetailsConfirmDialogProps {
  icon: LucideIcon;
  title: string;
  message: string;
  confirmLabel: string;
  /** Fails with a message for the user. */
  onConfirm: () => Promise<unknown>;
  onClose: () => void;
}

/** Asks before something that takes the channel away, and stays until it is done. */
export const DetailsConfirmDialog = (props: DetailsConfirmDialogProps) => (
  <OverlayLayer kind="modal" role="alertdialog" label={props.title} onClose={props.onClose} className="confirm danger">
    <ConfirmCard {...props} />
  </OverlayLayer>
);

/**
 * Kept apart from the layer because useLayerClose has to be called from inside it. The Cancel
 * button takes the first focus, so that a hasty Enter does not destroy anything. Closing after
 * success hangs on the write's last callback, which a failure doesn't reach.
 */
function ConfirmCard({ icon, title, message, confirmLabel, onConfirm }: DetailsConfirmDialogProps) {
  const { close } = useLayerClose();
  const writes = useWrites();
  return (
    <>
      <span className="confirm-mark">
        <Icon icon={icon} />
      </span>
      <h2>{title}</h2>
      <p className="scroll">{message}</p>
      {writes.error && (
        <p>
          <FieldNote error>{writes.error}</FieldNote>
        </p>
      )}
      <div className="dialog-acts">
        <Button data-autofocus onClick={() => close(true)}>
          Cancel
        </Button>
        <Button
          kind="destroy"
          busy={writes.running()}
          onClick={() => void writes.write("confirm", onConfirm, () => close(false))}
        >
          {confirmLabel}
        </Button>
      </div>
    </>
  );
}
