import type { ChannelEvent } from "@shared/bridge";
import { bridge } from "./bridge";
import { onUserAuthCleared } from "./user-auth";

const early: ChannelEvent[] = [];
let stop: (() => void) | undefined;

/** Some things the host says only once, maybe before the code of the channels has been fetched. They are kept for it. */
export function keepEarlyChannelEvents(): void {
  stop = bridge()?.onChannelEvent?.((event) => early.push(event));
  onUserAuthCleared(() => early.splice(0));
}

/** For whoever listens from now on. */
export function takeEarlyChannelEvents(): ChannelEvent[] {
  stop?.();
  return early.splice(0);
}
