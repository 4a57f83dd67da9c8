import { listenerSet } from "../listener-set";
import { afterSessionLoad, canActAsAdmin, goTo, windowStore } from "../session";
import { openedConversationId } from "../stores";
import type { Place, PlaceKind, PlaceOf } from "./place";
import { PLACE_LINKS, PLACES } from "./place-table";
import { hasTaker, keepPlace } from "./take-place";

const KEYS = new Set(Object.values(PLACES).flatMap(({ handOff }) => handOff?.keys ?? []));

/**
 * Leaves word for the screen that is to show the place, once it is there. What waited before is forgotten: the user ends
 * where they asked to go last. False when the window's storage refuses.
 */
export function leavePlace<Kind extends PlaceKind>(place: PlaceOf<Kind>): boolean {
  for (const key of KEYS) windowStore.set(key, null);
  return keepPlace(place.kind, place);
}

const left = listenerSet();

/** For what lies over the screens: another place comes into view, be it on the same screen. */
export function onPlaceLeft(listener: () => void): () => void {
  const stop = left.add(listener);
  window.addEventListener("hashchange", listener);
  return () => {
    stop();
    window.removeEventListener("hashchange", listener);
  };
}

function open<Kind extends PlaceKind>(place: PlaceOf<Kind>): boolean {
  const { handOff } = PLACES[place.kind];
  const address = placeAddress(place);
  if (address === null) return false;
  if (address !== undefined) {
    if (!leavePlace(place) && !hasTaker(place.kind)) return false;
    goTo(address);
    left.tell();
  }
  if (handOff) {
    const { kind: _, ...fields } = place;
    const detail = handOff.detail ? handOff.detail(place) : fields;
    window.dispatchEvent(new CustomEvent(handOff.event, { detail }));
  }
  return true;
}

let openElsewhere: ((place: object) => boolean) | null = null;

/** For a window without screens of its own: what is opened in it goes to one that has them. */
export function openPlacesElsewhere(open: (place: object) => boolean): void {
  openElsewhere = open;
}

/** Another window of the same user may have written it. */
export const isPlace = (value: unknown): value is Place =>
  typeof value === "object" && value !== null && "kind" in value && Object.hasOwn(PLACES, String(value.kind));

/**
 * Opens a place from anywhere: from the chat screen or any other, in both looks, and also while the session still loads.
 * False when this user has no such place, or it could not be left for its screen.
 */
export function openPlace<Kind extends PlaceKind>(place: PlaceOf<Kind>): boolean {
  if (openElsewhere) return openElsewhere(place);
  let isOpened = true;
  afterSessionLoad(() => {
    isOpened = open(place);
  });
  return isOpened;
}

/** For a link in the page. Null where this user has no such screen, nothing for what opens over any screen. */
export const placeAddress = <Kind extends PlaceKind>(
  place: PlaceOf<Kind>,
  isAdmin = canActAsAdmin(),
): string | null | undefined => PLACES[place.kind].address(place, isAdmin);

/** The `qor://` form. */
export const placeLink = <Kind extends keyof typeof PLACE_LINKS>(place: PlaceOf<Kind>): string =>
  PLACE_LINKS[place.kind](place);

/** A new conversation with the agent: no conversation has this id. */
export const agentChat = (slug: string): PlaceOf<"conversation"> => ({
  kind: "conversation",
  slug,
  conversationId: openedConversationId(),
});
