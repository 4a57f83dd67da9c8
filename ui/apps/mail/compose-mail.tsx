import { DialogLine, Field, FormDialog, invalidate, TextArea, useKeptText } from "@core";
import { AtSign, PencilLine, Text } from "lucide-react";
import { MAILS, sendMail } from "./mail-rest";

/** A letter to another mailbox of the team. It ends with its dialog, but not with the program. */
export function ComposeMail({ from, onClose }: { from: string; onClose: () => void }) {
  const written = {
    to: useKeptText(`letter-to:${from}`),
    subject: useKeptText(`letter-subject:${from}`),
    text: useKeptText(`letter:${from}`),
  };
  const draft = { to: written.to[0], subject: written.subject[0], text: written.text[0] };
  const field = (key: keyof typeof written, label: string) => ({
    "aria-label": label,
    placeholder: label,
    value: draft[key],
    onChange: (event: React.ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => written[key][1](event.target.value),
  });
  const close = () => {
    for (const [, write] of Object.values(written)) write("");
    onClose();
  };
  return (
    <FormDialog
      icon={PencilLine}
      title="New letter"
      submitLabel="Send"
      busyLabel="Sending..."
      check={() => (draft.to.trim() ? null : "Whom is it for?")}
      send={() => sendMail(from, draft)}
      onDone={() => invalidate(MAILS)}
      onClose={close}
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
