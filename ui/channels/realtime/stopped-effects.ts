/*
 * Turns channel frames into cards kept by slug: a frame that parses as stopped effects adds to
 * them, and otherwise an `effect_settled` frame runs the channel's cards through
 * `settleStoppedEffect`.
 */
import { parseStoppedEffects, settleStoppedEffect, stoppedEffectKey } from "../../agents";
import { createChannelCards } from "./channel-cards";

export const STOPPED_EFFECT_CARDS_MAX = 20;

const cards = createChannelCards(stoppedEffectKey, STOPPED_EFFECT_CARDS_MAX);

export function recordStoppedEffects(slug: string, frame: Record<string, unknown>): void {
  const stopped = parseStoppedEffects(frame);
  if (stopped) cards.add(slug, stopped);
  else if (frame.type === "effect_settled") cards.change(slug, (card) => settleStoppedEffect(card, frame));
}

export const dismissStoppedEffects = cards.dismiss;
export const useStoppedEffectCards = cards.useCards;
