/*
 * Draws the form that joins two nodes and the row that shows one existing edge. The form keeps its
 * choice in local state, checks it against the current nodes at each render and hands a finished
 * edge to its caller. The row holds no state and reports an edit by the edge's place in the list.
 * Both pass the type of the source node to the label field.
 */
import { Button, beginningOf, Icon, keepComposedEnter, Select } from "@core";
import { ArrowRight } from "lucide-react";
import { type FormEvent, memo, useState } from "react";
import { type FlowNode, nodeNameOf } from "../../model";
import { RemoveButton } from "../fields/remove-button";
import { EdgeLabel } from "./edge-label";
import { canAddEdge, type NewEdge } from "./graph-edits";

const NOTHING = { source: "", target: "", label: "" };

export interface EdgeFormProps {
  nodes: readonly FlowNode[];
  onAdd: (edge: NewEdge) => void;
}

/** Joins two nodes by their names. */
export const EdgeForm = memo(({ nodes, onAdd }: EdgeFormProps) => {
  const [chosen, setEdge] = useState(NOTHING);
  // Gives undefined for an id that no node has, which is how a choice whose node is gone gets
  // blanked below.
  const typeOf = (id: string) => nodes.find((node) => node.id === id)?.type;
  // A node may have gone since it was chosen.
  const edge = {
    ...chosen,
    source: typeOf(chosen.source) === undefined ? "" : chosen.source,
    target: typeOf(chosen.target) === undefined ? "" : chosen.target,
  };
  const options = nodes.map((node) => ({ value: node.id, label: nodeNameOf(node) }));
  // Tests the cleaned edge, not the raw choice, so losing a chosen node disables the button at
  // once.
  const isReady = canAddEdge(nodes, edge);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!isReady) return;
    onAdd(edge);
    // Both ends stay chosen, so a second branch from the same node needs only another label. A
    // branching source leaves the form unready until that label is typed.
    setEdge({ ...edge, label: "" });
  };
  return (
    <form className="acts flow-join" onSubmit={submit} onKeyDown={keepComposedEnter}>
      <Select
        aria-label="From"
        options={[{ value: "", label: "from…" }, ...options]}
        value={edge.source}
        // The words of one kind of branch mean nothing to another.
        onChange={(source) =>
          setEdge({ ...edge, source, label: typeOf(source) === typeOf(edge.source) ? edge.label : "" })
        }
      />
      <Icon icon={ArrowRight} size="sm" />
      <Select
        aria-label="To"
        options={[{ value: "", label: "to…" }, ...options]}
        value={edge.target}
        onChange={(target) => setEdge({ ...edge, target })}
      />
      <EdgeLabel from={typeOf(edge.source)} value={edge.label} onChange={(label) => setEdge({ ...edge, label })} />
      <Button type="submit" disabled={!isReady}>
        Add edge
      </Button>
    </form>
  );
});

export interface EdgeRowProps {
  at: number;
  from: string;
  fromType: FlowNode["type"] | undefined;
  to: string;
  label: string;
  onLabel: (at: number, label: string) => void;
  onRemove: (at: number) => void;
}

export const EdgeRow = memo(({ at, from, fromType, to, label, onLabel, onRemove }: EdgeRowProps) => (
  <li className="flow-wire">
    <span className="cut">{beginningOf(from)}</span>
    <EdgeLabel inRow from={fromType} value={label} onChange={(text) => onLabel(at, text)} />
    <Icon icon={ArrowRight} size="sm" />
    <span className="cut grow">{beginningOf(to)}</span>
    <RemoveButton label="Remove edge" onRemove={() => onRemove(at)} />
  </li>
));
