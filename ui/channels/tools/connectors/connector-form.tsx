/*
 * Collects what a new connector needs and hands it over as a NewConnector. The draft lives in
 * useConnectorDraft, and the fields get it with one change function, so they hold no state
 * themselves. The chosen kind picks the group of fields through FIELDS. On submit canCreate guards
 * and newConnectorOf builds the request; sending it, showing progress and dropping the draft are
 * up to the owner.
 */
import { Button, Checkbox, Chip, comeIntoView, Field, FieldNote, Icon, Labelled, Select, TextArea } from "@core";
import { TriangleAlert } from "lucide-react";
import type { FormEvent } from "react";
import { CONNECTOR_KINDS, OUTBOUND_WEBHOOK_EVENTS } from "./connector";
import {
  AUTH_KINDS,
  type ConnectorDraft,
  canCreate,
  MOST_RETRIES,
  newConnectorOf,
  useConnectorDraft,
} from "./connector-draft";
import type { NewConnector } from "./connectors-client";

interface ConnectorFormProps {
  /** The channel's. */
  slug: string;
  /**
   * Why the last creation failed, shown above the buttons while the typed values stay in place.
   */
  error: string | null;
  busy: boolean;
  /**
   * Gets the finished request, not the draft: the name is trimmed and the config holds only what
   * its kind uses.
   */
  onCreate: (connector: NewConnector) => void;
  onCancel: () => void;
}

/** Asks what a new connector is to do. It keeps what was typed until the engine has agreed. */
export function ConnectorForm({ slug, error, busy, onCreate, onCancel }: ConnectorFormProps) {
  const { draft, change } = useConnectorDraft(slug);
  // preventDefault stops the browser from sending the form itself, which would load the page anew.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (canCreate(draft)) onCreate(newConnectorOf(draft));
  };
  // Capitalized because JSX reads a lowercase tag as an HTML element. Switching the kind swaps
  // this component but leaves the draft's other values alone, so they are back when one returns to
  // the earlier kind.
  const Fields = FIELDS[draft.type];
  return (
    <form ref={comeIntoView} className="joins-form" onSubmit={submit}>
      <div className="acts">
        <Field
          autoFocus
          aria-label="Connector name"
          placeholder="Connector name..."
          value={draft.name}
          onChange={(event) => change({ name: event.target.value })}
        />
        <Select
          fit
          aria-label="Kind"
          options={CONNECTOR_KINDS}
          value={draft.type}
          onChange={(type) => change({ type })}
        />
      </div>
      <Fields draft={draft} change={change} />
      {error && <FieldNote error>{error}</FieldNote>}
      <div className="acts">
        <Button onClick={onCancel}>Cancel</Button>
        <Button kind="primary" type="submit" busy={busy} disabled={!canCreate(draft)}>
          Create
        </Button>
      </div>
    </form>
  );
}

/**
 * Takes only the fields that change. Don't mix authValue or url with others in one call:
 * useConnectorDraft then puts the whole change into its secrets, so the other fields aren't kept,
 * and their copies there cover later edits.
 */
type Change = (changed: Partial<ConnectorDraft>) => void;

interface DraftProps {
  draft: ConnectorDraft;
  change: Change;
}

/**
 * Limited to string fields, as DraftField writes the raw text of its input back under this name.
 */
type TextOfDraft = "authorName" | "triggerAgents" | "filterEvents" | "messageTemplate" | "baseUrl" | "url";

/** A field that its placeholder names. */
const DraftField = ({ draft, change, of, hint }: DraftProps & { of: TextOfDraft; hint: string }) => (
  <Field
    aria-label={hint}
    placeholder={hint}
    value={draft[of]}
    onChange={(event) => change({ [of]: event.target.value })}
  />
);

/**
 * The two lists stay plain text while one types; newConnectorOf splits them, so "a, b" becomes "a"
 * and "b". An empty display name falls back to the connector's name.
 */
const InboundFields = (props: DraftProps) => (
  <>
    <DraftField {...props} of="authorName" hint="Display name (e.g., GitHub)" />
    <DraftField {...props} of="triggerAgents" hint="Trigger agents (comma-separated slugs)" />
    <DraftField {...props} of="filterEvents" hint="Filter events (comma-separated, optional)" />
    <DraftField {...props} of="messageTemplate" hint="Message template (default: **{{source}}**: {{body.message}})" />
  </>
);

/**
 * Choosing "none" hides the key but does not erase it from the draft. configOf leaves it out of
 * the request, and choosing another kind of authentication brings it back.
 */
const ApiFields = (props: DraftProps) => {
  const { draft, change } = props;
  return (
    <>
      <DraftField {...props} of="baseUrl" hint="Base URL, e.g. https://api.service.example/v1" />
      <Select
        aria-label="Authentication"
        options={AUTH_KINDS}
        value={draft.authType}
        onChange={(authType) => change({ authType })}
      />
      {draft.authType !== "none" && (
        <Field
          type="password"
          autoComplete="off"
          aria-label="API key or token"
          placeholder="API key or token"
          value={draft.authValue}
          onChange={(event) => change({ authValue: event.target.value })}
        />
      )}
    </>
  );
};

/**
 * Shown as a placeholder only; a template left empty is sent as undefined.
 */
const BODY_HINT = 'Body template (optional), e.g. {"text": "{{data.content}}"}';

/**
 * Retries stay text in the draft, since min and max don't stop one from typing other values.
 * retryCount bounds them later: "9" becomes 5, and an empty field becomes 0.
 */
const OutboundFields = (props: DraftProps) => {
  const { draft, change } = props;
  // A chip adds its event at the end or filters it out, each time as a new array: from a and b,
  // switching a off and on again gives b, a. With none left the note below appears and canCreate
  // refuses the draft.
  const { events } = draft;
  return (
    <>
      <DraftField {...props} of="url" hint="Webhook URL, e.g. https://hooks.chat.example/services/T0/B0/x" />
      <fieldset className="labelled" aria-label="Fire on events">
        Fire on events:
        <div className="acts joins-chips">
          {OUTBOUND_WEBHOOK_EVENTS.map(({ value, label }) => (
            <Chip
              key={value}
              pressed={events.includes(value)}
              onChange={(isOn) => change({ events: isOn ? [...events, value] : events.filter((one) => one !== value) })}
            >
              {label}
            </Chip>
          ))}
        </div>
      </fieldset>
      {events.length === 0 && (
        <FieldNote className="tone-attention">
          <Icon icon={TriangleAlert} size="sm" />
          Select at least one event, or nothing will be delivered.
        </FieldNote>
      )}
      <TextArea
        mono
        rows={2}
        aria-label="Body template (optional)"
        placeholder={BODY_HINT}
        value={draft.bodyTemplate}
        onChange={(event) => change({ bodyTemplate: event.target.value })}
      />
      <div className="acts joins-chips">
        <Labelled label="Retries:" className="joins-retries">
          <Field
            type="number"
            min={0}
            max={MOST_RETRIES}
            value={draft.retries}
            onChange={(event) => change({ retries: event.target.value })}
          />
        </Labelled>
        <Checkbox checked={draft.sign} onChange={(sign) => change({ sign })}>
          Sign payloads (HMAC-SHA256 — auto-generates a secret)
        </Checkbox>
      </div>
    </>
  );
};

/**
 * Needs an entry for each connector type, or the lookup by draft.type does not compile. It stands
 * after the components because const functions can't be read before their definition runs.
 */
const FIELDS = { inbound_webhook: InboundFields, api: ApiFields, outbound_webhook: OutboundFields };
