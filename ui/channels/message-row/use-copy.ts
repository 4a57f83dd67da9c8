import { buildMessageAnchor, stripControlChars } from "@core";
import type { ChannelMessage } from "../record";
import { useBrief } from "../thread/use-brief";

export type Copied = "link" | "text";

const COPIED_MS = 1_500;

export function useCopy(message: ChannelMessage, channelSlug: string, isSent: boolean) {
  const [copied, showCopied] = useBrief<Copied>(COPIED_MS);
  const copy = (kind: Copied, text: string) => {
    // A clipboard that refuses leaves everything as it was.
    navigator.clipboard?.writeText(text).then(
      () => showCopied(kind),
      () => undefined,
    );
  };
  return {
    copied,
    copyLink: () => isSent && copy("link", buildMessageAnchor(channelSlug, message.id)),
    copyText: () => copy("text", stripControlChars(message.content)),
  };
}
