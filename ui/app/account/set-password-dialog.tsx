/*
 * Finds out whether the account has a password, then sets a first one or changes the present one.
 * The dialog keeps that answer and whether the work is done, while the form keeps the typed texts,
 * checks them and sends them. After a success the form makes way for a confirmation, and what was
 * typed goes with it. Until the account has answered, the form can be filled in but not submitted.
 */
import {
  Button,
  Dialog,
  Field,
  FieldNote,
  type FieldProps,
  Labelled,
  recordOf,
  requestJson,
  useLoaded,
  useWrites,
} from "@core";
import { KeyRound } from "lucide-react";
import { type FormEvent, useState } from "react";
import "./account.css";

/**
 * The number is also written out in the message of problemOf and in the label of the field, so the
 * three have to change together.
 */
const SHORTEST = 8;

/** An account that did not answer is asked for no password: the engine refuses if it has one. */
const fetchHasPassword = () =>
  requestJson("/api/auth/me", {
    // A missing user or has_password counts as no password, as a failed request does.
    parse: (answer) => Boolean(recordOf(recordOf(answer)["user"])["has_password"]),
  }).catch(() => false);

/** Why the new password cannot be taken. */
function problemOf(password: string, confirmation: string): string | null {
  // The length comes first: "1234567" with an empty confirmation is called too short, not
  // different.
  if (password.length < SHORTEST) return "Password must be at least 8 characters.";
  return password === confirmation ? null : "Passwords do not match.";
}

export interface SetPasswordDialogProps {
  onClose: () => void;
}

/** Gives the account a password for signing in with the e-mail address, or another one. */
export function SetPasswordDialog({ onClose }: SetPasswordDialogProps) {
  // Undefined while loading, then true or false. The form tells all three apart, so undefined must
  // not be turned into false here.
  const hasPassword = useLoaded("account", fetchHasPassword).value;
  const [isDone, setDone] = useState(false);
  // Also the dialog's label, which stays the same when the visible title turns into "Password
  // set".
  const title = hasPassword ? "Change password" : "Set a password";
  return (
    <Dialog icon={KeyRound} title={isDone ? "Password set" : title} label={title} onClose={onClose}>
      {isDone ? (
        <>
          <p className="account-text" role="status">
            You can now sign in with your email and password.
          </p>
          <div className="dialog-acts">
            <Button kind="primary" autoFocus onClick={onClose}>
              Done
            </Button>
          </div>
        </>
      ) : (
        <PasswordForm hasPassword={hasPassword} onDone={() => setDone(true)} />
      )}
    </Dialog>
  );
}

interface PasswordFormProps {
  /** Absent until the account has answered. */
  hasPassword: boolean | undefined;
  /**
   * Called once the engine has taken the password, not when the form is submitted.
   */
  onDone: () => void;
}

function PasswordForm({ hasPassword, onDone }: PasswordFormProps) {
  const [currentPassword, setCurrentPassword] = useState("");
  const [password, setPassword] = useState("");
  const [confirmation, setConfirmation] = useState("");
  const { error, running, write } = useWrites();

  // Stops the browser from submitting the form itself, which would load the page anew.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    const send = async () => {
      const problem = problemOf(password, confirmation);
      // Thrown within the write, so it shows in the same note as an answer such as "Wrong
      // password", and the PUT is not reached.
      if (problem) throw new Error(problem);
      // The current password is sent only where the account has said that it has one, which is
      // also when its field is shown.
      const json = hasPassword ? { password, currentPassword } : { password };
      await requestJson("/api/auth/me", { method: "PUT", json });
    };
    // The name "password" has to match the one given to running below, or the button would not
    // show that it is busy.
    void write("password", send, onDone);
  };
  return (
    <form onSubmit={submit}>
      <div className="account-fields">
        <p>
          {hasPassword
            ? "Update the password you use for email sign-in."
            : "Set a password so you can sign in with your email + password (in addition to Slack)."}
        </p>
        {hasPassword && (
          <PasswordField
            autoFocus
            label="Current password"
            autoComplete="current-password"
            value={currentPassword}
            onChange={setCurrentPassword}
          />
        )}
        <PasswordField
          data-autofocus=""
          label="New password (min 8 characters)"
          autoComplete="new-password"
          value={password}
          onChange={setPassword}
        />
        <PasswordField
          label="Confirm new password"
          autoComplete="new-password"
          value={confirmation}
          onChange={setConfirmation}
        />
        {error && <FieldNote error>{error}</FieldNote>}
      </div>
      <div className="dialog-acts">
        <Button kind="primary" type="submit" busy={running("password")} disabled={hasPassword === undefined}>
          {hasPassword ? "Change password" : "Set password"}
        </Button>
      </div>
    </form>
  );
}

/**
 * Replaces the event handler of Field by one that takes the text, so a state setter can be passed
 * as it is.
 */
interface PasswordFieldProps extends Omit<FieldProps, "onChange"> {
  label: string;
  autoComplete: "current-password" | "new-password";
  onChange: (text: string) => void;
}

/**
 * The label and onChange are taken out before the rest is spread. Left in, onChange would replace
 * the wrapper that hands over the text.
 */
const PasswordField = ({ label, onChange, ...field }: PasswordFieldProps) => (
  <Labelled label={label}>
    <Field type="password" onChange={(event) => onChange(event.target.value)} {...field} />
  </Labelled>
);
