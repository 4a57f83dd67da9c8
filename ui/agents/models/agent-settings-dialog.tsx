/*
 * Shows a dialog that loads an agent's record, lets the user edit some of its settings and saves
 * them. With the record, LoadedForm holds the edits and can save; if loading fails, FailedForm
 * shows what the config knows and has no way to save. Both draw the same SettingsForm, which has
 * no state of its own and takes values and change function from its parent.
 */
import {
  type AgentConfig,
  Busy,
  Button,
  Checkbox,
  Dialog,
  dropKeptText,
  Field,
  FieldNote,
  Labelled,
  safePath,
  TextArea,
  useKeptForm,
  useLoaded,
  useWrites,
} from "@core";
import { type FormEvent, useState } from "react";
import type { Fields } from "../wire-values";
import { type AgentEdits, EDIT_LABELS, EditClash, editsOf, fetchAgentRecord, saveAgent } from "./agent-settings";
import { isModelRole } from "./model-roles";
import { ModelSelectField } from "./model-select-field";

export interface AgentSettingsDialogProps {
  config: AgentConfig;
  onClose: () => void;
  onSaved: (config: AgentConfig) => void;
}

/** What was changed and not saved when the program ended. */
const keptName = (agentId: string) => `agent-settings:${agentId}`;

/** The settings of an agent that people change most. */
export function AgentSettingsDialog({ config, onClose, onSaved }: AgentSettingsDialogProps) {
  const { value: record, error } = useLoaded(config.id, fetchAgentRecord);
  const close = () => {
    // Before the record is there, nobody has seen what was kept.
    if (record) dropKeptText(keptName(config.id));
    onClose();
  };
  // `onClose` is the wrapped `close` here, so Cancel, the link to the full settings and a finished
  // save all drop the kept text as well.
  const form = { config, onClose: close, onSaved };
  return (
    <Dialog title="Edit agent" aside={<span className="meta">Quick settings · {config.slug}</span>} onClose={close}>
      {record ? (
        <LoadedForm {...form} record={record} />
      ) : error ? (
        <FailedForm {...form} failure={error} />
      ) : (
        <p className="dialog-words" role="status" tabIndex={-1} data-autofocus>
          <Busy /> Loading…
        </p>
      )}
    </Dialog>
  );
}

function LoadedForm({ record, ...props }: AgentSettingsDialogProps & { record: Fields }) {
  const { config, onClose, onSaved } = props;
  // Edits kept from an earlier opening come first; the record gives the start values only where
  // none were kept.
  const [edits, change] = useKeptForm(keptName(config.id), () => editsOf(record));
  // The other person's values that a clash has already shown. They go along with the next save,
  // where saveAgent takes them as known: the same values do not clash twice, and the user's text
  // then replaces them.
  const [told, setTold] = useState<Partial<AgentEdits>>({});
  const { error, running, write } = useWrites();
  const save = () =>
    void write(
      "save",
      () =>
        saveAgent(config, record, edits, told).catch((failure) => {
          // Merged, not replaced: a later clash may be about another field, and what was told
          // before must stay known.
          if (failure instanceof EditClash) setTold({ ...told, ...failure.theirs });
          // Thrown again because useWrites needs the failure to give the form its text; the catch
          // is only there to note the clash.
          throw failure;
        }),
      (saved) => {
        onSaved(saved);
        onClose();
      },
    );
  return <SettingsForm {...props} {...{ edits, change, save }} failure={error} isSaving={running("save")} />;
}

/**
 * The system prompt stays empty, as nothing is taken from the config for it. A config without a
 * provider counts as "anthropic".
 */
const knownEdits = ({ name, description = "", provider, model = "", thinkingEnabled }: AgentConfig): AgentEdits => ({
  name,
  description,
  provider: provider ?? "anthropic",
  model,
  systemPrompt: "",
  thinkingEnabled: Boolean(thinkingEnabled),
});

/** What the chat knows of the agent. Nothing can be saved. */
function FailedForm(props: AgentSettingsDialogProps & { failure: string }) {
  // Plain state, unlike in LoadedForm: what is typed here is gone when the form closes.
  const [edits, setEdits] = useState(() => knownEdits(props.config));
  return <SettingsForm {...props} edits={edits} change={(changes) => setEdits({ ...edits, ...changes })} />;
}

interface SettingsFormProps extends Omit<AgentSettingsDialogProps, "onSaved"> {
  edits: AgentEdits;
  /**
   * Takes only the fields that change. Choosing a model role sends the provider "anthropic" along
   * with it, while a provider's own model id leaves the provider as it is.
   */
  change: (changes: Partial<AgentEdits>) => void;
  failure: string | null;
  /**
   * Left out by FailedForm. The fields can still be edited then, but Save stays disabled.
   */
  save?: () => void;
  isSaving?: boolean;
}

function SettingsForm({ config, edits, change, failure, save, isSaving = false, onClose }: SettingsFormProps) {
  // Name and prompt need more than blanks, the same rule that saveAgent checks before it sends
  // anything. A name of two spaces keeps Save disabled.
  const canSave = Boolean(save && edits.name.trim() && edits.systemPrompt.trim());
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    if (canSave) save?.();
  };

  return (
    <form onSubmit={submit}>
      <div className="dialog-fields">
        <Labelled label={EDIT_LABELS.name}>
          <Field
            value={edits.name}
            placeholder="Agent name"
            autoFocus
            onChange={({ currentTarget }) => change({ name: currentTarget.value })}
          />
        </Labelled>
        <Labelled label={EDIT_LABELS.description}>
          <Field
            value={edits.description}
            placeholder="Short description"
            onChange={({ currentTarget }) => change({ description: currentTarget.value })}
          />
        </Labelled>
        <Labelled label={EDIT_LABELS.model}>
          <ModelSelectField
            value={edits.model}
            onChange={(model) => change(isModelRole(model) ? { model, provider: "anthropic" } : { model })}
          />
        </Labelled>
        <Labelled label={EDIT_LABELS.systemPrompt}>
          <TextArea
            mono
            rows={6}
            value={edits.systemPrompt}
            placeholder="Instructions that define the agent's behaviour"
            onChange={({ currentTarget }) => change({ systemPrompt: currentTarget.value })}
          />
        </Labelled>
        <Checkbox checked={edits.thinkingEnabled} onChange={(thinkingEnabled) => change({ thinkingEnabled })}>
          {EDIT_LABELS.thinkingEnabled}
        </Checkbox>
        {failure && <FieldNote error>{failure}</FieldNote>}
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
