/*
 * Lets a user replace the URL or key of an existing routine, where a blank field means that the
 * current value stays. The typed values live here and are checked on each render, but faults
 * appear only after a first submit. A valid submit hands both values to `onSave`; the request
 * itself, its `busy` flag and its `error` belong to the parent.
 */
import { Button, Field, FieldNote, Labelled } from "@core";
import { type FormEvent, useState } from "react";
import { type RoutineUpdate, validateRoutineUpdate } from "./agent-rules";
import "./external-agents.css";

const ROUTINE_FORM_INTRO =
  "Changed your routine key or URL in Grok? Enter the new value here. Leave a field blank to keep it. The key is never shown again and is not stored in this app.";

export interface RoutineUpdateFormProps {
  busy: boolean;
  /**
   * Why the last save failed, as the parent tells it; it is shown whether or not the fields have
   * faults of their own.
   */
  error: string | null;
  onSave: (values: RoutineUpdate) => void;
  onCancel: () => void;
  /**
   * Both initial values only seed the state on mount, so changing these props later does not alter
   * what stands in the fields.
   */
  initialUrl?: string;
  initialKey?: string;
}

export function RoutineUpdateForm(props: RoutineUpdateFormProps) {
  const { busy, error, onSave, onCancel, initialUrl = "", initialKey = "" } = props;
  const [endpointUrl, setUrl] = useState(initialUrl);
  const [routineKey, setKey] = useState(initialKey);
  const [submitted, setSubmitted] = useState(false);
  const faults = validateRoutineUpdate({ routineKey, endpointUrl });
  const shown = submitted ? faults : {};
  const submit = (event: FormEvent) => {
    event.preventDefault();
    setSubmitted(true);
    // Tests `faults`, not `shown`: `setSubmitted` takes effect with the next render, so on the
    // first submit `shown` is still empty and would let bad values through. The `busy` test keeps
    // a second submit from saving again while one is under way.
    if (!faults.key && !faults.url && !faults.form && !busy) onSave({ routineKey, endpointUrl });
  };
  return (
    <form noValidate autoComplete="off" data-testid="routine-form" className="guest-part" onSubmit={submit}>
      <p className="meta">{ROUTINE_FORM_INTRO}</p>
      <Labelled label="New routine URL (optional)" error={shown.url}>
        <Field
          mono
          type="url"
          spellCheck={false}
          autoComplete="off"
          data-testid="routine-url"
          data-calm=""
          placeholder="Leave blank to keep the current URL"
          value={endpointUrl}
          onChange={(event) => setUrl(event.target.value)}
        />
      </Labelled>
      <Labelled label="New routine key (optional)" error={shown.key}>
        <Field
          mono
          type="password"
          spellCheck={false}
          autoComplete="new-password"
          data-testid="routine-key"
          placeholder="Leave blank to keep the current key"
          value={routineKey}
          onChange={(event) => setKey(event.target.value)}
        />
      </Labelled>
      {shown.form && <FieldNote error>{shown.form}</FieldNote>}
      {error && (
        <FieldNote error data-testid="routine-error">
          {error}
        </FieldNote>
      )}
      <div className="acts">
        <Button small kind="primary" type="submit" data-testid="routine-save" busy={busy} busyLabel="Saving…">
          Save routine
        </Button>
        <Button small disabled={busy} onClick={onCancel}>
          Cancel
        </Button>
      </div>
    </form>
  );
}
