import { Button, focusSoon, useKeptFocus } from "@core";
import type { UiMode } from "@shared/bridge";
import { Plus } from "lucide-react";
import { deleteStep, type FlowStep, moveStep, newFlowStep } from "../../model";
import { FlowStepEditor } from "./flow-step-editor";

export interface FlowStepListProps {
  steps: readonly FlowStep[];
  onChange: (steps: readonly FlowStep[]) => void;
  skin?: UiMode;
}

/** The steps of a flow in the order in which they run. */
export function FlowStepList({ steps, onChange, skin = "classic" }: FlowStepListProps) {
  const list = useKeptFocus<HTMLDivElement>();
  const stepLabels = steps.map(({ label }) => label);
  const cardOf = (id: string) => list.current?.querySelector<HTMLElement>(`[data-step="${CSS.escape(id)}"]`);

  const move = (index: number, direction: -1 | 1) => {
    const moved = steps[index];
    if (!moved) return;
    onChange(moveStep(steps, index, direction));
    // The card has left its place, and at either end its button can't be pressed again.
    const [same, other] = direction < 0 ? ["Move up", "Move down"] : ["Move down", "Move up"];
    focusSoon(() => {
      const button = (label: string) =>
        cardOf(moved.id)?.querySelector<HTMLElement>(`[aria-label="${label}"]:not(:disabled)`);
      return button(same) ?? button(other);
    });
  };
  const add = () => {
    const added = newFlowStep("message", steps.length);
    onChange([...steps, added]);
    focusSoon(() => cardOf(added.id)?.querySelector<HTMLElement>("input"));
  };
  return (
    <div ref={list}>
      <ol>
        {steps.map((step, index) => (
          <FlowStepEditor
            key={step.id}
            step={step}
            index={index}
            total={steps.length}
            stepLabels={stepLabels}
            onChange={(patch) => onChange(steps.with(index, { ...step, ...patch }))}
            onMove={(direction) => move(index, direction)}
            onDelete={() => onChange(deleteStep(steps, index))}
          />
        ))}
      </ol>
      <Button kind={skin === "new" ? "default" : "quiet"} icon={Plus} className="flow-add" onClick={add}>
        Add Step
      </Button>
    </div>
  );
}
