import { listenerSet, perUser } from "@core";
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
  const changes = listenerSet();
  const bySlug = perUser(new Map<string, readonly Card[]>(), changes.tell);

  const list = (slug: string): readonly Card[] => bySlug.get(slug) ?? NONE;
  const publish = (slug: string, cards: readonly Card[]) => {
    if (cards.length) bySlug.set(slug, cards);
    else bySlug.delete(slug);
    changes.tell();
  };
  const without = (slug: string, key: string) => list(slug).filter((card) => keyOf(card) !== key);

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
    useCards: (slug) => useSyncExternalStore(changes.add, () => list(slug)),
  };
}
