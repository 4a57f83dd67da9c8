import { useLatest, writeOn } from "@core";
import { type RefObject, useLayoutEffect, useRef, useState } from "react";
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
  row: RefObject<HTMLElement | null>,
): MessageEdit {
  const name = editName(channelSlug, id);
  // Its files stand below the box, and stay.
  const written = withoutAttachmentTokens(content).trim();
  const files = attachmentTokensOf(content);
  const [draft, setDraft] = useState(() => (onEdit ? unsentText(name) : null));
  const [isBack, setBack] = useState(true);
  /** Changes on their way: until they have arrived `written` is not what others will read. */
  const unanswered = useRef(0);
  const start = () => {
    setBack(false);
    setDraft((open) => open ?? written);
  };
  const change = (text: string | null) => {
    setDraft(text);
    keepUnsentText(name, text === written ? null : text);
  };
  /** On the row itself, what is typed next would be taken for its keys. */
  const goOn = () => {
    if (!writeOn(row.current)) row.current?.focus({ preventScroll: true });
  };
  const save = async () => {
    const text = draft?.trim() ?? "";
    setDraft(null);
    setBack(true);
    goOn();
    const next = [text, files].filter(Boolean).join("\n");
    if (!next || (text === written && !unanswered.current) || !onEdit) return keepUnsentText(name, null);
    unanswered.current++;
    const isMade = await onEdit(id, next).finally(() => void unanswered.current--);
    // Until the change has arrived the text must not be lost, nor what was written since.
    if (!isMade) setDraft((newer) => newer ?? text);
    else if (unsentText(name)?.trim() === text) keepUnsentText(name, null);
  };
  const cancel = () => {
    change(null);
    goOn();
  };
  const arrived = useLatest(() => {
    if (draft?.trim() !== written) return;
    if (row.current?.querySelector(".msg-editor")?.contains(document.activeElement)) goOn();
    change(null);
  });
  // A change may arrive after it was given up, or after its author had left: its box is back by then.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what arrives closes the box, not what is typed
  useLayoutEffect(() => arrived.current(), [written]);
  return { draft, isBack, change, start, save, cancel };
}
