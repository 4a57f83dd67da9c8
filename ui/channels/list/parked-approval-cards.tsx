import { canActAsAdmin, useLoaded, useVisibleInterval } from "@core";
import { ApprovalContainer, parkedApprovalIds, readApproval, useParkedApprovals } from "../../agents";

const ASK_AGAIN_MS = 5_000;

function ParkedApprovalCard({ id }: { id: string }) {
  const { value: record, reload } = useLoaded(id, readApproval);
  useVisibleInterval(reload, ASK_AGAIN_MS, record === null);
  return record?.status === "pending" ? <ApprovalContainer record={record} notify={false} /> : null;
}

/** What the channel's agents may not do before somebody allows it, shown to those who can. */
export function ParkedApprovalCards({ slug }: { slug: string }) {
  const parked = useParkedApprovals(slug);
  return canActAsAdmin() && parkedApprovalIds(parked).map((id) => <ParkedApprovalCard key={id} id={id} />);
}
