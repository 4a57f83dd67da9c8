import { Button, Dialog, Field, keepComposedEnter, Labelled, useLayerClose } from "@core";
import { useState } from "react";
import { validateLinkUrl } from "./link";
import "./formatting.css";

export interface AddLinkDialogProps {
  initialText: string;
  onSave: (label: string, url: string) => void;
  onClose: () => void;
}

export const AddLinkDialog = ({ onClose, ...form }: AddLinkDialogProps) => (
  <Dialog title="Add link" onClose={onClose}>
    <LinkForm {...form} />
  </Dialog>
);

function LinkForm({ initialText, onSave }: Omit<AddLinkDialogProps, "onClose">) {
  const { close } = useLayerClose();
  const [label, setLabel] = useState(initialText);
  const [link, setLink] = useState("");
  const checked = validateLinkUrl(link);
  const reason = link.trim() && !checked.ok ? checked.reason : undefined;
  const cancel = () => close(true);
  return (
    <form
      onKeyDown={keepComposedEnter}
      onSubmit={(event) => {
        event.preventDefault();
        event.stopPropagation();
        if (checked.ok) onSave(label, checked.url);
      }}
    >
      <div className="link-fields">
        <Labelled label="Text">
          <Field
            value={label}
            data-autofocus={initialText ? undefined : ""}
            onChange={(event) => setLabel(event.target.value)}
          />
        </Labelled>
        <Labelled label="Link" error={reason}>
          <Field
            value={link}
            inputMode="url"
            placeholder="https://"
            autoComplete="off"
            spellCheck={false}
            data-autofocus={initialText ? "" : undefined}
            onChange={(event) => setLink(event.target.value)}
          />
        </Labelled>
      </div>
      <div className="dialog-acts">
        <Button onClick={cancel}>Cancel</Button>
        <Button kind="primary" type="submit" disabled={!checked.ok}>
          Save
        </Button>
      </div>
    </form>
  );
}
