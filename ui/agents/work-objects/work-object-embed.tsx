import { openPlace, useLoaded } from "@core";
import { type ReactNode, useEffect, useState } from "react";
import { ApprovalContainer, type ApprovalRecord } from "../approvals";
import type { WorkObjectRef } from "../text/link-policy";
import { WorkObjectCard } from "./work-object-card";
import { ensureWorkObjectListener, WORK_OBJECTS } from "./work-object-store";

export interface WorkObjectEmbedProps {
  refId: WorkObjectRef;
  /** A whole card instead of a chip in the line. */
  block?: boolean;
  onTaskOpen?: (taskIdOrKey: string) => void;
  /** Stands for the object until it is known. */
  children?: ReactNode;
}

/** A link to a piece of work, shown as the work itself. */
export const WorkObjectEmbed = (props: WorkObjectEmbedProps) => (
  <LiveWorkObject key={`${props.refId.type}:${props.refId.id}`} {...props} />
);

function LiveWorkObject({ refId, block, onTaskOpen, children }: WorkObjectEmbedProps) {
  const { type, id } = refId;
  const { value: known, loading, reload } = useLoaded({ type, id }, WORK_OBJECTS);
  const object = known?.object;
  useEffect(ensureWorkObjectListener, []);
  /** Once the approval can be decided here, its card stays, also after the decision. */
  const [approval, setApproval] = useState<ApprovalRecord | null>(null);
  const [isResolved, setResolved] = useState(false);
  const pending = type === "approval" && object?.status?.label === "Pending" ? known?.approval : null;
  if (block && pending && !approval) setApproval(pending);

  const open = () => {
    if (type === "task") onTaskOpen?.(id);
    else openPlace({ kind: type, id });
  };
  if (!object) {
    return (
      <button type="button" className="text-link" onClick={open}>
        {children}
      </button>
    );
  }
  if (!block) {
    return (
      <button type="button" className="object-chip" title={object.title} onClick={open}>
        <span className="mono">{object.display_id ?? type}</span>
        {object.status && <span className="meta">{object.status.label}</span>}
      </button>
    );
  }

  const act = (actionId: string) => {
    if (actionId === "open" || actionId === "review") open();
    // A clipboard that refuses leaves everything as it was.
    if (actionId === "copy_link") void navigator.clipboard?.writeText(object.url).catch(() => undefined);
  };
  const shown = approval ? { ...object, actions: { ...object.actions, primary: [] } } : object;
  return (
    <WorkObjectCard object={shown} onAction={act} onRefresh={() => void reload()} refreshing={loading}>
      {approval && (
        <ApprovalContainer
          record={approval}
          notify={false}
          onResolved={() => {
            if (isResolved) return;
            setResolved(true);
            void reload();
          }}
        />
      )}
    </WorkObjectCard>
  );
}
