import { perUser } from "@core";
import type { ChannelEvent } from "@shared/bridge";
import { parseChannelFrame } from "./channel-frames";
import { discardSend } from "./discarded-sends";
import { tellOfRefused } from "./refused-elsewhere";

/** Whoever has sent pictures and wants to hear of them, whatever channel is on screen by then. */
const waiting = perUser(new Map<string, (refused: readonly number[]) => void>());

export function tellOfPictures(event: ChannelEvent): void {
  const key = event.clientRequestId ?? "";
  const tell = waiting.get(key);
  const frame = tell || event.type === "pictures_refused" ? parseChannelFrame(event) : null;
  if (frame?.type !== "pictures_refused" && frame?.type !== "command_ack") return;
  waiting.delete(key);
  tell?.(frame.type === "pictures_refused" ? frame.pictures : []);
  if (frame.type !== "pictures_refused") return;
  if (tell) discardSend(event.slug, frame.keptAs);
  // Whoever sent them is gone since a reload or restart.
  else tellOfRefused({ slug: event.slug, type: "command_ack", clientRequestId: frame.keptAs, applied: false });
}

/** Which pictures of a message the engine did not take, by their places. Resolves when the engine has answered. */
export function refusedPictures(clientRequestId: string): Promise<readonly number[]> {
  return new Promise((resolve) => waiting.set(clientRequestId, resolve));
}
