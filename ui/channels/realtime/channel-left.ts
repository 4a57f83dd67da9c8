import { bridge } from "@core";
import { forgetViewedChannel } from "../../agents";

/**
 * The user is no longer in this channel: tells the pages' lists, then the host, which closes its socket. The engine has
 * done its part by then, so a host that does not answer makes it no failure.
 */
export async function tellChannelLeft(slug: string): Promise<void> {
  forgetViewedChannel(slug);
  window.dispatchEvent(new CustomEvent("qor:channel-left", { detail: { slug } }));
  const ignore = () => undefined;
  await bridge()?.leaveChannel?.(slug).catch(ignore);
  await bridge()?.refreshChannels?.().catch(ignore);
}
