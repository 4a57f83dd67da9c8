import { canActAsAdmin, useLoaded } from "@core";
import { ApprovalContainer, readApproval } from "../approvals";
import { AskUserCard } from "../ask-user";
import type { PendingApproval } from "./pending-interactions";
import { askPayloadOf, pendingApprovalRecord } from "./select-pending";
import type { PendingConversationItems } from "./use-pending-conversation-items";

export interface RestoredPendingItemsProps extends Pick<PendingConversationItems, "approvals" | "asks"> {
  agentSlug?: string;
  onAnswer?: PendingConversationItems["answerAsk"];
  /** The conversation was opened again; no reply has just broken off. */
  reopened?: boolean;
}

/** Whoever decides sees what is to run and where it goes, which the list of what waits doesn't say. */
function RestoredApproval({ approval }: { approval: PendingApproval }) {
  const { value: whole, loading } = useLoaded(canActAsAdmin() ? approval.id : null, readApproval);
  if (loading && !whole) return null;
  return <ApprovalContainer record={whole ?? pendingApprovalRecord(approval)} notify={false} />;
}

const DROPPED = "The connection dropped. Restored from the server — ";

/** Cards of what the engine still waits for, though the reply that brought them is gone. */
export function RestoredPendingItems(props: RestoredPendingItemsProps) {
  const { approvals, asks, agentSlug, onAnswer, reopened } = props;
  if (approvals.length === 0 && asks.length === 0) return null;
  const waits =
    approvals.length > 0 ? "still waiting for your decision:" : "the agent is still waiting for your answer:";
  return (
    <div className="restored" data-testid="restored-approvals">
      <p className="meta" role="status">
        {reopened ? waits.charAt(0).toUpperCase() + waits.slice(1) : DROPPED + waits}
      </p>
      {approvals.map((approval) => (
        <RestoredApproval key={approval.id} approval={approval} />
      ))}
      {asks.map((ask) => (
        <AskUserCard
          key={ask.requestId}
          requestId={ask.requestId}
          conversationId={ask.conversationId}
          agentSlug={agentSlug || "agent"}
          payload={askPayloadOf(ask)}
          onRespond={(_, answer) => onAnswer?.(ask, answer)}
        />
      ))}
    </div>
  );
}
