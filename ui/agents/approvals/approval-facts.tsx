/*
 * Draws the row of facts on an approval: who asks, on whose behalf, how risky the call is said to
 * be, where it goes and which run it belongs to. ApprovalFacts chooses the fallbacks and passes
 * the whole record to Party, which settles the second badge. Facts that the record lacks are
 * mostly left out rather than shown empty.
 */
import { Icon, placeAddress, StateLabel, shownText } from "@core";
import { Bot } from "lucide-react";
import { ActorBadge } from "./actor-badge";
import { CONTROL_REAPPROVAL_BADGE_TEXT, SCOPE_LABEL_HINT, scopeLabelStyle } from "./approval-labels";
import type { ApprovalRecord } from "./approval-record";

const SHOWN_ID = 12;

/**
 * A type without a name is enough for a badge, and any type but "operator" counts as human. With
 * neither, only a full record from the tool gate is marked as unattributed.
 */
function Party({ onBehalfOf, onBehalfOfType, source, isOutline }: ApprovalRecord) {
  if (onBehalfOf || onBehalfOfType) {
    return (
      <span>
        on behalf of <ActorBadge kind={onBehalfOfType === "operator" ? "operator" : "human"} label={onBehalfOf} />
      </span>
    );
  }
  return source === "tool_gate" && !isOutline ? <ActorBadge kind="unattributed" /> : null;
}

/** Who asks, for whom, and where the call goes. */
export function ApprovalFacts({ record }: { record: ApprovalRecord }) {
  const { agentId, scopeLabel, actionLocation, exactTarget, controlReapproval, runId } = record;
  // An empty name falls through to the slug too, and without either the shortened agent id is
  // shown.
  const agentName = record.agentName || record.agentSlug;
  const scope = scopeLabelStyle(scopeLabel);
  const target = shownText(exactTarget);
  return (
    <div className="facts">
      {agentName ? (
        <ActorBadge kind="agent" label={agentName} />
      ) : (
        agentId && (
          <span className="mono">
            <Icon icon={Bot} size="sm" />
            {agentId.slice(0, SHOWN_ID)}
          </span>
        )
      )}
      <Party {...record} />
      {scopeLabel && (
        <StateLabel tone={scope.tone} title={SCOPE_LABEL_HINT}>
          {scope.label}
        </StateLabel>
      )}
      {actionLocation === "external" ? (
        <StateLabel tone="attention">External action · leaves this computer</StateLabel>
      ) : (
        !record.isOutline && <StateLabel>Local action</StateLabel>
      )}
      {target && (
        <span className="mono cut approval-target" title={target}>
          {target}
        </span>
      )}
      {controlReapproval && (
        <StateLabel tone="attention" data-testid="approval-reapproval">
          {CONTROL_REAPPROVAL_BADGE_TEXT}
        </StateLabel>
      )}
      {runId && <a href={`#${placeAddress({ kind: "run", id: runId })}`}>View run</a>}
    </div>
  );
}
