/*
 * Passes a press on the button to the file input through a shared ref, then gives the first chosen
 * file to attachFile, whose reports go straight to the caller.
 */
import { FileChooser, IconButton, shownText, showToast } from "@core";
import { Paperclip } from "lucide-react";
import { type RefObject, useRef } from "react";
import { ATTACHMENT_ACCEPT } from "./attachment-file";
import { attachFile, type ChatAttachment } from "./chat-attachment";

export interface AttachFileButtonProps {
  /** Called twice for each file. */
  onFileAttached: (attachment: ChatAttachment) => void;
  /** Where its user goes on writing. */
  box: RefObject<HTMLTextAreaElement | null>;
  disabled?: boolean;
  className?: string;
}

export function AttachFileButton({ onFileAttached, box, disabled, className }: AttachFileButtonProps) {
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <IconButton
        icon={Paperclip}
        label="Attach file"
        tooltip="Attach file (max 1 MB)"
        className={className}
        disabled={disabled}
        onClick={() => chooser.current?.click()}
      />
      <FileChooser
        chooser={chooser}
        accept={ATTACHMENT_ACCEPT}
        onChoose={([file]) => {
          // The focus returns to the message box before reading starts, even when no file was
          // chosen.
          box.current?.focus();
          // attachFile handles a failed upload itself, so a rejection here comes from an earlier
          // step, such as reading the file.
          if (file) attachFile(file, onFileAttached).catch(() => showToast(`Could not read ${shownText(file.name)}`));
        }}
      />
    </>
  );
}
