import { perUser } from "@core";
import type { ChannelTabKey } from "../top-bar/channel-tabs";

/** Where in a channel somebody was when they turned to something else. */
export interface PlaceLeft {
  tab: ChannelTabKey;
  /** The thread that stood open beside the messages. */
  threadRootId: string | null;
}

const left = perUser(new Map<string, PlaceLeft>());

export const placeLeftIn = (slug: string): Partial<PlaceLeft> => left.get(slug) ?? {};

export const notePlaceIn = (slug: string, place: PlaceLeft): unknown => left.set(slug, place);
