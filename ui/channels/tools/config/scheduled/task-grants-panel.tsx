/*
 * Shows a button that opens the list of a task's standing grants, where an active grant is revoked
 * after a second, confirming click. Nothing is asked of the engine before the first opening. The
 * outer component holds the loaded grants, so the count stays on the button while the list is
 * closed. The list gets that state and the active grants as props, and it is the reload after a
 * revocation that takes the line away.
 */
import {
  Button,
  countText,
  failureText,
  Icon,
  LOCAL_DATE,
  timeText,
  useKeptFocus,
  useLoaded,
  wasAnswered,
} from "@core";
import { ChevronDown, ChevronUp } from "lucide-react";
import { useState } from "react";
import { loadTaskGrants, revokeTaskGrant, type ScheduledTaskGrant } from "./channel-task-requests";

export interface ScheduledTaskGrantsPanelProps {
  channelSlug: string;
  taskId: string;
}

/** What the runs of a task may do without asking, with the way to take it back. */
export function ScheduledTaskGrantsPanel({ channelSlug, taskId }: ScheduledTaskGrantsPanelProps) {
  const [isOpen, setOpen] = useState(false);
  // Never goes back to false, so closing the list does not turn the key below into null again.
  const [wasOpened, setOpened] = useState(false);
  const loaded = useLoaded(wasOpened ? { channelSlug, taskId } : null, (place) =>
    loadTaskGrants(place.channelSlug, place.taskId),
  );
  // Undefined until grants are loaded, which is not the same as an empty list: the button then
  // shows no count, while a loaded list without active grants shows (0).
  const active = loaded.value?.filter((grant) => !grant.revoked_at);
  const toggle = () => {
    // `isOpen` still has its value from before the click, so this is the retry of a failed load on
    // opening, and closing asks for nothing.
    if (!isOpen && loaded.error) void loaded.reload();
    setOpened(true);
    setOpen(!isOpen);
  };
  return (
    <>
      <Button kind="quiet" small aria-expanded={isOpen} onClick={toggle}>
        Standing grants{active && ` (${active.length})`}
        <Icon icon={isOpen ? ChevronUp : ChevronDown} size="sm" />
      </Button>
      {isOpen && (
        <GrantList
          loaded={loaded}
          active={active}
          onRevoke={(grantId) => revokeTaskGrant(channelSlug, taskId, grantId)}
        />
      )}
    </>
  );
}

interface GrantListProps {
  loaded: ReturnType<typeof useLoaded<object, ScheduledTaskGrant[]>>;
  active: ScheduledTaskGrant[] | undefined;
  onRevoke: (grantId: string) => Promise<void>;
}

function GrantList({ loaded, active, onRevoke }: GrantListProps) {
  // One id for the whole list: asking about a second grant takes back the question about the
  // first.
  const [askedId, askFor] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);
  const [revokeError, setRevokeError] = useState<string | null>(null);
  const region = useKeptFocus<HTMLDivElement>();
  // With 5 grants loaded and 3 of them active, 2 are told as hidden. Before loading both sides
  // count as 0.
  const hidden = (loaded.value?.length ?? 0) - (active?.length ?? 0);

  const revoke = async (id: string) => {
    if (isBusy) return;
    setBusy(true);
    setRevokeError(null);
    // Success counts as an answer too, so the list is reloaded after it. Only a failure that
    // brought no answer skips the reload.
    let isAnswered = true;
    try {
      await onRevoke(id);
    } catch (error) {
      setRevokeError(failureText(error));
      isAnswered = wasAnswered(error);
    }
    // A refused grant may have been revoked by somebody else.
    if (isAnswered) await loaded.reload();
    // Comes after the awaited reload, so the confirming button stays busy until then. A failed
    // revocation also closes the question, while its error stays until the next try.
    askFor(null);
    setBusy(false);
  };
  const faults = [revokeError, loaded.error].filter(Boolean);
  return (
    <div ref={region} tabIndex={-1} className="config-grants" data-testid="grants-panel">
      {faults.length > 0 && (
        <p className="tone-danger" role="alert">
          {faults.join(" ")}
        </p>
      )}
      {!active && !loaded.error && <p className="meta">Loading…</p>}
      {active?.length === 0 && <p className="meta">No active standing grants.</p>}
      {active?.map((grant) => (
        <div key={grant.id} className="config-grant">
          <div className="grow">
            <p className="mono">{`${grant.tool_name} on ${grant.target_arg}=${grant.target_value}`}</p>
            <p className="meta">{`Granted by ${grant.granted_by} · ${timeText(LOCAL_DATE, grant.created_at)}`}</p>
          </div>
          {askedId === grant.id ? (
            // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
            <span className="acts" role="group" aria-label="Revoke this grant?">
              Revoke this grant?
              <Button
                kind="danger"
                small
                autoFocus
                busy={isBusy}
                disabled={isBusy}
                onClick={() => void revoke(grant.id)}
              >
                Confirm revoke
              </Button>
              <Button small disabled={isBusy} onClick={() => askFor(null)}>
                Cancel
              </Button>
            </span>
          ) : (
            <Button small disabled={isBusy} onClick={() => askFor(grant.id)}>
              Revoke
            </Button>
          )}
        </div>
      ))}
      {hidden > 0 && <p className="meta">{`${countText(hidden, "revoked grant")} hidden.`}</p>}
    </div>
  );
}
