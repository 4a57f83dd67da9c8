import { launchStore, perUser } from "@core";
import { z } from "zod";
import { CHANNEL_TAB_KEYS } from "../top-bar/channel-tabs";

const placeLeft = z.object({
  tab: z.enum(CHANNEL_TAB_KEYS),
  /** The thread that stood open beside the messages. */
  threadRootId: z.string().nullable(),
});

/** Where in a channel somebody was when they turned to something else. */
export type PlaceLeft = z.infer<typeof placeLeft>;

const left = perUser(new Map<string, PlaceLeft>());

/** The last one is also kept for the page that takes the place of this one. */
const KEY = "qor:placeInChannel";
const lastPlace = placeLeft.extend({ slug: z.string() });

function placeBeforeReload(slug: string): PlaceLeft | null {
  try {
    const last = lastPlace.parse(JSON.parse(launchStore.get(KEY) ?? ""));
    return last.slug === slug ? last : null;
  } catch {
    return null;
  }
}

export function placeLeftIn(slug: string): Partial<PlaceLeft> {
  const { tab, threadRootId } = left.get(slug) ?? placeBeforeReload(slug) ?? {};
  return { tab, threadRootId };
}

export function notePlaceIn(slug: string, place: PlaceLeft): void {
  left.set(slug, place);
  launchStore.set(KEY, JSON.stringify({ slug, ...place }));
}
