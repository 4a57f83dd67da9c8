/*
 * Arranges the composer for the classic look; the parts share one Composer object, and no state is
 * held here.
 */
import { FileChooser, IconButton } from "@core";
import { Paperclip, SendHorizontal } from "lucide-react";
import { AttachedImages } from "./attached-images";
import { ComposerFrame } from "./composer-frame";
import { MessageBox } from "./message-box";
import { SendButton } from "./send-button";
import type { Composer } from "./use-composer";

/**
 * The paperclip and the FileChooser meet in composer.fileInput: the button clicks that input, and
 * the chosen files go to composer.attach.
 */
export const ClassicComposer = ({ composer }: { composer: Composer }) => (
  <ComposerFrame composer={composer} className="bare">
    <AttachedImages composer={composer} />
    <IconButton
      icon={Paperclip}
      label="Attach image"
      disabled={!composer.connected}
      onClick={() => composer.fileInput.current?.click()}
    />
    <MessageBox composer={composer} />
    <SendButton composer={composer} icon={SendHorizontal} />
    <FileChooser chooser={composer.fileInput} accept="image/*" multiple onChoose={composer.attach} />
  </ComposerFrame>
);
