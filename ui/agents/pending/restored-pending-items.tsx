import { ApprovalContainer } from "../approvals";
import { AskUserCard } from "../ask-user";
import { askPayloadOf, pendingApprovalRecord } from "./select-pending";
import type { PendingConversationItems } from "./use-pending-conversation-items";

export interface RestoredPendingItemsProps extends Pick<PendingConversationItems, "approvals" | "asks"> {
  agentSlug?: string;
  onAnswer?: PendingConversationItems["answerAsk"];
}

/** Cards of what the engine still waits for, though the reply that brought them broke off. */
export function RestoredPendingItems({ approvals, asks, agentSlug, onAnswer }: RestoredPendingItemsProps) {
  if (approvals.length === 0 && asks.length === 0) return null;
  return (
    <div data-testid="restored-approvals">
      <p className="meta" role="status">
        {approvals.length > 0
          ? "The connection dropped. Restored from the server — still waiting for your decision:"
          : "The connection dropped. Restored from the server — the agent is still waiting for your answer:"}
      </p>
      {approvals.map((approval) => (
        <ApprovalContainer key={approval.id} record={pendingApprovalRecord(approval)} notify={false} />
      ))}
      {asks.map((ask) => (
        <AskUserCard
          key={ask.requestId}
          requestId={ask.requestId}
          agentSlug={agentSlug || "agent"}
          payload={askPayloadOf(ask)}
          onRespond={(_, answer) => onAnswer?.(ask, answer)}
        />
      ))}
    </div>
  );
}
