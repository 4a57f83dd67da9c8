import { useState } from "react";
import { editName, keepUnsentText, unsentText } from "../drafts";
import type { MessageRowHandlers } from "../list/row-handlers";
import { attachmentTokensOf, type ChannelMessage, withoutAttachmentTokens } from "../record";

export interface MessageEdit {
  /** Null while the message is not being changed. */
  draft: string | null;
  /** Its box comes back by itself with what could not be saved: whoever writes something else by then goes on there. */
  isBack: boolean;
  change: (text: string) => void;
  start: () => void;
  save: () => void;
  cancel: () => void;
}

/** A change that was begun is still open when the user comes back to the channel. */
export function useMessageEdit(
  channelSlug: string,
  { id, content }: ChannelMessage,
  onEdit: MessageRowHandlers["onEdit"],
  onEnd: () => void,
): MessageEdit {
  const name = editName(channelSlug, id);
  // Its files stand below the box, and stay.
  const written = withoutAttachmentTokens(content).trim();
  const files = attachmentTokensOf(content);
  const [draft, setDraft] = useState(() => {
    const left = onEdit ? unsentText(name) : null;
    // It was saved, and has arrived since the user left.
    return left?.trim() === written ? null : left;
  });
  const [isBack, setBack] = useState(true);
  const start = () => {
    setBack(false);
    setDraft((open) => open ?? written);
  };
  const change = (text: string | null) => {
    setDraft(text);
    keepUnsentText(name, text === written ? null : text);
  };
  const save = async () => {
    const text = draft?.trim() ?? "";
    setDraft(null);
    setBack(true);
    onEnd();
    const next = [text, files].filter(Boolean).join("\n");
    if (!next || text === written || !onEdit) return keepUnsentText(name, null);
    // Until the change has arrived the text must not be lost.
    if (await onEdit(id, next)) keepUnsentText(name, null);
    else setDraft((newer) => newer ?? text);
  };
  const cancel = () => {
    change(null);
    onEnd();
  };
  return { draft, isBack, change, start, save, cancel };
}
