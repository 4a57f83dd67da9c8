import { createChannelCards } from "./channel-cards";

/** An action that was under way when its agent was stopped. */
export interface StoppedEffect {
  tool: string;
  toolCallId: string | null;
  /** Null until it is known. */
  outcome: "success" | "failure" | null;
}

export interface StoppedEffects {
  /** Empty when unknown. */
  traceId: string;
  agentSlug: string;
  parentId: string | null;
  effects: StoppedEffect[];
}

type Frame = Record<string, unknown>;

const textOr = <T>(value: unknown, other: T): string | T => (typeof value === "string" && value ? value : other);

const isFrame = (value: unknown): value is Frame => typeof value === "object" && value !== null;

export const stoppedEffectKey = ({ traceId, agentSlug, parentId }: StoppedEffects): string =>
  [traceId, agentSlug, parentId ?? ""].join("\0");

export function parseStoppedEffects(frame: Frame): StoppedEffects | null {
  const agentSlug = textOr(frame.agentSlug, null);
  if (frame.type !== "agent_complete" || frame.effects !== "outcome_unknown" || !agentSlug) return null;
  const pending: unknown[] = Array.isArray(frame.pending_effects) ? frame.pending_effects : [];
  const effects = pending.filter(isFrame).flatMap((effect): StoppedEffect[] => {
    const tool = textOr(effect.tool, null);
    return tool ? [{ tool, toolCallId: textOr(effect.tool_call_id, null), outcome: null }] : [];
  });
  if (!effects.length) return null;
  return { traceId: textOr(frame.trace_id, ""), agentSlug, parentId: textOr(frame.parentId, null), effects };
}

/** The same record when the frame settles none of its effects. */
export function settleStoppedEffect(stopped: StoppedEffects, frame: Frame): StoppedEffects {
  const { type, outcome } = frame;
  if (type !== "effect_settled" || (outcome !== "success" && outcome !== "failure")) return stopped;
  const traceId = textOr(frame.trace_id, "");
  if (traceId && stopped.traceId && traceId !== stopped.traceId) return stopped;
  const callId = textOr(frame.tool_call_id, null);
  const tool = textOr(frame.tool, null);
  const open = stopped.effects.filter((effect) => effect.outcome === null);
  const settled =
    open.find((effect) => callId !== null && effect.toolCallId === callId) ??
    open.find((effect) => effect.tool === tool && (callId === null || effect.toolCallId === null));
  if (!settled) return stopped;
  return {
    ...stopped,
    effects: stopped.effects.map((effect) => (effect === settled ? { ...effect, outcome } : effect)),
  };
}

export const STOPPED_EFFECT_CARDS_MAX = 20;

const cards = createChannelCards(stoppedEffectKey, STOPPED_EFFECT_CARDS_MAX);

export function recordStoppedEffects(slug: string, frame: Frame): void {
  const stopped = parseStoppedEffects(frame);
  if (stopped) cards.add(slug, stopped);
  else if (frame.type === "effect_settled") cards.change(slug, (card) => settleStoppedEffect(card, frame));
}

export const dismissStoppedEffects = cards.dismiss;
export const useStoppedEffectCards = cards.useCards;
