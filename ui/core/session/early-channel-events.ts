import type { ChannelEvent } from "@shared/bridge";
import { bridge } from "./bridge";
import { perUser } from "./per-user";

const early = perUser(new Set<ChannelEvent>());
let stop: (() => void) | undefined;

/** Some things the host says only once, maybe before the code of the channels has been fetched. They are kept for it. */
export function keepEarlyChannelEvents(): void {
  stop = bridge()?.onChannelEvent?.((event) => early.add(event));
}

/** For whoever listens from now on. */
export function takeEarlyChannelEvents(): ChannelEvent[] {
  stop?.();
  const events = [...early];
  early.clear();
  return events;
}
