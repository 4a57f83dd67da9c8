import { useCallback, useState } from "react";
import type { ChannelMessage } from "../record";
import { setMessagePinned } from "./pin";

type UpdateMessages = (update: (messages: ChannelMessage[]) => ChannelMessage[]) => void;

/** Pins and unpins messages of the channel on screen. `showToast` must stay the same from one render to the next. */
export function usePinActions(slug: string, updateMessages: UpdateMessages, showToast: (text: string) => void) {
  /** Rises with each change, so that what lists the pins reads them again. */
  const [pinsVersion, setPinsVersion] = useState(0);

  const change = useCallback(
    async (messageId: string, isPinned: boolean) => {
      const result = await setMessagePinned(slug, messageId, isPinned);
      if (!result.ok) return showToast(result.error);
      updateMessages((messages) =>
        messages.map((message) => (message.id === messageId ? { ...message, isPinned } : message)),
      );
      setPinsVersion((version) => version + 1);
    },
    [slug, updateMessages, showToast],
  );
  const handlePin = useCallback((messageId: string) => change(messageId, true), [change]);
  const handleUnpin = useCallback((messageId: string) => change(messageId, false), [change]);
  return { handlePin, handleUnpin, pinsVersion };
}
