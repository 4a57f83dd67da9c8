import { openPlace } from "@core";
import { type ReactNode, useEffect, useState } from "react";
import { ApprovalContainer, type ApprovalRecord } from "../approvals";
import type { WorkObjectRef } from "../text/link-policy";
import { mergeWorkObject, type WorkObject } from "./work-object";
import { WorkObjectCard } from "./work-object-card";
import {
  cachedApprovalRecord,
  cachedWorkObject,
  ensureWorkObjectListener,
  loadWorkObject,
  subscribeWorkObject,
} from "./work-object-store";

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

function useWorkObject({ type, id }: WorkObjectRef) {
  const [object, setObject] = useState(() => cachedWorkObject({ type, id }));
  const [refreshing, setRefreshing] = useState(false);

  useEffect(() => {
    const ref = { type, id };
    let shown = true;
    const take = (fresh: WorkObject | null) => {
      if (shown && fresh) setObject((known) => mergeWorkObject(known, fresh));
    };
    ensureWorkObjectListener();
    void loadWorkObject(ref).then(take);
    const unsubscribe = subscribeWorkObject(ref, take);
    return () => {
      shown = false;
      unsubscribe();
    };
  }, [type, id]);

  const refresh = async () => {
    setRefreshing(true);
    const fresh = await loadWorkObject({ type, id }, true);
    if (fresh) setObject((known) => mergeWorkObject(known, fresh));
    setRefreshing(false);
  };
  return { object, refreshing, refresh };
}

function LiveWorkObject({ refId, block, onTaskOpen, children }: WorkObjectEmbedProps) {
  const { type, id } = refId;
  const { object, refreshing, refresh } = useWorkObject(refId);
  /** Once the approval can be decided here, its card stays, also after the decision. */
  const [approval, setApproval] = useState<ApprovalRecord | null>(null);
  const [isResolved, setResolved] = useState(false);
  const pending = type === "approval" && object?.status?.label === "Pending" ? cachedApprovalRecord(id) : null;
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
    <WorkObjectCard object={shown} onAction={act} onRefresh={refresh} refreshing={refreshing}>
      {approval && (
        <ApprovalContainer
          record={approval}
          notify={false}
          onResolved={() => {
            if (isResolved) return;
            setResolved(true);
            void refresh();
          }}
        />
      )}
    </WorkObjectCard>
  );
}
