import { Button, comeIntoView, FieldNote, type FocusHeir } from "@core";
import "./external-agents.css";

const CALM = "data-calm";

/** Where a question appears under the finger, the keyboard goes to the answer that changes nothing. */
export const calmHeir: FocusHeir = ([region]) => region?.querySelector<HTMLElement>(`[${CALM}]`);

interface InlineQuestionProps {
  label: string;
  testId: string;
  text: string;
  /** The word on the button that does it, and the one while it runs. */
  act: string;
  busyLabel: string;
  busy: boolean;
  error?: string;
  onAct: () => void;
  onCancel: () => void;
}

/** Asks, in place, for what cannot be undone. */
export function InlineQuestion(props: InlineQuestionProps) {
  const { label, testId, text, act, busyLabel, busy, error, onAct, onCancel } = props;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div ref={comeIntoView} role="group" aria-label={label} data-testid={testId} className="guest-question">
      <p>{text}</p>
      <div className="acts">
        <Button small kind="destroy" data-testid={`${testId}-yes`} busy={busy} busyLabel={busyLabel} onClick={onAct}>
          {act}
        </Button>
        <Button small disabled={busy} onClick={onCancel} {...{ [CALM]: "" }}>
          Cancel
        </Button>
      </div>
      {error && <FieldNote error>{error}</FieldNote>}
    </div>
  );
}
