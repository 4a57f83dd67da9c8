/*
 * Renders the form that adds a column, asking for an agent and a prompt as well when the type is
 * ai. The texts are kept by useKeptTexts under a key with the list's id, so each list has its own
 * draft, while the type is plain state. Submitting builds the options for the type and writes them
 * through the writes object of the owner. Only a success reports the column and clears the texts,
 * so after a failure they are still there for another try.
 */
import { Button, Field, keepComposedEnter, Select, TextArea, useKeptTexts, useLoaded, type Writes } from "@core";
import { useMemo, useRef, useState } from "react";
import type { RosterAgent } from "../../../members/roster-agent";
import { USER_AGENTS } from "../../../members/user-agents";
import { OptionsField, optionsIn } from "../options-field";
import { type AiColumnOptions, addColumn, LIST_COLUMN_TYPES, type ListColumn, type ListPlace } from "../record";

export interface NewColumnFieldsProps {
  place: ListPlace;
  writes: Writes;
  onAdded: (column: ListColumn) => void;
}

const NOBODY = { value: "", label: "Select an agent…" };

/** Only these answer with one text. */
const answersInOneText = ({ adapter_type }: RosterAgent) => !adapter_type || adapter_type === "direct_llm";

/**
 * Stores the agent's name and model along with its slug; an agent without a name goes by its slug.
 */
function aiOptions({ slug, name, model }: RosterAgent, prompt: string): AiColumnOptions {
  return { promptTemplate: prompt.trim(), agentSlug: slug, agentName: name ?? slug, model, outputType: "text" };
}

const EMPTY = { name: "", options: "", prompt: "", agentSlug: "" };

/** Adds a column of any type to a list. */
export function NewColumnFields({ place, writes, onAdded }: NewColumnFieldsProps) {
  const { fields, change: set, clear } = useKeptTexts(`new-column:${place.listId}`, EMPTY);
  const nameField = useRef<HTMLInputElement>(null);
  const { name, options, prompt, agentSlug } = fields;
  // The type is not among the kept texts. A kept prompt shows that an ai column was being drafted,
  // so the form starts on ai and brings the prompt back into view.
  const [type, setType] = useState<string>(prompt ? "ai" : "text");
  const { value: roster } = useLoaded("all", USER_AGENTS);
  // The set leaves one entry for an agent that the roster holds under several keys. Before the
  // roster is loaded the set is made from undefined, which gives an empty array.
  const agents = useMemo(() => [...new Set(roster?.values())], [roster]);
  const agent = agents.find(({ slug }) => slug === agentSlug);
  // A name is enough for a text column; an ai column also needs a prompt that is not blank and an
  // agent found in the roster. A kept slug whose agent is gone finds none, so the form is not
  // ready.
  const isReady = name.trim() !== "" && (type !== "ai" || (agent !== undefined && prompt.trim() !== ""));

  const add = () => {
    if (!isReady) return;
    const chosen = type === "ai" && agent ? aiOptions(agent, prompt) : optionsIn(options, type);
    void writes.write(
      "create column",
      () => addColumn(place, name.trim(), type, chosen),
      (column) => {
        onAdded(column);
        // Empties the texts but leaves the type, so several columns of one type can be added in a
        // row.
        clear();
        nameField.current?.focus();
      },
    );
  };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        add();
      }}
      onKeyDown={keepComposedEnter}
    >
      <div className="list-column-new">
        <span className="acts">
          <Field
            ref={nameField}
            aria-label="New column's name"
            placeholder="Column name"
            value={name}
            onChange={({ target }) => set({ name: target.value })}
          />
          <Select fit aria-label="Type" options={LIST_COLUMN_TYPES} value={type} onChange={setType} />
        </span>
        <OptionsField columnType={type} value={options} onChange={(line) => set({ options: line })} />
        {type === "ai" && (
          <>
            <Select
              aria-label="Agent"
              value={agentSlug}
              options={[
                NOBODY,
                ...agents.filter(answersInOneText).map(({ slug, name: called = slug, model }) => ({
                  value: slug,
                  label: model ? `${called} · ${model}` : called,
                })),
              ]}
              onChange={(slug) => set({ agentSlug: slug })}
            />
            {!agents.every(answersInOneText) && (
              <p className="meta">
                Only direct-LLM agents are listed — other adapter types don’t return a single text answer.
              </p>
            )}
            <TextArea
              rows={3}
              aria-label="Prompt"
              placeholder="Prompt — reference other columns with {{Column Name}}.  e.g. Summarize {{Company}} in one line."
              value={prompt}
              onChange={({ target }) => set({ prompt: target.value })}
            />
            <p className="meta">
              Cells run on demand (a Run button per row). The cost shown is a rough estimate, not billed tokens.
            </p>
          </>
        )}
      </div>
      <div className="dialog-acts">
        <Button kind="primary" type="submit" disabled={!isReady} busy={writes.running("create column")}>
          Add Column
        </Button>
      </div>
    </form>
  );
}
