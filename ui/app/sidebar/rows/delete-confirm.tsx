import { Button, Icon, OverlayLayer } from "@core";
import { Trash2 } from "lucide-react";

export interface DeleteConfirmProps {
  message: string;
  onConfirm: () => void;
  onCancel: () => void;
}

/** Asks before something is gone for good. "Cancel" has the focus: a second Enter in a row deletes nothing. */
export const DeleteConfirm = ({ message, onConfirm, onCancel }: DeleteConfirmProps) => (
  <OverlayLayer kind="modal" role="alertdialog" label={message} className="confirm danger" onClose={onCancel}>
    <span className="confirm-mark">
      <Icon icon={Trash2} />
    </span>
    <h2>{message}</h2>
    <div className="dialog-acts">
      <Button data-autofocus="" onClick={onCancel}>
        Cancel
      </Button>
      <Button kind="destroy" onClick={onConfirm}>
        Delete
      </Button>
    </div>
  </OverlayLayer>
);
