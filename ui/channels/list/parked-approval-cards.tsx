import { canActAsAdmin, useLoaded } from "@core";
import { ApprovalContainer, parkedApprovalIds, readApproval, useParkedApprovals } from "../../agents";

function ParkedApprovalCard({ id }: { id: string }) {
  const { value: record } = useLoaded(id, readApproval);
  return record?.status === "pending" ? <ApprovalContainer record={record} notify={false} /> : null;
}

/** What the channel's agents may not do before somebody allows it, shown to those who can. */
export function ParkedApprovalCards({ slug }: { slug: string }) {
  const parked = useParkedApprovals(slug);
  return canActAsAdmin() && parkedApprovalIds(parked).map((id) => <ParkedApprovalCard key={id} id={id} />);
}
