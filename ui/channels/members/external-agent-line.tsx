import { mergeClassNames } from "@core";
import { ExternalAgentBadges } from "../tools/external-agents/agent-badges";
import { type ExternalAgentRow, isRevoked } from "../tools/external-agents/external-agent";
import { ExternalAgentRevokeButton } from "../tools/external-agents/external-agent-revoke-button";

interface ExternalAgentLineProps {
  row: ExternalAgentRow;
  /** Absent where the user may not end it. */
  onRevoke?: () => Promise<string | undefined>;
}

/** Below a member that is an agent from outside. */
export const ExternalAgentLine = ({ row, onRevoke }: ExternalAgentLineProps) => (
  <div className={mergeClassNames("member-guest", isRevoked(row) && "member-revoked")}>
    <ExternalAgentBadges row={row} />
    {onRevoke && !isRevoked(row) && <ExternalAgentRevokeButton name={row.name} onRevoke={onRevoke} />}
  </div>
);
