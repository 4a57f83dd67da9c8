/*
 * Draws one node as a list item: its icon, its name field, its type and the fields that its type
 * calls for. The values shown come from nodeValues, and a field's edit goes back through
 * nodeChange as a patch with only the keys it touches. The item keeps no state of its own.
 */
import { Icon, withLightText } from "@core";
import { TriangleAlert } from "lucide-react";
import { memo } from "react";
import { type FlowNode, type FlowNodeData, nodeDataOf } from "../../model";
import { CopyOutputName } from "../fields/copy-output-name";
import { FlowFields } from "../fields/flow-fields";
import { RemoveButton } from "../fields/remove-button";
import { flowTypeIcon } from "../fields/type-icons";
import { NODE_TYPE_FIELDS } from "./node-type-fields";
import { nodeChange, nodeValues } from "./node-values";

export interface FlowNodeItemProps {
  node: FlowNode;
  /**
   * The patch is merged into the node's data by changeNodeData, so keys left out keep their values
   * and a key set to undefined is removed.
   */
  onChange: (id: string, patch: FlowNodeData) => void;
  onRemove: (id: string) => void;
}

/** A node with the fields of its type. Hundreds of them stand below each other, so only what has changed is drawn again. */
export const FlowNodeItem = memo(({ node, onChange, onRemove }: FlowNodeItemProps) => {
  const { id, type } = node;
  const data = nodeDataOf(node);
  // May hold something other than text; the name field then starts out empty, and the stored value
  // stays until somebody types.
  const { label } = data;
  // Undefined for a type without an entry. Such a node can still be renamed and removed, but shows
  // no fields.
  const fields = NODE_TYPE_FIELDS.get(type);
  return (
    <li className="item flow-item">
      <span className="mark">
        <Icon icon={flowTypeIcon(type)} />
      </span>
      <div className="item-body">
        <div className="flow-line">
          <input
            className="flow-name"
            aria-label="Label"
            placeholder="label"
            {...withLightText({ value: typeof label === "string" ? label : "" })}
            onChange={(event) => onChange(id, { label: event.target.value })}
          />
          <span className="flow-acts">
            <CopyOutputName id={id} />
          </span>
          <span className="flow-tag">{type}</span>
          <RemoveButton label="Remove node" onRemove={() => onRemove(id)} />
        </div>
        {fields && (
          <FlowFields
            rows={fields.rows}
            values={nodeValues(data)}
            onChange={(key, value) => onChange(id, nodeChange(key, value))}
          >
            {fields.warning && (
              <p className="meta tone-attention">
                <Icon icon={TriangleAlert} size="sm" /> {fields.warning}
              </p>
            )}
            {fields.help && <p className="meta">{fields.help}</p>}
          </FlowFields>
        )}
      </div>
    </li>
  );
});
