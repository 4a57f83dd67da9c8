/*
 * Lists a channel's pinned cards as a row of chips and shows the chosen one in a panel below. Pins
 * are loaded by slug and version, then buildPinnedCards turns them into cards with help from the
 * messages on screen. Only the id of the open card is state; the card itself is looked up in each
 * render. Jumping and unpinning go to the parent's handlers and close the panel.
 */
import { Button, Icon, IconButton, useLoaded, useWindowEvents } from "@core";
import { Pin, PinOff, X } from "lucide-react";
import { type KeyboardEvent, useEffect, useMemo, useState } from "react";
import { BlockKitView } from "../blocks";
import type { ChannelMessage } from "../record";
import { type ChannelPin, fetchPins } from "./pin";
import { buildPinnedCards } from "./pinned-cards";
import "./pins.css";

/**
 * One constant array, so that its identity stays the same between renders. A new [] each time
 * would make the memo of the cards below compute again on every render without pins.
 */
const NO_PINS: ChannelPin[] = [];

export interface PinnedCardsBarProps {
  slug: string;
  /** Another number reads the pins again. */
  version: number;
  /**
   * Looked into for the metadata of pins that arrive without it.
   */
  messages: readonly ChannelMessage[];
  onJump: (messageId: string) => void;
  /** Absent for those who are no members. */
  onUnpin?: (messageId: string) => unknown;
}

/**
 * A failed read counts as no pins, which hides the bar instead of showing an error.
 */
const loadPins = ({ slug }: { slug: string }, signal: AbortSignal) => fetchPins(slug, signal).catch(() => NO_PINS);

/** The pins of a channel. Others change them without a word, so each return to the window reads them again. */
function usePins(slug: string, version: number): ChannelPin[] {
  // The version is part of the key though loadPins ignores it: after a pin is added or removed,
  // the raised number alone causes a new read.
  const { value = NO_PINS, reload } = useLoaded({ slug, version }, loadPins, { owner: slug });
  useWindowEvents({ focus: () => void reload({ quiet: true }) });
  return value;
}

/** Pinned messages with structured content, each opened by its own button. */
export function PinnedCardsBar({ slug, version, messages, onJump, onUnpin }: PinnedCardsBarProps) {
  const pins = usePins(slug, version);
  // Depends on the messages as well, because a pin without metadata can become a card once its
  // message has been loaded.
  const cards = useMemo(
    () => buildPinnedCards(pins, (id) => messages.find((message) => message.id === id)?.metadata),
    [pins, messages],
  );
  const [openId, setOpenId] = useState<string | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another channel has other cards
  useEffect(() => setOpenId(null), [slug]);
  // Must stay below the hooks above, since React needs the same hooks to run in each render, with
  // or without cards.
  if (cards.length === 0) return null;

  // Found by id in the current cards, so the panel disappears when a reread no longer contains its
  // pin.
  const open = cards.find(({ id }) => id === openId);
  const close = () => setOpenId(null);
  // Wraps a handler for the open card: the act is started with the card's id, its result is not
  // awaited, and the panel closes right away.
  const closing = (act: (messageId: string) => unknown) => () => {
    if (open) void act(open.id);
    close();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Escape is taken only while a card is open, and then kept from handlers further up; otherwise
    // it passes through untouched.
    if (event.key !== "Escape" || !open) return;
    event.stopPropagation();
    close();
  };
  return (
    <section className="pinned-cards" aria-label="Pinned cards" onKeyDown={onKeyDown}>
      <span className="mark">
        <Icon icon={Pin} size="sm" />
      </span>
      <span className="meta">Pinned</span>
      <div className="pinned-chips">
        {cards.map(({ id, title }) => (
          <button
            key={id}
            type="button"
            className="chip"
            title={title}
            aria-expanded={id === openId}
            onClick={() => setOpenId(id === openId ? null : id)}
          >
            <Icon icon={Pin} size="sm" />
            <span className="cut">{title}</span>
          </button>
        ))}
      </div>
      {open && (
        <div role="dialog" aria-label={open.title} className="pinned-card">
          <header className="pane-head">
            <h3 className="grow cut strong">{open.title}</h3>
            <Button kind="quiet" small onClick={closing(onJump)}>
              Jump to message
            </Button>
            {onUnpin && <IconButton icon={PinOff} label="Unpin" onClick={closing(onUnpin)} />}
            <IconButton icon={X} label="Close" onClick={close} />
          </header>
          <div className="scroll">
            <BlockKitView blocks={open.blocks} />
          </div>
        </div>
      )}
    </section>
  );
}
