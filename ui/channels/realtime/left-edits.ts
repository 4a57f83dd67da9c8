import { onUserAuthCleared, openPlace, showToast } from "@core";
import type { ChannelCommand, ChannelEvent } from "@shared/bridge";
import { timeToSend } from "@shared/message-length";
import { draftPreview, editName, unsentText } from "../drafts";
import { openChannel } from "./channel-on-screen";
import { SEND_CONFIRM_TIMEOUT_MS } from "./message-sends";
import { createTimers } from "./timers";

const timers = createTimers();
onUserAuthCleared(timers.clear);

/** The author of a change has gone on to another channel before the engine had it. Its text waits in the message's box. */
export function followLeftEdit(slug: string, change: ChannelCommand): void {
  const name = editName(slug, String(change["messageId"]));
  timers.start(name, SEND_CONFIRM_TIMEOUT_MS + timeToSend(change), () => {
    const text = unsentText(name);
    if (text === null || openChannel() === slug) return;
    showToast(`Your change “${draftPreview(text, 40)}” may not have been saved.`, {
      tone: "danger",
      action: { label: "Show", run: () => openPlace({ kind: "channel", slug }) },
    });
  });
}

export function settleLeftEdit({ type, slug, messageId }: ChannelEvent): void {
  if (type === "message_edited") timers.cancel(editName(slug, String(messageId)));
}
