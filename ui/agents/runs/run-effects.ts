/*
 * Tells what became of tool calls that were still under way when an agent was stopped. There are
 * two sources: a run's record, read by parseRunEffects, and live frames, where parseStoppedEffects
 * opens a record and settleStoppedEffect fills in outcomes one by one. Both end in noticeOf, so
 * they are worded alike. Records are not changed in place; settling gives a new one.
 */
import { isRecord } from "@shared/is-record";
import { asRecords, filledText } from "./read-run-fields";

interface Call {
  tool: string;
  /**
   * Null when the sender gave no id; settling then has only the tool's name to go by.
   */
  toolCallId: string | null;
}

/** What became of the actions that were under way when a run was stopped. */
export interface RunEffects {
  state: "none" | "outcome_unknown" | "settled";
  pending: Call[];
  settlements: (Call & { outcome: "success" | "failure" })[];
}

const STATES = ["none", "outcome_unknown", "settled"] as const;

export function parseRunEffects(value: unknown): RunEffects | null {
  const state = isRecord(value) ? STATES.find((known) => known === value.state) : undefined;
  if (!isRecord(value) || !state) return null;
  // Serves both lists. Entries without a tool name are dropped, as there would be nothing to call
  // them in a notice. The outcome is passed on unchecked, for the settlements to judge.
  const callsIn = (list: unknown) =>
    asRecords(list).flatMap((entry) => {
      const tool = filledText(entry.tool);
      return tool ? [{ tool, toolCallId: filledText(entry.tool_call_id), outcome: entry.outcome }] : [];
    });
  // Pending calls lose the outcome field. For settlements, whatever is not exactly "success"
  // counts as a failure, a missing outcome included.
  return {
    state,
    pending: callsIn(value.pending).map(({ tool, toolCallId }) => ({ tool, toolCallId })),
    settlements: callsIn(value.settlements).map(({ outcome, ...call }) => ({
      ...call,
      outcome: outcome === "success" ? "success" : "failure",
    })),
  };
}

/** An action that was under way when its agent was stopped, as the channel tells of it live. */
export interface StoppedEffect extends Call {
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

/**
 * The zero character keeps the parts from running together: "a" with "bc" and "ab" with "c" would
 * otherwise give the same key. A null parent is written as empty text.
 */
export const stoppedEffectKey = ({ traceId, agentSlug, parentId }: StoppedEffects): string =>
  [traceId, agentSlug, parentId ?? ""].join("\0");

export function parseStoppedEffects(frame: Frame): StoppedEffects | null {
  const agentSlug = filledText(frame.agentSlug);
  // Only a finished agent whose effects are unknown, and who has a slug, opens a record; with no
  // named pending effect there is none either.
  if (frame.type !== "agent_complete" || frame.effects !== "outcome_unknown" || !agentSlug) return null;
  const effects = asRecords(frame.pending_effects).flatMap((effect): StoppedEffect[] => {
    const tool = filledText(effect.tool);
    return tool ? [{ tool, toolCallId: filledText(effect.tool_call_id), outcome: null }] : [];
  });
  if (!effects.length) return null;
  return { traceId: filledText(frame.trace_id) ?? "", agentSlug, parentId: filledText(frame.parentId), effects };
}

/** The same record when the frame settles none of its effects. */
export function settleStoppedEffect(stopped: StoppedEffects, frame: Frame): StoppedEffects {
  const { type, outcome } = frame;
  if (type !== "effect_settled" || (outcome !== "success" && outcome !== "failure")) return stopped;
  const traceId = filledText(frame.trace_id);
  // Trace ids rule a frame out only when both sides have one and they differ.
  if (traceId && stopped.traceId && traceId !== stopped.traceId) return stopped;
  const callId = filledText(frame.tool_call_id);
  const tool = filledText(frame.tool);
  // Effects that already have an outcome are not looked at again, so a later frame cannot overturn
  // one.
  const open = stopped.effects.filter((effect) => effect.outcome === null);
  // An equal call id wins over the order of the list; the tool's name is tried only after that,
  // and only where the frame or the effect lacks an id. Take a frame for "send" with id "c2", and
  // open "send" effects with no id and with "c2": the second is settled, though the first also
  // fits by name.
  const settled =
    open.find((effect) => callId !== null && effect.toolCallId === callId) ??
    open.find((effect) => effect.tool === tool && (callId === null || effect.toolCallId === null));
  if (!settled) return stopped;
  return {
    ...stopped,
    effects: stopped.effects.map((effect) => (effect === settled ? { ...effect, outcome } : effect)),
  };
}

export interface EffectsNotice {
  tone: "warning" | "neutral";
  headline: string;
  /** What is known by now, a line each. */
  lines: string[];
}

/**
 * A tool is named once however many of its calls are open: two of "mail" and one of "pay" give
 * "mail, pay". With no open call the tone turns neutral and the caller's sentence becomes the
 * headline. Settled calls get a line each, in both cases.
 */
function noticeOf(pending: Call[], settled: StoppedEffect[], allSettled: string): EffectsNotice {
  const tools = [...new Set(pending.map(({ tool }) => tool))].join(", ");
  const lines = settled.map(
    ({ tool, outcome }) => `${tool} finished after stop: ${outcome === "success" ? "succeeded" : "failed"}`,
  );
  return tools
    ? { tone: "warning", headline: `Stopped — result unknown for: ${tools}`, lines }
    : { tone: "neutral", headline: allSettled, lines };
}

/** As a run's record tells of it. Null when nothing was under way. */
export function runEffectsNotice(effects: RunEffects | null): EffectsNotice | null {
  if (!effects || effects.state === "none") return null;
  // The pending list counts only while the outcome is unknown; in the settled state it is ignored.
  const pending = effects.state === "outcome_unknown" ? effects.pending : [];
  return noticeOf(pending, effects.settlements, "Stopped — all pending actions have since finished");
}

export function stoppedEffectsNotice({ effects }: StoppedEffects): EffectsNotice {
  // An outcome of null marks an effect as open; the two filters split the list on it, so each
  // effect lands on one side.
  const isOpen = ({ outcome }: StoppedEffect) => outcome === null;
  return noticeOf(
    effects.filter(isOpen),
    effects.filter((effect) => !isOpen(effect)),
    "Stopped — all pending actions have now finished",
  );
}
