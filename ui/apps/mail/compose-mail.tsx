/*
 * Writes a letter from one mailbox and sends it. The fields live in `useKeptTexts` instead of the
 * dialog's own state, so they outlast its closing; `lackOf` checks the draft before `sendMail`
 * gets it.
 */
import { DialogLine, Field, FormDialog, invalidate, TextArea, useKeptTexts } from "@core";
import { AtSign, PencilLine, Text } from "lucide-react";
import { lackOf, MAILS, sendMail } from "./mail-rest";

const EMPTY = { to: "", subject: "", text: "" };

/** A letter to another mailbox of the team. Half-written, it is there again when the dialog is opened anew. */
export function ComposeMail({ from, onClose }: { from: string; onClose: () => void }) {
  // The key holds the sender's address, so each mailbox has a draft of its own.
  const { fields: draft, field, clear } = useKeptTexts(`new-letter:${from}`, EMPTY);
  return (
    <FormDialog
      icon={PencilLine}
      title="New letter"
      submitLabel="Send"
      busyLabel="Sending..."
      check={() => lackOf(from, draft)}
      send={() => sendMail(from, draft)}
      onDone={() => {
        // Cleared only once the letter is sent: after a failure the text is still there for
        // another try.
        clear();
        invalidate(MAILS);
      }}
      onClose={onClose}
    >
      <DialogLine icon={AtSign}>
        <Field type="email" required data-autofocus="" aria-label="To" placeholder="To" {...field("to")} />
      </DialogLine>
      <DialogLine icon={PencilLine}>
        <Field aria-label="Subject" placeholder="Subject" {...field("subject")} />
      </DialogLine>
      <DialogLine icon={Text}>
        <TextArea rows={8} aria-label="Letter" placeholder="Letter" {...field("text")} />
      </DialogLine>
    </FormDialog>
  );
}
