/*
 * Draws one step of the linear form as a card and hands what the user does there to its owner. It
 * keeps no state: the step comes in by the props, and edits leave as patches, moves or a delete.
 * The step's type picks the rows, the warning and the help, and a branching type adds the editor
 * for its branches. A new type or field value is first made into a patch by typeChange or
 * fieldChange.
 */
import { Icon, IconButton, withLightText } from "@core";
import { ArrowDown, ArrowUp, TriangleAlert } from "lucide-react";
import { type FlowStep, isBranching, LINEAR_STEP_TYPES } from "../../model";
import { CopyOutputName } from "../fields/copy-output-name";
import { FlowFields } from "../fields/flow-fields";
import { RemoveButton } from "../fields/remove-button";
import { StoredChoice } from "../fields/stored-choice";
import { StepBranches } from "./step-branches";
import { fieldChange, typeChange } from "./step-edits";
import { STEP_TYPE_FIELDS } from "./step-type-fields";

const TYPES = LINEAR_STEP_TYPES.map((type) => ({ value: type, label: type }));

export interface FlowStepEditorProps {
  /**
   * Its id is also written to the card as data-step, by which the list finds the card again to set
   * the focus.
   */
  step: FlowStep;
  /** Its position, from 0. */
  index: number;
  /**
   * Needed to switch "Move down" off at the end: of 3 steps that is index 2. A single step can't
   * be moved at all.
   */
  total: number;
  /** The labels of all steps, in their order. */
  stepLabels: readonly string[];
  /**
   * Takes only what changes. The list lays the patch over the step, so a key left out keeps its
   * value, while a key set to undefined overwrites it.
   */
  onChange: (patch: Partial<FlowStep>) => void;
  /**
   * Called with -1 to go up and 1 to go down.
   */
  onMove: (direction: -1 | 1) => void;
  onDelete: () => void;
}

/** One step of the linear form: its type, its name and the fields of its type. */
export function FlowStepEditor(props: FlowStepEditorProps) {
  const { step, index, total, stepLabels, onChange, onMove, onDelete } = props;
  // A type without an entry gives no rows, warning or help; the card still shows the label, the
  // type and the buttons, so such a step can be renamed, moved or deleted.
  const { rows = [], warning, help } = STEP_TYPE_FIELDS.get(step.type) ?? {};
  return (
    <li className="item flow-item" data-step={step.id} aria-label={`Step ${index + 1}`}>
      <span className="mark mono">{index + 1}</span>
      <div className="item-body">
        <div className="flow-line">
          <input
            className="flow-name"
            aria-label="Label"
            placeholder="Label"
            {...withLightText({ value: step.label })}
            onChange={(event) => onChange({ label: event.target.value })}
          />
          <span className="flow-acts">
            <CopyOutputName id={step.id} />
            <IconButton icon={ArrowUp} size="sm" label="Move up" disabled={index === 0} onClick={() => onMove(-1)} />
            <IconButton
              icon={ArrowDown}
              size="sm"
              label="Move down"
              disabled={index === total - 1}
              onClick={() => onMove(1)}
            />
            <RemoveButton label="Delete step" onRemove={onDelete} />
          </span>
          <StoredChoice
            className="flow-type mono"
            fit
            aria-label="Type"
            options={TYPES}
            value={step.type}
            onChange={(type) => onChange(typeChange(step, type))}
          />
        </div>
        <FlowFields rows={rows} values={{ ...step }} onChange={(key, value) => onChange(fieldChange(step, key, value))}>
          {warning && (
            <p className="meta tone-attention">
              <Icon icon={TriangleAlert} size="sm" /> {warning}
            </p>
          )}
          {help && <p className="meta">{help}</p>}
          {isBranching(step.type) && (
            <StepBranches
              branches={step.branches ?? []}
              index={index}
              stepLabels={stepLabels}
              onChange={(branches) => onChange({ branches })}
            />
          )}
        </FlowFields>
      </div>
    </li>
  );
}
