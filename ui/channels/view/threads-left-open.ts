import { perUser } from "@core";

const leftOpen = perUser(new Map<string, string>());

/** The thread that stood open when the channel was last on screen. */
export const threadLeftOpenIn = (slug: string): string | null => leftOpen.get(slug) ?? null;

export function noteOpenThread(slug: string, rootId: string | undefined): void {
  if (rootId) leftOpen.set(slug, rootId);
  else leftOpen.delete(slug);
}
