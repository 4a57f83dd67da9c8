/*
 * Keeps what the user asks and works out the rows from it on each render. The cleaned words go to
 * the message search, and its hits come back into the list together with items, places, agents and
 * recent searches. Changes go through ask, or through type when they come from the field, and
 * remember stores the query before the user leaves.
 */
import { getUserToken, useMyAgents } from "@core";
import { useCallback, useState, useSyncExternalStore } from "react";
import {
  addRecentSearch,
  getActiveSearchChannel,
  loadRecentSearches,
  MIN_PALETTE_MESSAGE_QUERY,
  sanitizeSearchQuery,
  saveRecentSearches,
  subscribeActiveSearchChannel,
  useSearchHitOpener,
} from "../../channels";
import { useListedPlaces } from "./listed-places";
import type { PaletteItem } from "./palette-item";
import { parseScopedQuery, parseScopePrefix } from "./scoped-query";
import { buildPaletteSearchRows, type SearchChip } from "./search-rows";
import { useMessageSearch } from "./use-message-search";

interface Asked {
  query: string;
  /** The channel that is searched alone. */
  scope: string | null;
  chip: SearchChip | null;
}

const NOTHING_ASKED: Asked = { query: "", scope: null, chip: null };

/** What is searched for, and what there is to find. */
export function useSearchState(items: readonly PaletteItem[]) {
  const [asked, setAsked] = useState(NOTHING_ASKED);
  // After a sign-out the stored searches are still those of the user before.
  const isSignedIn = getUserToken() !== null;
  // Read once, when the palette mounts; later changes come through remember.
  const [recent, setRecent] = useState(() => (isSignedIn ? loadRecentSearches() : []));
  const [notice, setNotice] = useState<string | null>(null);
  const contextSlug = useSyncExternalStore(subscribeActiveSearchChannel, getActiveSearchChannel);
  const places = useListedPlaces();
  const openHit = useSearchHitOpener();
  const agents = useMyAgents() ?? [];

  const { query, scope, chip } = asked;
  const words = sanitizeSearchQuery(query);
  // Null calls the message search off. So nothing is requested within a scope, while a channel's
  // name is still being typed, or under a chip such as people that would hide the hits.
  const searchesMessages =
    scope === null &&
    parseScopePrefix(query) === null &&
    words.length >= MIN_PALETTE_MESSAGE_QUERY &&
    (chip === null || chip === "messages");
  const messages = useMessageSearch(searchesMessages ? words : null);
  const rows = buildPaletteSearchRows({
    ...asked,
    items,
    places,
    agents,
    recent,
    contextSlug,
    hits: messages.hits,
    messageAvailability: messages.availability,
  });

  // The notice belongs to the question before, so it goes with any change. Fields that are not
  // named stay: a change of chip keeps words and scope.
  const ask = useCallback((change: Partial<Asked>) => {
    setNotice(null);
    setAsked((before) => ({ ...before, ...change }));
  }, []);

  /** Takes a channel that begins the text as the one to search. */
  const type = (text: string, isComposing: boolean) => {
    const channels = places.filter(({ personId }) => personId === null).map(({ slug }) => slug);
    // With no scope yet, "in:#general pear" becomes the scope general and the query "pear". Once
    // there is a scope, the same text stays as plain words. People's slugs are not accepted as a
    // scope.
    const scoped = isComposing || scope !== null ? null : parseScopedQuery(text, channels);
    ask(scoped ? { scope: scoped.slug, query: scoped.rest } : { query: text });
  };

  const remember = () => {
    // Without a signed-in user nothing is stored, which keeps these words out of the list of the
    // user before.
    if (!isSignedIn || !query.trim()) return;
    const searches = addRecentSearch(recent, query);
    setRecent(searches);
    saveRecentSearches(searches);
  };

  /** Everybody's colour goes by their id, which a found message need not have. */
  const faceIdOf = (name: string) =>
    places.find((place) => place.personId && place.name === name)?.personId ??
    agents.find((agent) => agent.name === name)?.id;

  return { ...asked, contextSlug, faceIdOf, places, rows, messages, notice, setNotice, ask, type, remember, openHit };
}

export type SearchState = ReturnType<typeof useSearchState>;
