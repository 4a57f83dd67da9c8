let activeChannelSlug: string | null = null;

/** The channel that the pages last reported as shown. */
export const getActiveChannel = () => activeChannelSlug;

export function setActiveChannel(slug: string | null): void {
  activeChannelSlug = slug || null;
}
