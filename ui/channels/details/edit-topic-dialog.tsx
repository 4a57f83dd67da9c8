/*
 * Edits the topic of a channel in a small form within a dialog. The form works on its own copy of
 * the text, sends it trimmed, closes after a successful save and otherwise stays open with the
 * error at the field.
 */
import { Button, Dialog, DialogLine, Field, keepComposedEnter, Labelled, useLayerClose, useWrites } from "@core";
import { MessageSquareText } from "lucide-react";
import { type FormEvent, useState } from "react";

export const TOPIC_MAX_CHARS = 250;

export interface EditTopicDialogProps {
  topic: string;
  /** Fails with a message for the user. */
  onSave: (text: string) => Promise<void>;
  onClose: () => void;
}

export const EditTopicDialog = (props: EditTopicDialogProps) => (
  <Dialog icon={MessageSquareText} title="Edit topic" onClose={props.onClose}>
    <TopicForm {...props} />
  </Dialog>
);

/**
 * Sits inside the Dialog because useLayerClose needs the layer around it.
 */
function TopicForm({ topic, onSave }: EditTopicDialogProps) {
  const { close } = useLayerClose();
  const [text, setText] = useState(topic);
  const writes = useWrites("Could not save the topic");
  // Compares without outer spaces: from "Frost", " Frost " is no change, but an empty field is
  // one, so a topic can be cleared.
  const isChanged = text.trim() !== topic.trim();
  const cancel = () => close(true);
  const save = (event: FormEvent) => {
    event.preventDefault();
    // Checked here as well as on the button, so a submit by any route sends nothing unchanged.
    if (isChanged) void writes.write("topic", () => onSave(text.trim()), cancel);
  };
  return (
    <form onSubmit={save} onKeyDown={keepComposedEnter}>
      <DialogLine>
        <Labelled label="Topic" error={writes.error}>
          <Field
            data-autofocus
            autoComplete="off"
            placeholder="Add a topic"
            maxLength={TOPIC_MAX_CHARS}
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
        </Labelled>
      </DialogLine>
      <div className="dialog-acts">
        <Button onClick={cancel}>Cancel</Button>
        <Button kind="primary" type="submit" disabled={!isChanged} busy={writes.running("topic")} busyLabel="Saving...">
          Save
        </Button>
      </div>
    </form>
  );
}
