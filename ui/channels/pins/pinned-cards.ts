/*
 * Turns pins into titled cards for those that carry structured blocks, and skips the rest. For
 * each pin buildPinnedCards finds the blocks, and titleOf picks a name from them or from the
 * message text.
 */
import { cutText, sanitizeText } from "@core";
import { type MessageBlock, parseBlockKit } from "../blocks";
import { type MessageMetadata, parseMessageMetadata } from "../record";
import type { ChannelPin } from "./pin";

export const PINNED_CARDS_MAX = 20;

const MAX_CONTENT = 400;
const MAX_TITLE = 80;

/** A pinned message with structured content, which the bar above the messages offers. */
export interface PinnedCard {
  id: string;
  title: string;
  blocks: MessageBlock[];
}

const titleOfBlock = (block: MessageBlock): string | undefined =>
  block.type === "container" || block.type === "table" || block.type === "chart" ? block.title : undefined;

function titleOf(blocks: readonly MessageBlock[], content: string): string {
  const header = blocks.find((block) => block.type === "header");
  // A header names the card wherever it stands among the blocks, ahead of a table's title before
  // it.
  if (header) return header.text;
  const line = sanitizeText(content, MAX_CONTENT)
    .split(/\r?\n/)
    .find((candidate) => candidate.trim());
  // Next comes the first non-empty title of a container, table or chart: a divider followed by a
  // table titled "Q3" gives "Q3". Then the first line that is not blank, cut to MAX_TITLE, and
  // last the fixed text.
  return blocks.map(titleOfBlock).find(Boolean) ?? (cutText((line ?? "").trim(), MAX_TITLE) || "Pinned card");
}

/** `loadedMetadata` gives that of a message on screen, for pins that come without. */
export function buildPinnedCards(
  pins: readonly ChannelPin[],
  loadedMetadata: (messageId: string) => MessageMetadata | undefined,
): PinnedCard[] {
  const cards: PinnedCard[] = [];
  for (const { id, content, metadata } of pins) {
    // The pin's own metadata goes first; the loaded message is asked only when that parses to
    // nothing.
    const blocks = parseBlockKit((parseMessageMetadata(metadata) ?? loadedMetadata(id))?.["blocks"]);
    if (blocks) cards.push({ id, title: titleOf(blocks, content), blocks });
    // Counts cards and not pins, so pins without blocks use up none of the limit.
    if (cards.length === PINNED_CARDS_MAX) break;
  }
  return cards;
}
