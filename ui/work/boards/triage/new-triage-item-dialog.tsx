import { Button, DialogLine, dropKeptText, FormDialog, useKeptForm } from "@core";
import { Inbox } from "lucide-react";
import { type NewTriageItem, TRIAGE_SOURCES } from "../../../crewline";
import { Choice, TextLine } from "./triage-lines";
import { labelsOf, PRIORITY_CHOICES } from "./triage-rules";

export interface NewTriageItemDialogProps {
  email: string | undefined;
  onCreate: (item: NewTriageItem) => Promise<unknown>;
  onClose: () => void;
}

const SOURCES = TRIAGE_SOURCES.map((value) => ({ value, label: value }));
const NAME = "new-triage-item";
const EMPTY = { title: "", description: "", source: "manual", priority: "", sourceUrl: "", labels: "" };

export function NewTriageItemDialog({ email, onCreate, onClose }: NewTriageItemDialogProps) {
  const [fields, set] = useKeptForm(NAME, () => EMPTY);
  const close = () => {
    dropKeptText(NAME);
    onClose();
  };
  const title = fields.title.trim();
  const description = fields.description.trim();
  const isReady = title !== "" && description !== "";
  const labels = labelsOf(fields.labels);
  const item: NewTriageItem = {
    title,
    description,
    source: fields.source,
    sourceUrl: fields.sourceUrl.trim() || undefined,
    priority: fields.priority || undefined,
    labels: labels.length ? labels : undefined,
    submittedByEmail: email,
  };
  return (
    <FormDialog
      icon={Inbox}
      title="New triage item"
      acts={<Button onClick={close}>Cancel</Button>}
      submitLabel="Add item"
      busyLabel="Adding…"
      isReady={isReady}
      check={() => (isReady ? null : "Title and description are required.")}
      failure="Failed to create the item."
      send={() => onCreate(item)}
      onClose={close}
    >
      <TextLine
        data-autofocus
        required
        label="Title"
        placeholder="What came in?"
        value={fields.title}
        onChange={(value) => set({ title: value })}
      />
      <TextLine
        required
        rows={3}
        label="Description"
        placeholder="Detail / context for triage…"
        value={fields.description}
        onChange={(value) => set({ description: value })}
      />
      <DialogLine>
        <Choice label="Source" options={SOURCES} value={fields.source} onChange={(source) => set({ source })} />
        <Choice
          label="Priority"
          options={[{ value: "", label: "—" }, ...PRIORITY_CHOICES]}
          value={fields.priority}
          onChange={(priority) => set({ priority })}
        />
      </DialogLine>
      <TextLine
        label="Source URL (optional)"
        placeholder="https://…"
        value={fields.sourceUrl}
        onChange={(sourceUrl) => set({ sourceUrl })}
      />
      <TextLine
        label="Labels (optional)"
        placeholder="comma, separated"
        value={fields.labels}
        onChange={(value) => set({ labels: value })}
      />
    </FormDialog>
  );
}
