import { recordOf, textOf, windowStore } from "@core";
import type { ChannelJump } from "./shell-view";

export interface ChannelLink extends ChannelJump {
  slug: string;
}

const KEYS = ["qor:pendingChannel", "qor:pendingMessage", "qor:pendingThread"] as const;

/** The channel that waits to be opened, which only the first to ask gets. */
export function takeChannelLink(): ChannelLink | null {
  const [slug, messageId, threadRootId] = KEYS.map((key) => windowStore.get(key));
  for (const key of KEYS) windowStore.set(key, null);
  return slug ? { slug, messageId, threadRootId } : null;
}

/** The channel that an event asks for. What was left for a shell that was not there yet is the same request. */
export function readChannelRequest(detail: unknown): ChannelLink | null {
  takeChannelLink();
  const { slug, messageId, threadRootId } = recordOf(detail);
  const wanted = textOf(slug);
  return wanted ? { slug: wanted, messageId: textOf(messageId), threadRootId: textOf(threadRootId) } : null;
}
