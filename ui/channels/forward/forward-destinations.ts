/*
 * Turns the channel and direct message lists, whose shape is not relied on, into one list of
 * places a message can go to, and narrows that list by a search text. The loader fetches both
 * lists side by side, wraps each under the key that its reader expects, and joins the results.
 * Reading and searching need nothing but their arguments, so they run without a server.
 */
import { fetchShared } from "@core";
import { z } from "zod";
import { CHANNELS, DIRECT_MESSAGES } from "../record";

/**
 * A name of the wrong type becomes null instead of failing, so that it does not cost the whole
 * entry.
 */
const text = z.string().nullish().catch(null);
const entry = z.object({
  id: z.string(),
  slug: z.string(),
  name: text,
  is_private: z.unknown().optional(),
  /** Only 0 means that the user has not joined. */
  is_member: z.unknown().optional(),
  peer_id: text,
  peer_name: text,
});
/**
 * Each entry is parsed by itself: one without a string id or slug is left out, and the others
 * stay.
 */
const entries = z.array(z.unknown()).transform((list) => list.flatMap((value) => entry.safeParse(value).data ?? []));

export interface ForwardDestination {
  slug: string;
  name: string;
  isPrivate: boolean;
  isDm: boolean;
  /** Decides on the colour of a person. */
  id: string;
}

/** Nobody can send to a channel that they have not joined. */
export const channelDestinations = (answer: unknown): ForwardDestination[] =>
  (z.object({ channels: entries }).safeParse(answer).data?.channels ?? [])
    .filter(({ is_member }) => is_member !== 0)
    .map(({ id, slug, name, is_private }) => ({
      id,
      slug,
      name: name || slug,
      isPrivate: Boolean(is_private),
      isDm: false,
    }));

export const dmDestinations = (answer: unknown): ForwardDestination[] =>
  (z.object({ dms: entries }).safeParse(answer).data?.dms ?? []).map(({ id, slug, name, peer_id, peer_name }) => ({
    id: peer_id || id,
    slug,
    name: peer_name || name || "Direct Message",
    isPrivate: false,
    isDm: true,
  }));

/** Channels, then people. A list that cannot be read contributes nothing. */
export async function loadForwardDestinations(): Promise<ForwardDestination[]> {
  // The catch sits on each query, not on the pair, so that one failing list leaves the other
  // usable.
  const [channels, dms] = await Promise.all(
    [CHANNELS, DIRECT_MESSAGES].map((query) => fetchShared(query, "all").catch(() => [])),
  );
  return [...channelDestinations({ channels }), ...dmDestinations({ dms })];
}

/**
 * An empty or blank query matches every destination, because every string includes the empty one.
 */
export function findDestinations(destinations: readonly ForwardDestination[], query: string): ForwardDestination[] {
  const wanted = query.trim().toLowerCase();
  return destinations.filter(({ name, slug }) => [name, slug].some((words) => words.toLowerCase().includes(wanted)));
}
