/*
 * Shows the steps of a flow as cards and makes a new list for the owner out of each edit. The
 * cards share one lasting set of edit functions, which read the newest steps and callback from a
 * ref at the moment of the edit. After an add or a move the focus goes to the card of that step,
 * found by its id because its position may have changed.
 */
import { Button, focusSoon, useKeptFocus, useLatest } from "@core";
import type { UiMode } from "@shared/bridge";
import { Plus } from "lucide-react";
import { memo, useMemo } from "react";
import { deleteStep, type FlowStep, isBranching, moveStep, newFlowStep } from "../../model";
import { LongList } from "../fields/long-list";
import { FlowStepEditor, type FlowStepEditorProps } from "./flow-step-editor";

export interface FlowStepListProps {
  steps: readonly FlowStep[];
  onChange: (steps: readonly FlowStep[]) => void;
  skin?: UiMode;
}

interface StepEdits {
  change: (index: number, patch: Partial<FlowStep>) => void;
  move: (index: number, direction: -1 | 1) => void;
  remove: (index: number) => void;
}

/**
 * One list shared by the steps that don't branch: a new empty one at each render would count as a
 * changed prop and draw them all again.
 */
const NO_LABELS: readonly string[] = [];

/** The steps of a flow in the order in which they run. */
export function FlowStepList({ steps, onChange, skin = "classic" }: FlowStepListProps) {
  const list = useKeptFocus<HTMLDivElement>();
  const latest = useLatest({ steps, onChange });
  // A new array at each render, so it goes only to branching steps, which need the names.
  const stepLabels = steps.map(({ label }) => label);

  // They stay the same, so that a step is drawn again only when it has changed itself.
  const edits = useMemo((): StepEdits => {
    // Reads the steps when the edit happens. The functions outlive many renders, and steps
    // captured when they were made would bring back an old list.
    const change = (next: (steps: readonly FlowStep[]) => readonly FlowStep[]) =>
      latest.current.onChange(next(latest.current.steps));
    return {
      // The other steps stay the same objects, by which their cards can skip drawing.
      change: (index, patch) => change((held) => held.map((step, at) => (at === index ? { ...step, ...patch } : step))),
      move(index, direction) {
        // Taken before the move, as another step may stand at this index afterwards.
        const id = latest.current.steps[index]?.id ?? "";
        change((held) => moveStep(held, index, direction));
        // The card has left its place, and at either end its button can't be pressed again.
        const [same, other] = direction < 0 ? ["Move up", "Move down"] : ["Move down", "Move up"];
        focusSoon(() => {
          const button = (label: string) =>
            cardOf(list.current, id)?.querySelector<HTMLElement>(`[aria-label="${label}"]:not(:disabled)`);
          // A step moved from index 1 to 0 has "Move up" disabled there, so the focus goes to
          // "Move down".
          return button(same) ?? button(other);
        });
      },
      remove: (index) => change((held) => deleteStep(held, index)),
    };
  }, [list]);

  const add = () => {
    const added = newFlowStep("message", steps.length);
    onChange([...steps, added]);
    // The card isn't drawn yet when onChange returns, so the focus waits. The card's first input
    // is its label.
    focusSoon(() => cardOf(list.current, added.id)?.querySelector<HTMLElement>("input"));
  };
  return (
    <div ref={list}>
      <LongList items={steps} className="flow-items">
        {(step, index) => (
          <StepItem
            key={step.id}
            step={step}
            index={index}
            total={steps.length}
            stepLabels={isBranching(step.type) ? stepLabels : NO_LABELS}
            edits={edits}
          />
        )}
      </LongList>
      <Button kind={skin === "new" ? "default" : "quiet"} icon={Plus} className="flow-add" onClick={add}>
        Add Step
      </Button>
    </div>
  );
}

/**
 * The id is escaped because a quote in it would break the selector.
 */
const cardOf = (list: HTMLElement | null, id: string) =>
  list?.querySelector<HTMLElement>(`[data-step="${CSS.escape(id)}"]`);

type StepItemProps = Omit<FlowStepEditorProps, "onChange" | "onMove" | "onDelete"> & { edits: StepEdits };

/**
 * The callbacks are made in here, below the comparison of props. Made by the list, they would
 * differ at each render and memo would skip nothing.
 */
const StepItem = memo(({ edits, ...props }: StepItemProps) => (
  <FlowStepEditor
    {...props}
    onChange={(patch) => edits.change(props.index, patch)}
    onMove={(direction) => edits.move(props.index, direction)}
    onDelete={() => edits.remove(props.index)}
  />
));
