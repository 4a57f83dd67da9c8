import {
  type AgentConfig,
  Busy,
  Button,
  Checkbox,
  Dialog,
  Field,
  FieldNote,
  Labelled,
  safePath,
  TextArea,
  useLoaded,
  useWrites,
} from "@core";
import { type FormEvent, useState } from "react";
import type { Fields } from "../wire-values";
import { type AgentEdits, editsOf, fetchAgentRecord, saveAgent } from "./agent-settings";
import { isModelRole } from "./model-roles";
import { ModelSelectField } from "./model-select-field";

export interface AgentSettingsDialogProps {
  config: AgentConfig;
  onClose: () => void;
  onSaved: (config: AgentConfig) => void;
}

/** The settings of an agent that people change most. */
export function AgentSettingsDialog({ config, onClose, onSaved }: AgentSettingsDialogProps) {
  const { value: record, error } = useLoaded(config.id, fetchAgentRecord);
  return (
    <Dialog title="Edit agent" aside={<span className="meta">Quick settings · {config.slug}</span>} onClose={onClose}>
      {record || error ? (
        <SettingsForm
          key={record ? "loaded" : "failed"}
          config={config}
          record={record ?? null}
          failure={error}
          onClose={onClose}
          onSaved={onSaved}
        />
      ) : (
        <p className="dialog-words" role="status">
          <Busy /> Loading…
        </p>
      )}
    </Dialog>
  );
}

const knownEdits = ({ name, description = "", provider, model = "", thinkingEnabled }: AgentConfig): AgentEdits => ({
  name,
  description,
  provider: provider ?? "anthropic",
  model,
  systemPrompt: "",
  thinkingEnabled: Boolean(thinkingEnabled),
});

interface SettingsFormProps extends AgentSettingsDialogProps {
  /** Null when it could not be loaded: then nothing can be saved. */
  record: Fields | null;
  failure: string | null;
}

function SettingsForm({ config, record, failure, onClose, onSaved }: SettingsFormProps) {
  const [edits, setEdits] = useState(() => (record ? editsOf(record) : knownEdits(config)));
  const { error, running, write } = useWrites();
  const change = (changes: Partial<AgentEdits>) => setEdits((before) => ({ ...before, ...changes }));
  const isSaving = running("save");
  const canSave = Boolean(record && edits.name.trim() && edits.systemPrompt.trim());

  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!record || !canSave) return;
    void write(
      "save",
      () => saveAgent(config, record, edits),
      (saved) => {
        onSaved(saved);
        onClose();
      },
    );
  };

  return (
    <form onSubmit={save}>
      <div className="dialog-fields">
        <Labelled label="Name">
          <Field
            value={edits.name}
            placeholder="Agent name"
            data-autofocus=""
            onChange={({ currentTarget }) => change({ name: currentTarget.value })}
          />
        </Labelled>
        <Labelled label="Description">
          <Field
            value={edits.description}
            placeholder="Short description"
            onChange={({ currentTarget }) => change({ description: currentTarget.value })}
          />
        </Labelled>
        <Labelled label="Model role">
          <ModelSelectField
            value={edits.model}
            onChange={(model) => change(isModelRole(model) ? { model, provider: "anthropic" } : { model })}
          />
        </Labelled>
        <Labelled label="System prompt">
          <TextArea
            mono
            rows={6}
            value={edits.systemPrompt}
            placeholder="Instructions that define the agent's behaviour"
            onChange={({ currentTarget }) => change({ systemPrompt: currentTarget.value })}
          />
        </Labelled>
        <Checkbox checked={edits.thinkingEnabled} onChange={(thinkingEnabled) => change({ thinkingEnabled })}>
          Extended thinking
        </Checkbox>
        {(error || failure) && <FieldNote error>{error || failure}</FieldNote>}
      </div>
      <div className="dialog-acts">
        <a className="btn quiet" href={safePath`#/console/agents/${config.id}`} onClick={onClose}>
          Open full settings in Agent Studio →
        </a>
        <span className="grow" />
        <Button onClick={onClose}>Cancel</Button>
        <Button kind="primary" type="submit" busy={isSaving} busyLabel="Saving…" disabled={!canSave}>
          Save
        </Button>
      </div>
    </form>
  );
}
