/*
 * Edits the branches of one step without keeping state of its own. A change builds a new list from
 * the `branches` it was given and hands it to `onChange`, so nothing shows until the parent passes
 * the result back. A target is a step's position counted from zero: a number in the branch, a
 * string in the choice, and counted from one in the text that the user reads.
 */
import { Button, Field, Icon, type SelectOption } from "@core";
import { ArrowRight, Plus } from "lucide-react";
import { BRANCH_LABEL_MAX, type FlowBranch } from "../../model";
import { RemoveButton } from "../fields/remove-button";
import { StoredChoice } from "../fields/stored-choice";

export interface StepBranchesProps {
  branches: readonly FlowBranch[];
  /** The position of the step that has them. */
  index: number;
  /** The labels of all steps, in their order. */
  stepLabels: readonly string[];
  onChange: (branches: readonly FlowBranch[]) => void;
}

/** Where a branching step leads, by the label of each branch. */
export function StepBranches({ branches, index, stepLabels, onChange }: StepBranchesProps) {
  // The step's own position stays in the list but disabled, so that values keep matching
  // positions. An empty label at position 1 gives the value "1" and the text "2. (unnamed)".
  const steps: readonly SelectOption[] = stepLabels.map((label, position) => ({
    value: String(position),
    label: `${position + 1}. ${label || "(unnamed)"}`,
    disabled: position === index,
  }));
  /** The last step's branches lead to what will be added after it. */
  const optionsFor = (target: number): readonly SelectOption[] =>
    target < steps.length ? steps : [...steps, { value: String(target), label: `${target + 1}. (no step yet)` }];
  // Branches are told apart by place, as two new ones can both have an empty label.
  const change = (at: number, fields: Partial<FlowBranch>) =>
    onChange(branches.map((branch, place) => (place === at ? { ...branch, ...fields } : branch)));
  // A new branch leads to `index + 1`. In the last of three steps (index 2) that is target 3,
  // which no step has yet, so `optionsFor` adds "4. (no step yet)" and the choice has an entry for
  // it.
  return (
    <fieldset className="flow-branches">
      <legend className="meta">Branches</legend>
      {branches.length === 0 && (
        <p className="meta tone-attention">None yet: whatever comes out, the run goes on with the next step.</p>
      )}
      {branches.map(({ label, target }, at) => (
        <div key={at} className="flow-wire">
          <Field
            aria-label="Branch label"
            placeholder="branch label (e.g. yes)"
            maxLength={BRANCH_LABEL_MAX}
            value={label}
            onChange={(event) => change(at, { label: event.target.value })}
          />
          <Icon icon={ArrowRight} size="sm" />
          <StoredChoice
            aria-label="Leads to"
            options={optionsFor(target)}
            value={String(target)}
            onChange={(position) => change(at, { target: Number(position) })}
          />
          <RemoveButton label="Remove branch" onRemove={() => onChange(branches.filter((_, place) => place !== at))} />
        </div>
      ))}
      <Button small icon={Plus} onClick={() => onChange([...branches, { label: "", target: index + 1 }])}>
        Add branch
      </Button>
    </fieldset>
  );
}
