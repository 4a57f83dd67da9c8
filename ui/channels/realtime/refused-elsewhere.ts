import { bridge, openPlace, showToast } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { draftPreview } from "../drafts";
import { channelOnScreen } from "./channel-on-screen";
import { giveBackReply } from "./lost-replies";

/** By then whoever sent it from another screen has taken it back, and tells of it there. */
const SETTLED_MS = 1_000;

/** Tells of a message that the engine refuses after its author has gone on to another screen; in its channel its row does. */
export function tellOfRefused({ type, slug, clientRequestId, applied }: ChannelEvent): void {
  if (type !== "command_ack" || applied !== false || channelOnScreen() === slug) return;
  setTimeout(async () => {
    const unsent = await bridge()
      ?.getUnsentMessages?.(slug)
      .catch(() => []);
    const message = unsent?.find((one) => one.clientRequestId === clientRequestId && one.refused);
    if (!message || channelOnScreen() === slug || (await giveBackReply(slug, message.clientRequestId))) return;
    const words = draftPreview(message.content, 40);
    const outcome = message.isUnanswered ? "may not have been sent" : "was not sent";
    showToast(`${words ? `“${words}”` : "A message"} ${outcome}.`, {
      tone: "danger",
      action: { label: "Show", run: () => openPlace({ kind: "channel", slug }) },
    });
  }, SETTLED_MS);
}
