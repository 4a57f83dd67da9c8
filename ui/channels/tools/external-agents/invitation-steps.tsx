/*
 * Renders the wizard's steps up to the consent: the kind of agent, its details, its endpoint and
 * what it may read. The steps keep no state of their own, but read the shared `InvitationState`
 * and write back through its functions. The transport chosen first decides which fields and which
 * consent points the later steps show. `CheckedText` joins a field's value to its fault and to the
 * moment the fault may be told.
 */
import { Checkbox, Field, Icon, Labelled, Radio, TextArea } from "@core";
import { ShieldCheck } from "lucide-react";
import type { ReactNode } from "react";
import {
  EXAMPLE_ENDPOINT,
  EXTERNAL_AGENT_DESCRIPTION_MAX,
  EXTERNAL_AGENT_NAME_MAX,
  EXTERNAL_AGENT_PROVIDER_MAX,
} from "./agent-rules";
import { GROK_CONSENT_POINTS, WEBHOOK_CONSENT_POINTS } from "./agent-texts";
import type { Transport } from "./external-agent";
import type { InvitationState } from "./use-invitation";
import { type CheckedField, invitationFaults } from "./wizard-steps";

/**
 * The same props for each step, so that the wizard can render whichever is current in one way. Of
 * the steps here, only the consent reads `channelSlug`.
 */
export interface StepProps {
  state: InvitationState;
  channelSlug: string;
}

/**
 * Stands in the order of the screen. Since `value` is a `Transport`, a further kind needs that
 * type widened first, and the parser with it.
 */
const KINDS: readonly { value: Transport; title: string; text: string }[] = [
  {
    value: "signed_webhook",
    title: "Signed webhook",
    text: "Any agent that can receive an HMAC-signed HTTPS request and post back a signed callback.",
  },
  {
    value: "grok_routine",
    title: "Grok routine",
    text: "An xAI Grok routine. QOR calls its routine URL on @mention and the bot answers through an QOR connector. System admins only.",
  },
];

/**
 * The shared `name` makes the radios one group, and `checked` follows the invitation, so coming
 * back to this step shows the earlier choice.
 */
export const TypeStep = ({ state: { invitation, choose } }: StepProps) => (
  <fieldset aria-label="Agent type">
    <p className="guest-name">What are you inviting?</p>
    {KINDS.map(({ value, title, text }) => (
      <Radio
        key={value}
        name="external-transport"
        className="invite-choice"
        checked={invitation.transport === value}
        onChange={() => choose(value)}
      >
        <b className="strong">{title}</b>
        <span className="said">{text}</span>
      </Radio>
    ))}
  </fieldset>
);

interface CheckedTextProps {
  state: InvitationState;
  /**
   * One key for the value in the invitation, the entry in `left` and the message among the faults,
   * so the three cannot drift apart.
   */
  of: CheckedField;
  label: string;
  note?: ReactNode;
  /**
   * This and `maxLength` are not picked out by name below, but reach `Field` through the rest of
   * the props.
   */
  placeholder?: string;
  maxLength?: number;
  /** For addresses and keys. */
  mono?: boolean;
  type?: "password";
  testId?: string;
}

/** Says what is wrong with it only once it was left. */
function CheckedText({ state, of, label, note, testId, mono, type, ...field }: CheckedTextProps) {
  // `left` holds the fields that have lost the focus. Until a field is in it, `error` is false
  // even if the value is at fault, so an untouched form shows no alerts although its "Next" is
  // disabled.
  const { invitation, change, left, leave } = state;
  return (
    <Labelled label={label} note={note} error={left.has(of) && invitationFaults(invitation)[of]}>
      <Field
        {...field}
        {...(mono && { mono, spellCheck: false, autoComplete: type === "password" ? "new-password" : "off" })}
        type={type}
        data-testid={testId}
        value={invitation[of]}
        onChange={(event) => change({ [of]: event.target.value })}
        onBlur={() => leave(of)}
      />
    </Labelled>
  );
}

/**
 * A Grok routine is asked for its name alone; provider and description belong to the webhook. The
 * description does not go through `CheckedText` and so shows no fault here, only its length is
 * limited.
 */
export const DetailsStep = ({ state }: StepProps) => (
  <>
    <CheckedText
      state={state}
      of="name"
      label="Name"
      maxLength={EXTERNAL_AGENT_NAME_MAX}
      placeholder="e.g. Release helper"
    />
    {state.invitation.transport === "signed_webhook" && (
      <>
        <CheckedText
          state={state}
          of="provider"
          label="Provider"
          maxLength={EXTERNAL_AGENT_PROVIDER_MAX}
          placeholder="e.g. Acme Agents"
        />
        <Labelled
          label={
            <>
              Description <span className="faint">(optional)</span>
            </>
          }
        >
          <TextArea
            rows={2}
            maxLength={EXTERNAL_AGENT_DESCRIPTION_MAX}
            value={state.invitation.description}
            onChange={(event) => state.change({ description: event.target.value })}
          />
        </Labelled>
      </>
    )}
  </>
);

/**
 * Both kinds write to the same `endpointUrl`, so the state has one address whatever the transport.
 * With `mono` and the type `"password"`, the routine key gets `"new-password"` for `autoComplete`,
 * which keeps browsers from offering a saved login; the addresses get `"off"`.
 */
export const EndpointStep = ({ state }: StepProps) =>
  state.invitation.transport === "grok_routine" ? (
    <>
      <CheckedText
        state={state}
        of="endpointUrl"
        label="Routine URL"
        mono
        placeholder="https://..."
        note="The routine webhook URL. The server only accepts hosts on its allowlist."
      />
      <CheckedText
        state={state}
        of="routineKey"
        label="Routine key"
        mono
        type="password"
        testId="grok-routine-key"
        note="Sent to the routine as a Bearer token. It is stored encrypted on the server and is never shown again."
      />
    </>
  ) : (
    <CheckedText
      state={state}
      of="endpointUrl"
      label="Webhook endpoint URL"
      mono
      placeholder={EXAMPLE_ENDPOINT}
      note="Must be HTTPS. Tamberlyn checks that it is reachable when you test the connection in the last step."
    />
  );

/**
 * The sentence to agree to names the agent by its trimmed name: " Helper " reads as "allow
 * Helper", and a name of spaces alone as "allow this agent".
 */
export function ConsentStep({ state, channelSlug }: StepProps) {
  // The consent lives in the shared state, because the wizard's "Next" depends on it and this step
  // is unmounted when the user moves on.
  const { invitation, consent, setConsent } = state;
  // Has to follow the transport, since these points are what the user agrees to.
  const points = invitation.transport === "grok_routine" ? GROK_CONSENT_POINTS : WEBHOOK_CONSENT_POINTS;
  return (
    <>
      <h3>
        <Icon icon={ShieldCheck} className="invite-mark" />
        What this agent can access
      </h3>
      <ul className="invite-points">
        {points.map((point) => (
          <li key={point}>{point}</li>
        ))}
      </ul>
      <Checkbox checked={consent} onChange={setConsent} className="invite-consent">
        <span>
          I understand and allow {invitation.name.trim() || "this agent"} to receive these messages in #{channelSlug}.
        </span>
      </Checkbox>
    </>
  );
}
