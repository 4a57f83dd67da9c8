/*
 * Shows one external agent's connection and, for channel admins, the facts and actions around it.
 * Display comes from the row, and actions go out through the callbacks, which answer with a reason
 * when they fail. After a test, the new findings are read from the row again, so they appear only
 * once the parent passes an updated one. A revoked agent keeps its badges and facts but loses its
 * actions.
 */
import { Button, FieldNote, useWrites } from "@core";
import { type ReactNode, useState } from "react";
import { ExternalAgentBadges, LABEL_LOOK, LastRunLabel } from "./agent-badges";
import { type ExternalAgentRow, isRevoked } from "./external-agent";
import { ExternalAgentRevokeButton } from "./external-agent-revoke-button";
import { GrokRoutineCredentials, type GrokRoutineCredentialsProps } from "./grok-routine-credentials";
import { raised } from "./raised";
import { preflightLabel, readinessLabel } from "./status-labels";
import "./external-agents.css";

/**
 * Passed to the revoke button for routines only; for webhooks undefined is passed, which leaves
 * the wording to the button.
 */
const GROK_REVOKE_CONFIRM_TEXT =
  "Revoke this Grok Bot? Its reply token and routine key are cleared immediately and open runs expire. This cannot be undone.";

/**
 * Both credential callbacks are optional here, and the credentials part is shown only if both are
 * given.
 */
export interface ExternalAgentConnectionBlockProps
  extends Partial<Pick<GrokRoutineCredentialsProps, "onRotate" | "onUpdateRoutine">> {
  row: ExternalAgentRow;
  /**
   * Without it the badges and the readiness help are all that is shown: facts, actions and even
   * the notice about the revocation are for admins.
   */
  isAdmin: boolean;
  /**
   * Not enough by itself. The credentials part also needs isAdmin, a Grok routine and an agent
   * that is not revoked.
   */
  canManageCredentials: boolean;
  /** These give nothing when it worked, or why it did not. */
  onTest: () => Promise<string | undefined>;
  onRevoke: () => Promise<string | undefined>;
}

/** How an agent outside is reached, whether it answers, and what its admins can do about it. */
export function ExternalAgentConnectionBlock(props: ExternalAgentConnectionBlockProps) {
  const { row, isAdmin, canManageCredentials, onTest, onRevoke, onRotate, onUpdateRoutine } = props;
  // Decides between two exclusive admin views, the revoked notice or the test and revoke buttons.
  // For a live agent the data-revoked attribute is left off altogether, not set to "false".
  const revoked = isRevoked(row);
  const isGrok = row.transport === "grok_routine";
  const { error, running, write } = useWrites();
  // Remembers that a test was run here, so a pre-flight detail already in the row is not presented
  // as a fresh result on opening. It is not reset afterwards, which is why the result is also
  // hidden while there is an error.
  const [isTested, setTested] = useState(false);
  return (
    <div
      data-testid="external-connection-block"
      data-revoked={revoked || undefined}
      className={revoked ? "guest-part guest-revoked" : "guest-part"}
    >
      <ExternalAgentBadges row={row} />
      {isAdmin && <ConnectionFacts row={row} />}
      <p className="meta">{readinessLabel(row.transport, row.readiness, row.readinessDetail).help}</p>
      {isAdmin && isGrok && !revoked && canManageCredentials && onRotate && onUpdateRoutine && (
        <GrokRoutineCredentials name={row.name} onRotate={onRotate} onUpdateRoutine={onUpdateRoutine} />
      )}
      {isAdmin && revoked && (
        <p data-testid="conn-revoked" className="tone-danger">
          {isGrok
            ? "Revoked. The routine key and reply token are cleared."
            : "Revoked. This agent cannot be reached and its secret no longer works."}
        </p>
      )}
      {isAdmin && !revoked && (
        <>
          <div className="guest-foot">
            <Button
              small
              data-testid="conn-test"
              busy={running()}
              busyLabel="Checking…"
              onClick={() =>
                void write(
                  "test",
                  () => raised(onTest()),
                  () => setTested(true),
                )
              }
            >
              {isGrok ? "Run pre-flight" : "Test connection"}
            </Button>
            <ExternalAgentRevokeButton
              name={row.name}
              onRevoke={onRevoke}
              confirmText={isGrok ? GROK_REVOKE_CONFIRM_TEXT : undefined}
            />
          </div>
          {isGrok && isTested && !error && <PreflightResult detail={row.readinessDetail} />}
          {error && <FieldNote error>{error}</FieldNote>}
        </>
      )}
    </div>
  );
}

/** The readiness of a routine stays as it is: no pre-flight shows whether it answers. */
function PreflightResult({ detail }: { detail: string }) {
  // help is empty when the detail names no outcome, as with "preflight_failed:" and nothing after
  // it. The expression below then renders nothing instead of a bare label.
  const { label, tone, help } = preflightLabel(detail);
  const { tone: colour } = LABEL_LOOK[tone];
  return (
    help && (
      <p role="status" data-testid="conn-preflight" className="meta">
        <b className={colour && `tone-${colour}`}>{label}</b>. {help}
      </p>
    )
  );
}

/**
 * A fragment, so that dt and dd stay direct children of the dl. testId may be missing, as for the
 * last run, where LastRunLabel brings its own.
 */
const Pair = ({ name, testId, children }: { name: string; testId?: string; children: ReactNode }) => (
  <>
    <dt>{name}</dt>
    <dd data-testid={testId}>{children}</dd>
  </>
);

/**
 * A routine gets an extra line for its connector, since that is a second connection in the other
 * direction. Until connectorSeenAt is set, the line tells the admin to have the bot call
 * qor_whoami, the same step that GROK_CONNECT_STEPS asks for.
 */
function ConnectionFacts({ row }: { row: ExternalAgentRow }) {
  const isGrok = row.transport === "grok_routine";
  return (
    <dl className="pairs">
      <Pair name="Provider" testId="conn-provider">
        {row.provider}
      </Pair>
      <Pair name={isGrok ? "Transport" : "Protocol"} testId="conn-protocol">
        {isGrok ? "Grok routine" : row.protocol}
      </Pair>
      {isGrok && (
        <Pair name="Connector" testId="conn-connector">
          {row.connectorSeenAt ? `Seen ${row.connectorSeenAt}` : "Not seen yet. Ask the bot to call qor_whoami."}
        </Pair>
      )}
      <Pair name="Last run">
        <LastRunLabel row={row} />
      </Pair>
    </dl>
  );
}
