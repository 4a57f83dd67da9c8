import type { MentionSource } from "../mentions";
import type { KnownChannel, Skin } from "../record";
import type { OnSend } from "./send-draft";

export interface MessageComposerProps extends MentionSource {
  /** Called once for each message. Resolves to the images that could not be uploaded, which then come back. */
  onSend: OnSend;
  /** Called when the user pauses in typing. */
  onTyping: () => void;
  /** Without a connection nothing can be written. */
  connected: boolean;
  channels?: readonly KnownChannel[];
  /** Under which the unsent text is kept; without it, it is not. */
  draftKey?: string;
  skin?: Skin;
  /** Takes the focus when it appears, unless the keyboard or another text field is using it. */
  focusOnOpen?: boolean;
}
