/*
 * Edits what belongs to the flow as a whole: its name, description, status, execution mode and
 * limit of iterations. Each field shows the draft and writes to it through change, so nothing is
 * stored until a save. Activation is the exception, as its button calls the editor directly.
 */
import { Button, Field, Labelled, Select } from "@core";
import type { UiMode } from "@shared/bridge";
import { clampIterations, type ExecutionMode, FLOW_DESCRIPTION_MAX, FLOW_NAME_MAX, type FlowStatus } from "../../model";
import { switchMode } from "./flow-draft";
import type { FlowEditor } from "./use-flow-editor";

/** A flow becomes active only by its activation. */
export const EDITABLE_FLOW_STATUSES: readonly FlowStatus[] = ["draft", "archived"];

const MODES: readonly { value: ExecutionMode; label: string }[] = [
  { value: "linear", label: "Linear (step by step)" },
  { value: "dag", label: "Parallel (DAG — fan-out / join)" },
];

/** What a flow is called, whether it runs, and how. */
export function FlowSettings({ editor, skin }: { editor: FlowEditor; skin: UiMode }) {
  // The change function takes either a patch or a function of the held draft. Switching the mode
  // needs the latter, because switchMode works out the new steps or graph from the whole draft.
  // The activating value is null when idle and otherwise the text that the busy button shows.
  const { draft, change, saving, activating } = editor;
  // A fresh array at each render, so the unshift below doesn't touch the shared list.
  const statuses = EDITABLE_FLOW_STATUSES.map((status) => ({ value: status, label: status, disabled: false }));
  // An active flow needs this entry for the select to show its status, but it can't be picked.
  // After a change to draft it is gone, and the way back is the Activate button. An archived flow
  // has to be set to draft first to get that button.
  if (draft.status === "active") statuses.unshift({ value: "active", label: "active", disabled: true });
  return (
    <div className="flow-settings">
      <Labelled label="Name">
        <Field
          maxLength={FLOW_NAME_MAX}
          value={draft.name}
          onChange={(event) => change({ name: event.target.value })}
        />
      </Labelled>
      <Labelled label="Description">
        <Field
          placeholder="Optional"
          maxLength={FLOW_DESCRIPTION_MAX}
          value={draft.description}
          onChange={(event) => change({ description: event.target.value })}
        />
      </Labelled>
      <Labelled label="Status">
        <span className="acts">
          <Select options={statuses} value={draft.status} onChange={(status) => change({ status })} />
          {(draft.status === "draft" || activating) && (
            <Button
              busy={activating !== null}
              busyLabel={activating ?? ""}
              disabled={saving}
              onClick={() => editor.activate()}
            >
              Activate
            </Button>
          )}
        </span>
      </Labelled>
      <Labelled label="Execution">
        <Select options={MODES} value={draft.mode} onChange={(mode) => change((held) => switchMode(held, mode))} />
      </Labelled>
      {skin === "new" && (
        <Labelled
          label="Max iterations"
          note="Retry-loop budget for a not-met evaluate_goal back-edge — clamped to ≤50; blank = 50."
        >
          <Field
            type="number"
            min={1}
            max={50}
            placeholder="default 50"
            value={draft.maxIterations ?? ""}
            onChange={({ target }) =>
              change({ maxIterations: target.value === "" ? null : clampIterations(target.valueAsNumber) })
            }
          />
        </Labelled>
      )}
    </div>
  );
}
