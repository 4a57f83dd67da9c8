/*
 * Asks for the admin secret and logs this device in with it, so that the others' mailboxes can be
 * shown. The typed secret stays in this component's state until `unlock` hands it over without
 * surrounding blanks. After a success the addresses are invalidated, since the list loaded before
 * the login may lack those mailboxes.
 */
import { adminRefusalText, Button, DialogLine, Field, FormDialog, invalidate, loginAdminSession } from "@core";
import { KeyRound, ShieldCheck } from "lucide-react";
import { useState } from "react";
import { ADDRESSES } from "./mail-rest";

/** The host opens the others' mailboxes to an administrator only once this device has their secret. */
export function AllMailboxes() {
  const [isAsking, setAsking] = useState(false);
  const [secret, setSecret] = useState("");
  const unlock = async () => {
    // A refusal comes back as a falsy value, not as an exception; throwing makes `send` reject, so
    // that it does not pass for a success.
    if (!(await loginAdminSession(secret.trim()))) throw new Error(adminRefusalText());
  };
  return (
    <>
      <Button small kind="quiet" icon={ShieldCheck} onClick={() => setAsking(true)}>
        All mailboxes
      </Button>
      {isAsking && (
        <FormDialog
          icon={ShieldCheck}
          title="See every mailbox"
          submitLabel="Continue"
          isReady={secret.trim() !== ""}
          send={unlock}
          onDone={() => invalidate(ADDRESSES)}
          onClose={() => setAsking(false)}
        >
          <p className="dialog-words">
            Administrators see the others' mailboxes once this device has the admin secret.
          </p>
          <DialogLine icon={KeyRound}>
            <Field
              type="password"
              data-autofocus=""
              autoComplete="off"
              aria-label="Admin secret"
              placeholder="Admin secret..."
              value={secret}
              onChange={(event) => setSecret(event.target.value)}
            />
          </DialogLine>
        </FormDialog>
      )}
    </>
  );
}
