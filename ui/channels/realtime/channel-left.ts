import { bridge, fetchWithTimeout, safePath } from "@core";
import { forgetViewedChannel } from "../../agents";
import { giveBackStranded } from "./stranded-messages";

/**
 * The user is no longer in this channel: tells the pages' lists, then the host, which closes its socket. The engine has
 * done its part by then, so a host that does not answer makes it no failure.
 */
export async function tellChannelLeft(slug: string): Promise<void> {
  forgetViewedChannel(slug);
  // Whoever has left a channel that is still listed finds their words there.
  void giveBackStranded(slug, false);
  window.dispatchEvent(new CustomEvent("qor:channel-left", { detail: { slug } }));
  const ignore = () => undefined;
  await bridge()?.leaveChannel?.(slug).catch(ignore);
  await bridge()?.refreshChannels?.().catch(ignore);
}

/** True when the user is out of the channel. The lists and the host then know of it, too. */
export async function leaveChannelMembership(slug: string, userId: string): Promise<boolean> {
  const path = safePath`/api/channels/${slug}/members/${userId}`;
  const left = await fetchWithTimeout(path, { method: "DELETE" }).then(
    ({ ok }) => ok,
    () => false,
  );
  if (left) await tellChannelLeft(slug);
  return left;
}
