/*
 * Shows the details of one inbox entry, either an activity or an approval that waits for a
 * decision. The entry's kind picks the branch, and both offer to ask an agent. The card keeps no
 * state of its own: what the user does goes back through the callbacks.
 */
import { Button, SaveForLaterButton } from "@core";
import { Compass } from "lucide-react";
import { useMemo } from "react";
import { ApprovalContainer, parseApprovalRecord } from "../../agents";
import { clipText } from "../frame";
import { isAgentActor } from "./activity-face";
import type { ActivityRecord } from "./activity-record";
import type { InboxEntry, PendingApproval } from "./inbox-entries";
import { channelMark } from "./inbox-row";

export interface ActivityDetailCardProps {
  item: InboxEntry;
  /** The activity's verb; empty for approvals. */
  label: string;
  relativeTime: (time: string) => string;
  /** Gets the id of an approval that has been decided. */
  onResolved: (approvalId: string) => void;
  /**
   * Called for activities only; an approval has no button for it.
   */
  onOpenSource: (record: ActivityRecord) => void;
  onAsk: () => void;
}

export function ActivityDetailCard({ item, label, relativeTime, ...does }: ActivityDetailCardProps) {
  // Returns before act is read, since this check is what narrows the entry to an activity.
  if (item.kind === "approval") return <ApprovalDetail approval={item.approval} {...does} />;
  const { act } = item;
  // A message gets the jump button even without a channel slug, but can be saved only with both
  // the slug and its id. Any other activity needs the slug to get "Open channel", and without it
  // only the question to an agent is left.
  const isMessage = act.subjectType === "message";
  return (
    <>
      <div className="words">
        <p>
          <b className={isAgentActor(act) ? "bot" : "strong"}>{clipText(act.actorName, 80)}</b> {label}
        </p>
        <p className="meta">
          {act.channelName && `${channelMark(act)}${clipText(act.channelName, 80)} · `}
          {relativeTime(act.createdAt)}
        </p>
        {act.summary && <blockquote className="said-by-others">{clipText(act.summary, 2000)}</blockquote>}
      </div>
      <div className="words acts">
        {(act.channelSlug || isMessage) && (
          <Button kind="primary" onClick={() => does.onOpenSource(act)}>
            {isMessage ? "Jump to message" : "Open channel"}
          </Button>
        )}
        <AskButton onAsk={does.onAsk} />
        {isMessage && act.channelSlug && act.subjectId && (
          <SaveForLaterButton kind="message" saveRef={{ channelSlug: act.channelSlug, messageId: act.subjectId }} />
        )}
      </div>
    </>
  );
}

type ApprovalDetailProps = Pick<ActivityDetailCardProps, "onResolved" | "onAsk"> & { approval: PendingApproval };

function ApprovalDetail({ approval, onResolved, onAsk }: ApprovalDetailProps) {
  // The visibility comes after the spread, so it wins over one in the approval. The memo keeps the
  // same record until the approval object itself changes, whatever else makes the card render.
  const record = useMemo(() => parseApprovalRecord({ ...approval, visibility: "inline" }), [approval]);
  return (
    <>
      <ApprovalContainer record={record} notify={false} onResolved={({ id }) => onResolved(id)} />
      <div className="words acts">
        <AskButton onAsk={onAsk} flush />
        <SaveForLaterButton kind="approval" saveRef={{ approvalId: record.id }} />
      </div>
    </>
  );
}

/**
 * Shared by both branches, so the question reads the same for an activity and an approval.
 */
const AskButton = ({ onAsk, flush }: { onAsk: () => void; flush?: boolean }) => (
  <Button kind="quiet" flush={flush} icon={Compass} onClick={onAsk}>
    Ask an agent about this
  </Button>
);
