import { useEffect } from "react";
import { windowStore } from "../session";
import { useLatest } from "../use-latest";
import type { PlaceFields, PlaceKind } from "./place";
import { PLACES } from "./place-table";

/** Shows a place. False when the screen cannot do so yet: the place then waits on. */
type TakePlace<Kind extends PlaceKind> = (place: PlaceFields[Kind]) => unknown;

const takers = new Map<PlaceKind, number>();
const countTaker = (kind: PlaceKind, by: 1 | -1) => takers.set(kind, (takers.get(kind) ?? 0) + by);

/** Whether a screen that shows such places is open, and hears at once of what is opened. */
export const hasTaker = (kind: PlaceKind): boolean => (takers.get(kind) ?? 0) > 0;

const keysOf = (kind: PlaceKind) => PLACES[kind].handOff?.keys ?? [];
const found = (kind: PlaceKind) => PLACES[kind].handOff?.find(keysOf(kind).map((key) => windowStore.get(key))) ?? null;

/** Word of a place that waits for its screen. */
export function waitingPlace<Kind extends PlaceKind>(kind: Kind): PlaceFields[Kind] | null {
  const word = found(kind);
  return word === null ? null : (PLACES[kind].handOff?.parse(word) ?? null);
}

/** Leaves word of a place. False when the window's storage refuses. */
export function keepPlace<Kind extends PlaceKind>(kind: Kind, place: PlaceFields[Kind]): boolean {
  const values = PLACES[kind].handOff?.put(place) ?? [];
  return keysOf(kind).every((key, at) => windowStore.set(key, values[at]));
}

function forget(kind: PlaceKind): void {
  for (const key of keysOf(kind)) windowStore.set(key, null);
}

/** The place that waits, which only the first to ask gets. */
export function takePlace<Kind extends PlaceKind>(kind: Kind): PlaceFields[Kind] | null {
  const place = waitingPlace(kind);
  // A direct message waits as a channel, which is not this one's to forget.
  if (found(kind) !== null) forget(kind);
  return place;
}

/** Takes the place that waits, and from then on each that is opened. Gives the way to stop. */
function takePlaces<Kind extends PlaceKind>(kind: Kind, take: TakePlace<Kind>): () => void {
  const { handOff } = PLACES[kind];
  if (!handOff) return () => {};
  const show = (place: PlaceFields[Kind] | null) => {
    if (place && take(place) === false) keepPlace(kind, place);
  };
  const onOpen = (event: Event) => {
    const left = takePlace(kind);
    forget(kind);
    show(handOff.parse(event instanceof CustomEvent ? event.detail : null) ?? left);
  };
  countTaker(kind, 1);
  window.addEventListener(handOff.event, onOpen);
  show(takePlace(kind));
  return () => {
    countTaker(kind, -1);
    window.removeEventListener(handOff.event, onOpen);
  };
}

/**
 * For the screen that shows this kind of place: it gets the one that was opened before it was there, and each that is
 * opened from now on, once. What it could not show yet comes again when `awaited` changes.
 */
export function usePlaceTaker<Kind extends PlaceKind>(
  kind: Kind,
  take: TakePlace<Kind> | null,
  awaited?: unknown,
): void {
  const latest = useLatest(take);
  const isListening = take !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has changed is not looked at here
  useEffect(
    () => (isListening ? takePlaces(kind, (place) => latest.current?.(place)) : undefined),
    [kind, isListening, awaited],
  );
}
