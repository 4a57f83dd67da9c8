import { IconButton } from "@core";
import { Trash2 } from "lucide-react";

export interface RemoveButtonProps {
  label: string;
  busy?: boolean;
  onRemove: () => void;
}

/** Takes something out of a list. The second press of a double click would take out what has moved up in its place. */
export const RemoveButton = ({ label, busy, onRemove }: RemoveButtonProps) => (
  <IconButton
    icon={Trash2}
    size="sm"
    label={label}
    busy={busy}
    onClick={({ detail }) => {
      if (detail < 2) onRemove();
    }}
  />
);
