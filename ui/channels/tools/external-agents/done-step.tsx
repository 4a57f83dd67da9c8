/*
 * Ends an invitation by handing over what the user must carry into the agent's own program. The
 * kind of creation answer selects one of two pages: reply token, connector URL and instruction for
 * a Grok routine, or the signing secret and how to verify requests for a webhook. Both start with
 * the same line about the added agent, which includes the connection state if a check exists.
 */
import { API_BASE_FOR_OTHERS, mergeClassNames, OneTimeCredential } from "@core";
import { LABEL_LOOK } from "./agent-badges";
import { connectorUrlFor, GROK_CONNECT_STEPS, GROK_ROUTINE_INSTRUCTION } from "./agent-texts";
import { CopyField } from "./copy-field";
import type { ReadinessCheck } from "./external-agent";
import type { StepProps } from "./invitation-steps";
import { grokReadinessLabel, type StatusLabel, webhookReadinessLabel } from "./status-labels";

/** The agent is there; what is left to do happens in its own program. */
export function DoneStep({ state: { created, check }, channelSlug }: StepProps) {
  // Without a creation answer there is neither a name nor a credential to show.
  if (!created) return null;
  const { name } = created.agent;
  // Tells the two creation answers apart by the presence of the property, which also narrows the
  // type: past this branch, created.secret can be read. The transport of the invitation is not
  // consulted, so the page always fits the credential that really came back.
  if ("replyToken" in created) {
    return (
      <>
        <Added name={name} channelSlug={channelSlug} label={check && grokLabel(check)} withHelp />
        <OneTimeCredential className="guest-once" title="Reply token - shown only once">
          <CopyField value={created.replyToken} testId="external-agent-reply-token" label="reply token" />
          <p className="meta">
            Put it in the routine QOR connector now. It will not be shown again; if you lose it, revoke the bot and
            invite it again.
          </p>
        </OneTimeCredential>
        <div>
          <p className="guest-name">Connector URL</p>
          <CopyField value={connectorUrlFor(API_BASE_FOR_OTHERS)} testId="grok-connector-url" label="connector URL" />
        </div>
        <div>
          <p className="guest-name">Routine instruction</p>
          <CopyField value={GROK_ROUTINE_INSTRUCTION} testId="grok-routine-instruction" label="routine instruction" />
        </div>
        <ol className="invite-points">
          {GROK_CONNECT_STEPS.map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      </>
    );
  }
  // The label is worked out from the readiness alone and without help text, whereas the routine
  // page above also uses the detail of the check.
  return (
    <>
      <Added name={name} channelSlug={channelSlug} label={check && webhookReadinessLabel(check.readiness)} />
      <OneTimeCredential className="guest-once" title="Signing secret - shown only once">
        <CopyField value={created.secret} testId="external-agent-secret" label="signing secret" />
        <p className="meta">
          Copy it now and store it in your agent's configuration. It will not be shown again; if you lose it, revoke the
          agent and invite it again.
        </p>
      </OneTimeCredential>
      <div>
        <h3>Verify each request</h3>
        <p className="meta">
          Every delivery carries <code>X-Webhook-Timestamp</code> and{" "}
          <code>X-Webhook-Signature: sha256=&lt;hex&gt;</code>, where the signature is HMAC-SHA256 of{" "}
          <code>timestamp.body</code> keyed with the secret. Reject stale timestamps. See
          docs/integrating-your-harness-with-qor-channels.md in the qor-desktop repo.
        </p>
      </div>
    </>
  );
}

/**
 * A routine's label needs both fields, because the detail explains a "degraded" state. Being a
 * const below its user is no problem: DoneStep calls it while rendering, when the module has long
 * been evaluated.
 */
const grokLabel = ({ readiness, detail }: ReadinessCheck) => grokReadinessLabel(readiness, detail);

/**
 * label is null when there was no check, and the whole connection line is then left out, so an
 * untested agent does not look like a failed one.
 */
interface AddedProps {
  name: string;
  channelSlug: string;
  /** Missing when the test did not end. */
  label: StatusLabel | null;
  /**
   * Set for routines, whose label help is then appended after the state.
   */
  withHelp?: boolean;
}

function Added({ name, channelSlug, label, withHelp }: AddedProps) {
  // Stays null without a label and is undefined for the muted tone. Both give no colour class,
  // while a "bad" label becomes "tone-danger".
  const colour = label && LABEL_LOOK[label.tone].tone;
  return (
    <div>
      <p>
        {name} was added to #{channelSlug}.
      </p>
      {label && (
        <p>
          Connection: <span className={mergeClassNames(colour && `tone-${colour}`)}>{label.label}</span>.
          {withHelp && ` ${label.help}`}
        </p>
      )}
    </div>
  );
}
