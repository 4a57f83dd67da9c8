/*
 * Asks for the name and description of a new workflow and creates it for the given agent. The
 * texts belong to the parent and come back through `onChange`; the form itself tracks just the
 * running write and its error. The skin changes labels and wording, not what is sent.
 */
import { Button, Field, FieldNote, keepComposedEnter, Labelled, useWrites } from "@core";
import type { UiMode } from "@shared/bridge";
import type { FormEvent } from "react";
import { createFlow, FLOW_DESCRIPTION_MAX, FLOW_NAME_MAX, type FlowRow } from "../model";

export interface NewFlow {
  name: string;
  description: string;
}

export interface CreateFlowFormProps {
  agentId: string;
  skin: UiMode;
  /** Kept by the page: a cancelled form has it again when it is opened anew. */
  value: NewFlow;
  onChange: (value: NewFlow) => void;
  onCancel: () => void;
  /**
   * Gets the agent for which the flow was created, which may no longer be the chosen one when the
   * answer arrives.
   */
  onCreated: (agentId: string, flow: FlowRow) => void;
}

export function CreateFlowForm({ agentId, skin, value, onChange, onCancel, onCreated }: CreateFlowFormProps) {
  const { error, running, write } = useWrites();
  const isNew = skin === "new";
  const create = (event: FormEvent) => {
    event.preventDefault();
    // A name of blanks counts as empty: submitting it does nothing and shows no error.
    if (!value.name.trim()) return;
    void write(
      "create",
      () => createFlow(agentId, value.name, value.description),
      (flow) => onCreated(agentId, flow),
    );
  };
  // The new skin wraps the input in a visible label. The other one has none, so the input carries
  // an `aria-label` instead.
  const name = (
    <Field
      autoFocus
      placeholder="Flow name"
      maxLength={FLOW_NAME_MAX}
      aria-label={isNew ? undefined : "Name"}
      value={value.name}
      onChange={(event) => onChange({ ...value, name: event.target.value })}
    />
  );
  const description = (
    <Field
      maxLength={FLOW_DESCRIPTION_MAX}
      placeholder={isNew ? "Optional" : "Description (optional)"}
      aria-label={isNew ? undefined : "Description"}
      value={value.description}
      onChange={(event) => onChange({ ...value, description: event.target.value })}
    />
  );
  return (
    <form className="flow-new" onSubmit={create} onKeyDown={keepComposedEnter}>
      <h2>Create Workflow</h2>
      {isNew ? <Labelled label="Name">{name}</Labelled> : name}
      {isNew ? <Labelled label="Description">{description}</Labelled> : description}
      {error && <FieldNote error>{error}</FieldNote>}
      <div className="acts">
        <Button kind="primary" type="submit" busy={running("create")} busyLabel={isNew ? "Creating…" : "Creating..."}>
          Create
        </Button>
        <Button onClick={onCancel}>Cancel</Button>
      </div>
    </form>
  );
}
