import { agentCallName, canActAsAdmin, useLoaded, useVisibleInterval } from "@core";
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

export interface ParkedApprovalCardsProps {
  slug: string;
  lastMessageId: string | undefined;
  /** Agents whose own lines say what they wait for. */
  atWork: readonly string[];
}

/** Each asks the engine for its words. */
const SHOWN_AT_FIRST = 20;

/**
 * What the channel's agents may not do before somebody allows it, shown to those who can; the others read that it isn't done
 * yet. Once decided, a card stays until the next message comes: the list would jump without it.
 */
export function ParkedApprovalCards({ slug, lastMessageId, atWork }: ParkedApprovalCardsProps) {
  const entries = useParkedApprovals(slug);
  const parked = parkedApprovalIds(entries);
  const [shown, setShown] = useState({ lastMessageId, ids: parked });
  const [hasAll, setHasAll] = useState(false);
  const kept = shown.lastMessageId === lastMessageId ? shown.ids : [];
  const ids = [...new Set([...kept, ...parked])];
  if (shown.lastMessageId !== lastMessageId || ids.length !== shown.ids.length) setShown({ lastMessageId, ids });
  if (canActAsAdmin())
    return (
      <>
        {!hasAll && ids.length > SHOWN_AT_FIRST && (
          <button type="button" className="more-row meta" onClick={() => setHasAll(true)}>
            {`Show all ${ids.length} approvals`}
          </button>
        )}
        {(hasAll ? ids : ids.slice(-SHOWN_AT_FIRST)).map((id) => (
          <ParkedApprovalCard key={id} id={id} isParked={parked.includes(id)} />
        ))}
      </>
    );
  const waiting = new Set(
    entries.flatMap((entry) => (parkedApprovalIds([entry]).length ? (entry.agentSlug ?? []) : [])),
  );
  return [...waiting]
    .filter((agentSlug) => !atWork.includes(agentSlug))
    .map((agentSlug) => (
      <div key={agentSlug} className="turn attention">
        <span className="dots" aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
        <span className="turn-line grow tone-attention">
          <b className="bot">{agentCallName(agentSlug)}</b> is waiting… · awaiting an authorized approver
        </span>
      </div>
    ));
}
