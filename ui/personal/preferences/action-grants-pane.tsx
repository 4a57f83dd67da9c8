/*
 * Lists the user's action grants and lets active ones be revoked. `ActionGrantsPane` owns the
 * reading, the revoking and their states; `ActionGrantList` and `GrantRow` only draw what they are
 * given. Grants come from `initialGrants` or from a read on mount, and a successful revocation
 * replaces the one grant in the local list without reading all of them again.
 */
import { Button, type fetchWithTimeout, stripControlChars } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import {
  fetchGrants,
  formatGrantDate,
  GRANT_STATUS_LABELS,
  type Grant,
  type GrantSettings,
  grantUsesText,
  revokeGrant,
  shortDigest,
} from "../../agents";
import { PaneLoading, PaneUnavailable } from "./pane-states";

export interface ActionGrantsPaneProps {
  /** What the dialog has read already; without it the pane reads for itself. */
  initialGrants?: GrantSettings;
  fetcher?: typeof fetchWithTimeout;
}

/** What the user's agents may do without asking, for a time. */
export function ActionGrantsPane({ initialGrants, fetcher }: ActionGrantsPaneProps) {
  // One value holds either the list or the reason why there is none, so a list and a loading state
  // cannot stand side by side. An empty array is a list that was read and has no grants.
  const [grants, setGrants] = useState<readonly Grant[] | "loading" | "hidden" | "unavailable">(
    initialGrants?.grants ?? "loading",
  );
  // One id is enough for each of these two, because the list disables the other Revoke buttons
  // while one revocation runs.
  const [revoking, setRevoking] = useState<string | null>(null);
  const [failed, setFailed] = useState<string | null>(null);
  // Fixed at the first render. With initial grants the effect below skips its read; without them
  // it reads on mount, and again whenever a new `fetcher` gives a new `load`.
  const isRead = useRef(Boolean(initialGrants));

  // Also serves as the retry of the unavailable state. It goes back to "loading" first, so the old
  // notice disappears while the request runs.
  const load = useCallback(async () => {
    setGrants("loading");
    const result = await fetchGrants(fetcher);
    if (result.kind === "ok") setGrants(result.data.grants);
    else setGrants(result.kind === "hidden" ? "hidden" : "unavailable");
  }, [fetcher]);
  useEffect(() => {
    if (!isRead.current) void load();
  }, [load]);

  // These returns must stay below the hooks, which have to run in the same order on every render.
  // After them `grants` is known to be an array, which `revoke` relies on.
  if (grants === "hidden") return null;
  if (grants === "loading") return <PaneLoading data-testid="ag-loading">Loading action grants</PaneLoading>;
  if (grants === "unavailable")
    return (
      <PaneUnavailable data-testid="ag-unavailable" onRetry={load}>
        Action grants are unavailable right now.
      </PaneUnavailable>
    );

  // Clears the last failure before asking, so a retry does not start with the old error still
  // showing. On success the engine's own version of the grant takes the place of the old one; if
  // its status is no longer "active", the row moves to the ended group.
  const revoke = async (id: string) => {
    setRevoking(id);
    setFailed(null);
    const result = await revokeGrant(id, fetcher);
    setRevoking(null);
    if (result.kind === "ok") setGrants(grants.map((grant) => (grant.id === id ? result.data : grant)));
    else setFailed(id);
  };
  return <ActionGrantList grants={grants} revoking={revoking} failed={failed} onRevoke={revoke} />;
}

export interface ActionGrantListProps {
  grants: readonly Grant[];
  /** The id of the grant that is being revoked. */
  revoking: string | null;
  /** The id of the one that could not be. */
  failed: string | null;
  onRevoke: (id: string) => void;
}

export function ActionGrantList({ grants, revoking, failed, onRevoke }: ActionGrantListProps) {
  // The two filters split on the same test, so a grant stands in exactly one group and keeps its
  // relative order. Whatever status is not "active" counts as ended and gets no Revoke button.
  const active = grants.filter(({ status }) => status === "active");
  const ended = grants.filter(({ status }) => status !== "active");
  return (
    <div data-testid="action-grants-pane">
      <p className="pref-intro">
        Grants let an agent run one kind of write action without asking each time, for a limited number of times and
        until a set time. Destructive actions, workspace approval rules and tool changes always ask again. Create one
        from an approval card with “Allow for this kind of action”.
      </p>
      <h3 className="pref-caption">Active</h3>
      {active.length === 0 && (
        <p className="pref faint" data-testid="ag-empty">
          No active grants.
        </p>
      )}
      {active.map((grant) => (
        <GrantRow key={grant.id} grant={grant}>
          {failed === grant.id && (
            <span className="meta tone-danger" role="alert" data-testid={`ag-failed-${grant.id}`}>
              Could not revoke. Try again.
            </span>
          )}
          <Button
            small
            data-testid={`ag-revoke-${grant.id}`}
            aria-label={`Revoke the grant for ${titleOf(grant)}`}
            busy={revoking === grant.id}
            disabled={revoking !== null && revoking !== grant.id}
            onClick={() => onRevoke(grant.id)}
          >
            Revoke
          </Button>
        </GrantRow>
      ))}
      {ended.length > 0 && <h3 className="pref-caption">Ended</h3>}
      {ended.map((grant) => (
        <GrantRow key={grant.id} grant={grant} />
      ))}
    </div>
  );
}

/** Names come from the servers of others. */
const titleOf = ({ tools, server }: Grant) => stripControlChars(tools.join(", ") || server);

/**
 * Serves both groups: active rows pass the button and any error as `children`, ended rows pass
 * nothing. Names and the summary go through `stripControlChars` before they are shown, also in the
 * tooltip.
 */
function GrantRow({ grant, children }: { grant: Grant; children?: React.ReactNode }) {
  const { id, status, tools, agentName, expiresAt, lastUsedAt, digest } = grant;
  // An empty result leaves out its whole segment, separator included, so no "until" stands without
  // a date.
  const until = formatGrantDate(expiresAt);
  const lastUse = formatGrantDate(lastUsedAt);
  return (
    <div className="pref grant" data-testid={`ag-row-${id}`} data-status={status}>
      <div className="pref-text">
        <span className="grant-head">
          <span className="cut mono strong" title={stripControlChars(tools.join(", "))}>
            {titleOf(grant)}
          </span>
          <span className="state" data-testid={`ag-status-${id}`}>
            {GRANT_STATUS_LABELS[status]}
          </span>
        </span>
        <span>{stripControlChars(grant.summary)}</span>
        <span className="meta">
          {agentName && `${stripControlChars(agentName)} · `}
          {grantUsesText(grant)}
          {until && ` · until ${until}`}
          {lastUse && ` · last used ${lastUse}`}
          {" · "}
          <span className="mono" title={digest}>
            {shortDigest(digest)}
          </span>
        </span>
      </div>
      {children}
    </div>
  );
}
