import { bridge, onUserAuthCleared } from "@core";
import { applyFrame } from "./apply-frame";
import { parseChannelFrame } from "./channel-frames";
import { type ChannelSocketState, INITIAL_CHANNEL_STATE } from "./channel-socket-state";

type Presence = Pick<ChannelSocketState, "connectionCount" | "onlineUsers" | "reachabilityEnabled">;

/**
 * Who is there is told when a channel's socket opens and when somebody comes or goes. The host opens the sockets long
 * before a channel is looked at, so the last word of each channel is kept here for its screen.
 */
const lastKnown = new Map<string, ChannelSocketState>();
let follows = false;

export function followChannelPresence(): void {
  const subscribe = bridge()?.onChannelEvent;
  if (follows || !subscribe) return;
  follows = true;
  onUserAuthCleared(() => lastKnown.clear());
  subscribe((event) => {
    if (event.type !== "connected" && event.type !== "presence") return;
    const frame = parseChannelFrame(event);
    const known = lastKnown.get(event.slug) ?? INITIAL_CHANNEL_STATE;
    if (frame) lastKnown.set(event.slug, { ...known, ...applyFrame(known, frame) });
  });
}

/** Whether the channel had a connection since the page began, now or earlier. */
export const hasBeenConnected = (slug: string): boolean => lastKnown.has(slug);

export function lastKnownPresence(slug: string): Presence {
  const { connectionCount, onlineUsers, reachabilityEnabled } = lastKnown.get(slug) ?? INITIAL_CHANNEL_STATE;
  return { connectionCount, onlineUsers, reachabilityEnabled };
}
