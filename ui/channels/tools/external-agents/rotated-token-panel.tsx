/*
 * Shows a freshly rotated token beside the connector URL, each in its own copy field, with the
 * steps for entering both in the routine. The panel keeps no state: token and URL arrive as props,
 * and the button only reports back through `onDone`, so how long the token stays on screen is up
 * to the caller.
 */
import { Button, comeIntoView, OneTimeCredential } from "@core";
import { CopyField } from "./copy-field";

const ROTATED_TOKEN_TEXT =
  "The old token no longer works. Replace it in your Grok routine QOR connector now. This token is shown only once.";

export interface RotatedTokenPanelProps {
  token: string;
  /** Where the routine's connector reaches the engine. */
  connector: string;
  /**
   * Runs when the user confirms having saved the token; taking the panel away is left to the
   * caller.
   */
  onDone: () => void;
}

export function RotatedTokenPanel({ token, connector, onDone }: RotatedTokenPanelProps) {
  return (
    <div ref={comeIntoView} data-testid="rotated-token">
      <OneTimeCredential className="guest-once" title="New reply token - shown only once">
        <CopyField value={token} testId="rotated-reply-token" label="new reply token" />
        <p className="meta">{ROTATED_TOKEN_TEXT}</p>
        <p className="guest-name">Connector URL</p>
        <CopyField value={connector} testId="rotated-connector-url" label="connector URL" />
        <p className="meta">
          In Grok, set the connector Authorization header to Bearer followed by the new token. Then ask the bot to call
          qor_whoami to confirm the connector.
        </p>
        <div className="ask-acts">
          <Button kind="primary" data-testid="rotated-done" onClick={onDone}>
            I have saved the token
          </Button>
        </div>
      </OneTimeCredential>
    </div>
  );
}
