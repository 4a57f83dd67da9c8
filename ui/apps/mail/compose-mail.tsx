import { DialogLine, Field, FormDialog, invalidate, TextArea } from "@core";
import { AtSign, PencilLine, Text } from "lucide-react";
import { useState } from "react";
import { type Draft, MAILS, sendMail } from "./mail-rest";

const EMPTY: Draft = { to: "", subject: "", text: "" };

/** A letter to another mailbox of the team. */
export function ComposeMail({ from, onClose }: { from: string; onClose: () => void }) {
  const [draft, setDraft] = useState(EMPTY);
  const field = (key: keyof Draft, label: string) => ({
    "aria-label": label,
    placeholder: label,
    value: draft[key],
    onChange: (event: React.ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setDraft({ ...draft, [key]: event.target.value }),
  });
  return (
    <FormDialog
      icon={PencilLine}
      title="New letter"
      submitLabel="Send"
      busyLabel="Sending..."
      check={() => (draft.to.trim() ? null : "Whom is it for?")}
      send={() => sendMail(from, draft)}
      onDone={() => invalidate(MAILS)}
      onClose={onClose}
    >
      <DialogLine icon={AtSign}>
        <Field type="email" required data-autofocus="" {...field("to", "To")} />
      </DialogLine>
      <DialogLine icon={PencilLine}>
        <Field {...field("subject", "Subject")} />
      </DialogLine>
      <DialogLine icon={Text}>
        <TextArea rows={8} {...field("text", "Letter")} />
      </DialogLine>
    </FormDialog>
  );
}
