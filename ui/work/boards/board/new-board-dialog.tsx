/*
 * Asks for the name of a new board and hands it to onCreate, with the form ready only while the
 * name holds more than spaces.
 */
import { DialogLine, Field, FormDialog } from "@core";
import { SquareKanban } from "lucide-react";
import { useState } from "react";

export interface NewBoardDialogProps {
  onCreate: (name: string) => Promise<unknown>;
  onClose: () => void;
}

export function NewBoardDialog({ onCreate, onClose }: NewBoardDialogProps) {
  // Kept as typed and trimmed only for the check and on sending, so " Spring " is created as
  // "Spring".
  const [name, setName] = useState("");
  return (
    <FormDialog
      title="New board"
      icon={SquareKanban}
      submitLabel="Create board"
      busyLabel="Creating…"
      isReady={name.trim() !== ""}
      failure="Failed to create board"
      send={() => onCreate(name.trim())}
      onClose={onClose}
    >
      <DialogLine>
        <Field
          data-autofocus
          aria-label="Name"
          placeholder="Spring launch"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </DialogLine>
    </FormDialog>
  );
}
