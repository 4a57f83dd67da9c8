import { bridge, perUser } from "@core";
import { parseChannelFrame } from "./channel-frames";

/** Whoever has sent pictures and wants to hear of them, whatever channel is on screen by then. */
const waiting = perUser(new Map<string, (refused: readonly number[]) => void>());
let listens = false;

function listen(): void {
  const subscribe = bridge()?.onChannelEvent;
  if (listens || !subscribe) return;
  listens = true;
  subscribe((event) => {
    if (!waiting.has(event.clientRequestId ?? "")) return;
    const frame = parseChannelFrame(event);
    if (frame?.type !== "pictures_refused" && frame?.type !== "command_ack") return;
    const tell = waiting.get(String(frame.clientRequestId));
    waiting.delete(String(frame.clientRequestId));
    tell?.(frame.type === "pictures_refused" ? frame.pictures : []);
  });
}

/** Which pictures of a message the engine did not take, by their places. Resolves when the engine has answered. */
export function refusedPictures(clientRequestId: string): Promise<readonly number[]> {
  listen();
  return new Promise((resolve) => waiting.set(clientRequestId, resolve));
}
