import { canActAsAdmin, useLoaded, useVisibleInterval } from "@core";
import { useEffect, useState } from "react";
import { ApprovalContainer, parkedApprovalIds, readApproval, useParkedApprovals } from "../../agents";

const ASK_AGAIN_MS = 5_000;

function ParkedApprovalCard({ id, isParked }: { id: string; isParked: boolean }) {
  const { value: record, reload } = useLoaded(id, readApproval);
  useVisibleInterval(reload, ASK_AGAIN_MS, record === null);
  const [wasPending, setWasPending] = useState(false);
  if (record?.status === "pending" && !wasPending) setWasPending(true);
  useEffect(() => {
    // Somebody has decided, here or elsewhere.
    if (!isParked) void reload({ quiet: true });
  }, [isParked, reload]);
  return record && wasPending ? <ApprovalContainer record={record} notify={false} /> : null;
}

/**
 * What the channel's agents may not do before somebody allows it, shown to those who can. Once decided, a card stays until
 * the next message comes: the list would jump without it.
 */
export function ParkedApprovalCards({ slug, lastMessageId }: { slug: string; lastMessageId: string | undefined }) {
  const parked = parkedApprovalIds(useParkedApprovals(slug));
  const [shown, setShown] = useState({ lastMessageId, ids: parked });
  const kept = shown.lastMessageId === lastMessageId ? shown.ids : [];
  const ids = [...new Set([...kept, ...parked])];
  if (shown.lastMessageId !== lastMessageId || ids.length !== shown.ids.length) setShown({ lastMessageId, ids });
  return canActAsAdmin() && ids.map((id) => <ParkedApprovalCard key={id} id={id} isParked={parked.includes(id)} />);
}
