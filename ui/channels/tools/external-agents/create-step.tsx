/*
 * Shows the invitation as it will be sent and, below it, the outcome of creating and testing the
 * agent. Everything is drawn from the state handed in; nothing is requested or stored here.
 * Creating and testing fail separately, so an agent can exist although its test did not succeed.
 * The transport decides the wording and how a check is read.
 */
import { FieldNote, mergeClassNames } from "@core";
import { LABEL_LOOK } from "./agent-badges";
import type { ReadinessCheck, Transport } from "./external-agent";
import type { StepProps } from "./invitation-steps";
import { preflightLabel, webhookReadinessLabel } from "./status-labels";

/** What is about to be made, and how it went. */
export function CreateStep({ state, channelSlug }: StepProps) {
  // The outcomes depend on each other: check and testError count only once created is set, and
  // testError gives way to a check. A createError of kind "unavailable" gets its own block, and
  // other kinds show their message as a field note.
  const { invitation, created, createError, check, testError } = state;
  const { transport } = invitation;
  const isGrok = transport === "grok_routine";
  return (
    <>
      <dl className="pairs">
        <dt>Name</dt>
        <dd>{invitation.name.trim()}</dd>
        <dt>{isGrok ? "Type" : "Provider"}</dt>
        <dd>{isGrok ? "Grok routine" : invitation.provider.trim()}</dd>
        <dt>{isGrok ? "Routine URL" : "Endpoint"}</dt>
        <dd className="mono">{invitation.endpointUrl.trim()}</dd>
        <dt>Channel</dt>
        <dd>#{channelSlug} (mention only)</dd>
      </dl>
      {createError?.kind === "unavailable" && <Unavailable transport={transport} />}
      {createError && createError.kind !== "unavailable" && <FieldNote error>{createError.message}</FieldNote>}
      {created && check && <CheckResult transport={transport} check={check} />}
      {created && !check && testError && (
        <FieldNote error>{testError.message} The agent was created; you can retry the test.</FieldNote>
      )}
    </>
  );
}

/**
 * Has its own words for each transport and does not show the message of the error, only that its
 * kind was "unavailable".
 */
const Unavailable = ({ transport }: { transport: Transport }) => (
  <div role="alert" className="invite-result">
    <b>
      {transport === "grok_routine"
        ? "Not enabled on this server yet."
        : "External agents aren't available on this server yet."}
    </b>
    <p>
      {transport === "grok_routine"
        ? "Grok Bots are switched off here, so nothing was created. Ask an operator to enable them, then try again."
        : "Nothing was created. Try again after the server is updated."}
    </p>
  </div>
);

function CheckResult({ transport, check }: { transport: Transport; check: ReadinessCheck }) {
  const isGrok = transport === "grok_routine";
  // The two transports are judged by different fields. A routine's pre-flight outcome is in the
  // detail, where "preflight_failed:flag" names the check that failed, while a webhook is judged
  // by its readiness.
  const { label, tone, help } = isGrok ? preflightLabel(check.detail) : webhookReadinessLabel(check.readiness);
  // Undefined for the muted tone, which then gets no colour class; "warn" gives "tone-attention".
  const { tone: colour } = LABEL_LOOK[tone];
  return (
    <div role="status" data-testid={isGrok ? "grok-preflight" : undefined} className="invite-result">
      <b className={mergeClassNames(colour && `tone-${colour}`)}>
        {label}
        {check.httpStatus ? ` (HTTP ${check.httpStatus})` : ""}
      </b>
      {help && <p>{help}</p>}
      {check.detail && <p className="meta mono">{check.detail}</p>}
      {isGrok && check.preflight && (
        <ul className="meta">
          {Object.entries(check.preflight).map(([name, passed]) => (
            <li key={name}>
              {passed ? "OK" : "Failed"}: {name}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
