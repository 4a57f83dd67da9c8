import { bridge, listOf, recordOf, takeAnswer, textOf } from "@core";
import { useEffect, useState } from "react";

/** A channel of the user, or the direct messages with a person. */
export interface ListedPlace {
  slug: string;
  name: string;
  /** Null for a channel. */
  personId: string | null;
}

/** The host passes on what the engine has said. */
const parsePlaces = (list: unknown): ListedPlace[] =>
  listOf(list).flatMap((entry) => {
    const { slug: listed, name, peer_id, peer_name } = recordOf(entry);
    const slug = textOf(listed);
    if (!slug) return [];
    return peer_id
      ? { slug, name: textOf(peer_name) ?? textOf(name) ?? "Direct Message", personId: String(peer_id) }
      : { slug, name: textOf(name) ?? slug, personId: null };
  });

const NONE: readonly ListedPlace[] = [];

/** Read once; empty until then, and where the host cannot tell. */
export function useListedPlaces(): readonly ListedPlace[] {
  const [places, setPlaces] = useState(NONE);
  useEffect(() => takeAnswer(bridge()?.getChannels?.(), (list) => setPlaces(parsePlaces(list))), []);
  return places;
}
