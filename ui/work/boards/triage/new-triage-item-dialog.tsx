import { Button, DialogLine, Field, FormDialog, Labelled, Select, TextArea } from "@core";
import { Inbox } from "lucide-react";
import { useState } from "react";
import { type NewTriageItem, TRIAGE_SOURCES } from "../../../crewline";
import { PRIORITY_CHOICES } from "./triage-process-dialog";
import { labelsOf } from "./triage-rules";

export interface NewTriageItemDialogProps {
  email: string | undefined;
  onCreate: (item: NewTriageItem) => Promise<unknown>;
  onClose: () => void;
}

const EMPTY = { title: "", description: "", source: "manual", priority: "", sourceUrl: "", labels: "" };

export function NewTriageItemDialog({ email, onCreate, onClose }: NewTriageItemDialogProps) {
  const [fields, setFields] = useState(EMPTY);
  const set = (changed: Partial<typeof EMPTY>) => setFields((before) => ({ ...before, ...changed }));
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
      acts={<Button onClick={onClose}>Cancel</Button>}
      submitLabel="Add item"
      busyLabel="Adding…"
      isReady={isReady}
      check={() => (isReady ? null : "Title and description are required.")}
      send={() => onCreate(item)}
      onClose={onClose}
    >
      <DialogLine>
        <Labelled label="Title">
          <Field
            data-autofocus
            required
            placeholder="What came in?"
            value={fields.title}
            onChange={(event) => set({ title: event.target.value })}
          />
        </Labelled>
      </DialogLine>
      <DialogLine>
        <Labelled label="Description">
          <TextArea
            required
            rows={3}
            placeholder="Detail / context for triage…"
            value={fields.description}
            onChange={(event) => set({ description: event.target.value })}
          />
        </Labelled>
      </DialogLine>
      <DialogLine>
        <Labelled label="Source">
          <Select
            options={TRIAGE_SOURCES.map((value) => ({ value, label: value }))}
            value={fields.source}
            onChange={(source) => set({ source })}
          />
        </Labelled>
        <Labelled label="Priority">
          <Select
            options={[{ value: "", label: "—" }, ...PRIORITY_CHOICES]}
            value={fields.priority}
            onChange={(priority) => set({ priority })}
          />
        </Labelled>
      </DialogLine>
      <DialogLine>
        <Labelled label="Source URL (optional)">
          <Field
            placeholder="https://…"
            value={fields.sourceUrl}
            onChange={(event) => set({ sourceUrl: event.target.value })}
          />
        </Labelled>
      </DialogLine>
      <DialogLine>
        <Labelled label="Labels (optional)">
          <Field
            placeholder="comma, separated"
            value={fields.labels}
            onChange={(event) => set({ labels: event.target.value })}
          />
        </Labelled>
      </DialogLine>
    </FormDialog>
  );
}
