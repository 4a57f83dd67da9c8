import { useState } from "react";
import type { MessageRowHandlers } from "../list/row-handlers";
import type { ChannelMessage } from "../record";

export interface MessageEdit {
  /** Null while the message is not being changed. */
  draft: string | null;
  change: (text: string) => void;
  start: () => void;
  save: () => void;
  cancel: () => void;
}

export function useMessageEdit({ id, content }: ChannelMessage, onEdit: MessageRowHandlers["onEdit"]): MessageEdit {
  const [draft, setDraft] = useState<string | null>(null);
  const save = async () => {
    const text = draft?.trim();
    setDraft(null);
    if (!text || text === content || !onEdit) return;
    const isSent = await onEdit(id, text);
    // Without a connection nothing was changed: the text must not be lost.
    if (!isSent) setDraft((newer) => newer ?? text);
  };
  return { draft, change: setDraft, start: () => setDraft(content), save, cancel: () => setDraft(null) };
}
