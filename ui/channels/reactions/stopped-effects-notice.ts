/*
 * Splits the effects by whether their outcome is known and words both halves.
 */
import type { StoppedEffects } from "../realtime/stopped-effects";

export interface EffectsNotice {
  tone: "warning" | "neutral";
  headline: string;
  settledLines: string[];
}

/** What became of the actions that were under way when an agent was stopped. */
export function stoppedEffectsNotice({ effects }: StoppedEffects): EffectsNotice {
  // A set, so a tool with two open calls is named once; finished calls get a line each. With no
  // open call, or no effects at all, the tone is neutral.
  const pending = new Set(effects.filter((effect) => effect.outcome === null).map((effect) => effect.tool));
  const settledLines = effects
    .filter((effect) => effect.outcome !== null)
    .map(({ tool, outcome }) => `${tool} finished after stop: ${outcome === "success" ? "succeeded" : "failed"}`);
  return pending.size
    ? { tone: "warning", headline: `Stopped — result unknown for: ${[...pending].join(", ")}`, settledLines }
    : { tone: "neutral", headline: "Stopped — all pending actions have now finished", settledLines };
}
