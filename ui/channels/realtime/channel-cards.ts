import { perUser } from "@core";
import { useSyncExternalStore } from "react";

/** Notices of a channel that are no messages. They outlast a change of channel, until somebody puts them away. */
export interface ChannelCards<Card> {
  list(slug: string): readonly Card[];
  /** Puts the card last, in place of one with the same key. */
  add(slug: string, card: Card): void;
  /** Changes the first card that `next` gives another record for. */
  change(slug: string, next: (card: Card) => Card): void;
  dismiss(slug: string, key: string): void;
  useCards(slug: string): readonly Card[];
}

const NONE: readonly never[] = [];

export function createChannelCards<Card>(keyOf: (card: Card) => string, max: number): ChannelCards<Card> {
  const listeners = new Set<() => void>();
  const tellAll = () => {
    for (const listener of listeners) listener();
  };
  const bySlug = perUser(new Map<string, readonly Card[]>(), tellAll);

  const list = (slug: string): readonly Card[] => bySlug.get(slug) ?? NONE;
  const publish = (slug: string, cards: readonly Card[]) => {
    if (cards.length) bySlug.set(slug, cards);
    else bySlug.delete(slug);
    tellAll();
  };
  const without = (slug: string, key: string) => list(slug).filter((card) => keyOf(card) !== key);
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };

  return {
    list,
    add: (slug, card) => publish(slug, [...without(slug, keyOf(card)), card].slice(-max)),
    change(slug, next) {
      const cards = list(slug);
      for (const [index, card] of cards.entries()) {
        const changed = next(card);
        if (changed !== card) return publish(slug, cards.with(index, changed));
      }
    },
    dismiss(slug, key) {
      const left = without(slug, key);
      if (left.length < list(slug).length) publish(slug, left);
    },
    useCards: (slug) => useSyncExternalStore(subscribe, () => list(slug)),
  };
}
