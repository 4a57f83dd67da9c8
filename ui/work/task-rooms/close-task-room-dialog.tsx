/*
 * Asks for an outcome and a summary and closes a task room with them. The choice lives in
 * component state, the summary in text kept under the room's slug. `validateTaskRoomClose` decides
 * both whether the form is ready and what `check` reports, so the two cannot disagree. `close`
 * then sends the pair and hands back the room from the answer, already in its closed state, for
 * `onClosed`.
 */
import { Button, FormDialog, Radio, TextArea, useKeptText } from "@core";
import { DoorClosed } from "lucide-react";
import { useState } from "react";
import { closeTaskRoom, type TaskRoom, type TaskRoomOutcome } from "../../channels";
import { TASK_ROOM_OUTCOMES, TASK_ROOM_SUMMARY_MAX, validateTaskRoomClose } from "./task-room-rules";

export interface CloseTaskRoomDialogProps {
  room: TaskRoom;
  onClosed: (room: TaskRoom) => void;
  onCancel: () => void;
}

export function CloseTaskRoomDialog({ room, onClosed, onCancel }: CloseTaskRoomDialogProps) {
  const [outcome, setOutcome] = useState<TaskRoomOutcome | null>(null);
  // The slug in the key keeps the draft of one room out of another. The text outlives the dialog,
  // while the outcome is chosen anew each time.
  const [summary, setSummary, endSummary] = useKeptText(`room-summary:${room.slug}`);
  // The first outcome this room may have gets the autofocus mark. Without a linked run "verified"
  // is refused, so the mark falls on "completed_unverified".
  const firstOpen = TASK_ROOM_OUTCOMES.find(({ refusal }) => refusal(room) === null);
  const close = async () => {
    if (!outcome) throw new Error("Choose an outcome.");
    const closed = await closeTaskRoom(room.slug, outcome, summary.trim());
    if (!closed.ok) throw new Error(closed.message);
    // Reached only once the server has agreed. A refused close throws above, and the draft stays
    // for another attempt.
    endSummary();
    return closed.room;
  };
  return (
    <FormDialog
      icon={DoorClosed}
      title="Close task room"
      submitLabel="Close room"
      acts={<Button onClick={onCancel}>Cancel</Button>}
      isReady={validateTaskRoomClose(room, outcome, summary) === null}
      check={() => validateTaskRoomClose(room, outcome, summary)}
      send={close}
      onDone={onClosed}
      onClose={onCancel}
    >
      <p className="dialog-words">The summary is posted to the original thread, and this room becomes read-only.</p>
      <div className="dialog-words room-outcomes" role="radiogroup" aria-label="Outcome">
        {TASK_ROOM_OUTCOMES.map(({ value, label, hint, refusal }) => {
          // A reason here both disables the radio and takes the place of its hint, so the user
          // reads why the outcome is barred.
          const refused = refusal(room);
          return (
            <Radio
              key={value}
              name="outcome"
              value={value}
              checked={outcome === value}
              disabled={refused !== null}
              data-autofocus={value === firstOpen?.value ? "" : undefined}
              onChange={() => setOutcome(value)}
            >
              <span>
                {label}
                <span className="meta">{refused ?? hint}</span>
              </span>
            </Radio>
          );
        })}
      </div>
      <div className="dialog-words">
        <TextArea
          aria-label="Summary"
          rows={4}
          maxLength={TASK_ROOM_SUMMARY_MAX}
          placeholder="What happened, and what should the thread know?"
          value={summary}
          onChange={(event) => setSummary(event.target.value)}
        />
      </div>
    </FormDialog>
  );
}
