import { Button, FieldNote, StateLabel, takeLostFocus, useLoaded, useWrites } from "@core";
import { useState } from "react";
import {
  FlowConsentCard,
  type FlowTrigger,
  type ParsedChannelHook,
  readFlowForConsent,
  recreateConsentedTrigger,
} from "../../automation";

export interface TriggerReconsentCardProps {
  flowId: string;
  trigger: FlowTrigger;
  /** The trigger as its channel keeps it. */
  meta: ParsedChannelHook;
  onDone: () => void;
  /** There may be two triggers now, of which the user is told to delete one. */
  onFailed: () => void;
  onCancel: () => void;
}

/** Asks for the consent that a trigger lacks, and puts one that has it in its place. */
export function TriggerReconsentCard({ flowId, trigger, meta, onDone, onFailed, onCancel }: TriggerReconsentCardProps) {
  const consent = useLoaded(flowId, readFlowForConsent);
  const { error, running, write } = useWrites();
  /** The version to which the user has agreed: another one has to be agreed to anew. */
  const [agreedTo, setAgreedTo] = useState<string | null>(null);
  const shown = consent.value;
  const agrees = shown !== undefined && agreedTo === shown.specHash;
  const isRunning = running("recreate");
  const recreate = async () => {
    if (!shown || isRunning) return;
    if (!(await write("recreate", () => recreateConsentedTrigger(flowId, trigger, meta, shown), onDone))) onFailed();
  };
  const refusal = error ?? consent.error;
  const people = trigger.event === "post_message" ? " that only starts from messages written by people" : "";
  return (
    <section ref={takeLostFocus} tabIndex={-1} className="flow-review" aria-label="Review" data-testid="trigger-review">
      <p className="meta">
        This trigger was created before consent was recorded. Confirming replaces it with a consented copy (same
        channel, event and filter){people}. Its run history starts over.
      </p>
      {shown && (
        <FlowConsentCard
          disclosure={shown.disclosure}
          checked={agrees}
          onChange={(checked) => setAgreedTo(checked ? shown.specHash : null)}
        />
      )}
      {!shown && !refusal && <StateLabel busy>Reading the flow…</StateLabel>}
      {refusal && <FieldNote error>{refusal}</FieldNote>}
      <div className="acts">
        <Button
          small
          disabled={!agrees}
          busy={isRunning}
          data-testid="trigger-review-confirm"
          onClick={() => void recreate()}
        >
          Consent and re-create
        </Button>
        <Button small disabled={isRunning} onClick={onCancel}>
          Cancel
        </Button>
      </div>
    </section>
  );
}
