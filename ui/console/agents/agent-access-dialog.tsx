/*
 * Lets an administrator set who may use an agent and what it may cost, and decide on open access
 * requests. What the user changes is kept apart from what is stored: access and budget are null
 * until touched, so the stored value shows through, while the ticks for users and groups are
 * edited inside the loaded values. The form sends all of these in a single save. Decisions on
 * requests go out at once instead, and an approval is also added to the ticked users.
 */
import {
  ADMIN_AGENTS,
  type AdminAgent,
  Button,
  CheckList,
  Chip,
  Field,
  FieldNote,
  FormDialog,
  Icon,
  Labelled,
  LOCAL_DATE_TIME,
  SearchField,
  Segmented,
  ShownPart,
  timeText,
  useLoaded,
  useWrites,
} from "@core";
import { ShieldAlert, Users } from "lucide-react";
import { useRef, useState } from "react";
import { ADMIN_USERS } from "../users/admin-users";
import {
  type AccessAuditEvent,
  type AgentAccessRequest,
  decideRequest,
  fetchAccessEvents,
  fetchAllowedUsers,
  fetchGrantedGroups,
  fetchGroups,
  fetchOpenRequests,
  saveAccess,
} from "./agent-access";
import "./agents.css";

/**
 * The control works with strings and the dialog with a boolean, so the value is translated in both
 * directions: "restricted" stands for true.
 */
const CHOICES = [
  { value: "open", label: "Open to everyone" },
  { value: "restricted", label: "Restrict to users" },
] as const;

const BAD_BUDGET = "Enter a budget of 0 or more, or leave the field empty.";

/** Null for no limit; undefined for what is no budget. */
export function readBudget(text: string, isUnreadable: boolean): number | null | undefined {
  // A number field reports an empty string for text it cannot read, so this has to come first;
  // otherwise a typed "12e" would pass for no limit.
  if (isUnreadable) return undefined;
  // Blank and "0" differ: the first means no limit, the second a budget of nothing.
  if (!text.trim()) return null;
  const budget = Number(text);
  // "-5" gives undefined, as does anything that Number turns into NaN or Infinity.
  return Number.isFinite(budget) && budget >= 0 ? budget : undefined;
}

export interface AgentAccessDialogProps {
  agent: AdminAgent;
  onClose: () => void;
  onSaved: () => void;
}

/** Who may use an agent, and what it may cost in a month. */
export function AgentAccessDialog({ agent, onClose, onSaved }: AgentAccessDialogProps) {
  // Asked for anew: the page behind may have been open for long.
  const agents = useLoaded("all", ADMIN_AGENTS);
  // Falls back to the agent handed in until the fresh list is there, and also if the list does not
  // contain it.
  const stored = agents.value?.find(({ id }) => id === agent.id) ?? agent;
  // Null means that the user has not chosen. False is a real choice, which is why the next line
  // uses ?? and not ||: with ||, a restricted agent could not be opened.
  const [chosenAccess, setRestricted] = useState<boolean | null>(null);
  const restricted = chosenAccess ?? stored.restricted;
  // An emptied field is "", which ?? keeps, so the stored limit does not jump back while the user
  // clears it. A stored 0 shows as "0", and a stored null as an empty field.
  const [typedBudget, setBudget] = useState<string | null>(null);
  const budget = typedBudget ?? stored.monthly_spend_limit_usd?.toString() ?? "";
  const budgetField = useRef<HTMLInputElement>(null);
  // Loaded for the agent as handed in and not for `stored`, which can become another object once
  // the fresh list arrives.
  const allowed = useLoaded(agent, fetchAllowedUsers);
  const granted = useLoaded(agent, fetchGrantedGroups);
  const groups = useLoaded("all", fetchGroups);
  const users = useLoaded("", ADMIN_USERS);
  const requests = useLoaded(agent, fetchOpenRequests);
  const events = useLoaded(agent, fetchAccessEvents);
  // Only `loading` is asked, so the form waits until nothing is under way, but an error alone does
  // not hold it back. The notes in the form tell the user which part could not be loaded.
  const isReady = ![agents, allowed, granted, groups, users, requests, events].some(({ loading }) => loading);

  // Reads the field's validity at the moment of the call, since the state cannot tell unreadable
  // input from an empty field. It runs once for the check and again when the form is sent.
  const readLimit = () => readBudget(budget, Boolean(budgetField.current?.validity.badInput));
  return (
    <FormDialog
      icon={Users}
      title={`Access — ${agent.name}`}
      className="agent-access"
      submitLabel="Save access"
      isReady={isReady}
      acts={
        <Button kind="quiet" onClick={onClose}>
          Cancel
        </Button>
      }
      check={() => (readLimit() === undefined ? BAD_BUDGET : null)}
      send={() =>
        saveAccess(stored, {
          restricted,
          monthlyLimit: readLimit() ?? null,
          users: allowed.value,
          groups: granted.value,
        })
      }
      onDone={onSaved}
      onClose={onClose}
    >
      <div className="agent-access-parts scroll">
        <p>Who can use this agent. Apps + non-restricted agents are open to everyone by default.</p>
        <Segmented
          label="Access"
          options={CHOICES}
          value={restricted ? "restricted" : "open"}
          onChange={(choice) => setRestricted(choice === "restricted")}
        />
        {restricted ? (
          <>
            {allowed.value ? (
              <AllowedUsers
                users={users.value ?? []}
                allowed={allowed.value.chosen}
                onChange={(next) => allowed.change((ticks) => ({ ...ticks, chosen: next }))}
              />
            ) : (
              allowed.error && <FieldNote error>Could not load the allowed users. They stay as they are.</FieldNote>
            )}
            {granted.error && !granted.value && (
              <FieldNote error>Could not load the allowed groups. They stay as they are.</FieldNote>
            )}
            {granted.value && groups.value && groups.value.length > 0 && (
              <section>
                <h3>Or grant whole groups</h3>
                <div className="agent-access-groups">
                  {groups.value.map(({ id, name }) => (
                    <Chip
                      key={id}
                      pressed={granted.value?.chosen.has(id) ?? false}
                      onChange={(isOn) =>
                        granted.change((ticks) => {
                          // Copied because the set belongs to the loaded value: changed in place,
                          // it would keep its identity and React could miss the change. The spread
                          // below keeps whatever else that value holds.
                          const chosen = new Set(ticks.chosen);
                          isOn ? chosen.add(id) : chosen.delete(id);
                          return { ...ticks, chosen };
                        })
                      }
                    >
                      {name}
                    </Chip>
                  ))}
                </div>
              </section>
            )}
          </>
        ) : (
          <p className="meta">Every user in the workspace can use this agent.</p>
        )}
        <Labelled
          label="Monthly budget"
          note="Hard cap on this agent's LLM spend across all channels + DMs. When reached, the agent stops responding until next month or you raise it. Blank = uncapped."
        >
          <span className="acts">
            $
            <Field
              ref={budgetField}
              type="number"
              min={0}
              step={0.01}
              inputMode="decimal"
              placeholder="No limit"
              value={budget}
              onChange={({ currentTarget }) => setBudget(currentTarget.value)}
            />
            {"/\u00a0month"}
          </span>
        </Labelled>
        {requests.value && requests.value.length > 0 && (
          <OpenRequests
            requests={requests.value}
            onDecided={(request, isApproved) => {
              // Takes the decided request off the list without loading the list again. Once the
              // last one is gone, the whole section disappears.
              requests.change((rows) => rows.filter(({ id }) => id !== request.id));
              // The approved user also joins the ticks, so the list that a later save sends
              // includes them. The set drops the id if it was ticked already.
              if (isApproved)
                allowed.change((ticks) => ({ ...ticks, chosen: new Set([...ticks.chosen, request.user_id]) }));
            }}
          />
        )}
        {events.value && events.value.length > 0 && <AccessEvents events={events.value} />}
      </div>
    </FormDialog>
  );
}

interface AllowedUsersProps {
  users: readonly { id: string; name: string; email: string }[];
  allowed: ReadonlySet<string>;
  onChange: (allowed: ReadonlySet<string>) => void;
}

/**
 * Only the filter is kept here; the ticks belong to the dialog. The count at the bottom covers all
 * ticked users, including those whom the filter hides at the moment.
 */
function AllowedUsers({ users, allowed, onChange }: AllowedUsersProps) {
  const [filter, setFilter] = useState("");
  // A filter of nothing but blanks becomes "", which every text includes, so the whole list is
  // shown.
  const wanted = filter.trim() ? filter.toLowerCase() : "";
  // A match in the name or the email is enough, whatever the case: "ann" finds "Joanna".
  const shown = users.filter(({ name, email }) => [name, email].some((text) => text.toLowerCase().includes(wanted)));
  return (
    <section>
      <SearchField label="Filter users" placeholder="Filter users…" value={filter} onChange={setFilter} />
      {shown.length === 0 ? (
        <p>No users.</p>
      ) : (
        <CheckList label="Users" items={shown} chosen={allowed} onChange={onChange}>
          {({ name, email }) => (
            <span className="grow">
              <span className="cut strong">{name || email}</span>
              <span className="meta cut"> {email}</span>
            </span>
          )}
        </CheckList>
      )}
      <p className="meta">{allowed.size} user(s) allowed · admins always have access.</p>
    </section>
  );
}

interface OpenRequestsProps {
  requests: readonly AgentAccessRequest[];
  onDecided: (request: AgentAccessRequest, isApproved: boolean) => void;
}

/**
 * Sends each decision as soon as its button is pressed, not with the form's save, and reports it
 * to the dialog, which keeps the list.
 */
function OpenRequests({ requests, onDecided }: OpenRequestsProps) {
  const { error, running, write } = useWrites();
  // Each write goes under the id of its request, so only the buttons of that row are held while it
  // runs and other requests can still be decided.
  const decide = (request: AgentAccessRequest, decision: "approve" | "deny") =>
    void write(
      request.id,
      () => decideRequest(request, decision),
      () => onDecided(request, decision === "approve"),
    );
  return (
    <section>
      <h3 className="acts">
        <Icon icon={ShieldAlert} className="tone-attention" />
        Access requests ({requests.length})
      </h3>
      <ShownPart of={requests}>
        {(request) => (
          <div key={request.id} className="acts">
            <span className="grow">
              <b className="strong">{request.user_name || request.user_email}</b>
              {request.note && ` — ${request.note}`}
            </span>
            <Button small busy={running(request.id)} onClick={() => decide(request, "approve")}>
              Approve
            </Button>
            <Button small kind="quiet" disabled={running(request.id)} onClick={() => decide(request, "deny")}>
              Deny
            </Button>
          </div>
        )}
      </ShownPart>
      {error && <FieldNote error>{error}</FieldNote>}
      <p className="meta">Approve adds them to the allowlist (kept on Save).</p>
    </section>
  );
}

/**
 * Names for the known audit actions. An action that is not listed appears under its raw name, so a
 * new kind of event is still visible.
 */
const ACCESS_AUDIT_LABELS = new Map([
  ["agent_access_set", "Allowlist set"],
  ["agent_access_grant", "Access granted"],
  ["agent_access_revoke", "Access revoked"],
  ["agent_access_denied", "Access DENIED"],
  ["update", "Agent updated"],
  ["create", "Agent created"],
]);

/**
 * Keeps the order in which the events came. Only a denied access is coloured as a danger, since
 * the colour hangs on that one action.
 */
const AccessEvents = ({ events }: { events: readonly AccessAuditEvent[] }) => (
  <section>
    <h3>Recent access events</h3>
    {events.map(({ id, action, detail, created_at }) => (
      <p key={id} className="acts meta">
        <span className={action === "agent_access_denied" ? "tone-danger" : undefined}>
          {ACCESS_AUDIT_LABELS.get(action) ?? action}
        </span>
        <span className="grow cut">{detail}</span>
        <span>{timeText(LOCAL_DATE_TIME, created_at)}</span>
      </p>
    ))}
  </section>
);
