import { markChannelRead } from "../realtime/ws-manager";

let activeChannelSlug: string | null = null;

/** The channel that the pages last reported as shown. */
export const getActiveChannel = () => activeChannelSlug;

export function setActiveChannel(slug: string | null | undefined): void {
  activeChannelSlug = slug || null;
  if (slug) markChannelRead(slug);
}
