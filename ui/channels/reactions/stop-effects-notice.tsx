/*
 * Shows a card for a stopped agent turn, with wording and tone taken from `stoppedEffectsNotice`.
 * The component keeps no state: the tone picks icon and colour, and dismissing only reports the
 * card's key to the parent, which has to take the card away.
 */
import { Button, Icon } from "@core";
import { Check, TriangleAlert } from "lucide-react";
import { type StoppedEffects, stoppedEffectKey, stoppedEffectsNotice } from "../../agents";
import "./reactions.css";

export interface StopEffectsNoticeProps {
  /**
   * Both the texts and the key given to `onDismiss` are derived from this one record.
   */
  state: StoppedEffects;
  /** Gets the card's key. */
  onDismiss?: (key: string) => void;
}

/** Under a stopped agent turn: what is not known to have happened, and what became known since. */
export function StopEffectsNotice({ state, onDismiss }: StopEffectsNoticeProps) {
  const { tone, headline, lines } = stoppedEffectsNotice(state);
  // Only the "warning" tone gets the triangle and the attention colour; any other is drawn with a
  // check mark.
  const isOpen = tone === "warning";
  return (
    <div className="stop-notice" role="status" data-testid="stop-effects-notice" data-tone={tone}>
      <span className={isOpen ? "mark tone-attention" : "mark"}>
        <Icon icon={isOpen ? TriangleAlert : Check} />
      </span>
      <div className="grow">
        <p>
          <span className="faint">
            <span className="mono">{`@${state.agentSlug}`}</span>
            {" · "}
          </span>
          <span className={isOpen ? "tone-attention" : undefined}>{headline}</span>
        </p>
        {lines.map((line, index) => (
          <p key={index} className="faint">
            {line}
          </p>
        ))}
      </div>
      {onDismiss && (
        <Button kind="quiet" small onClick={() => onDismiss(stoppedEffectKey(state))}>
          Dismiss
        </Button>
      )}
    </div>
  );
}
