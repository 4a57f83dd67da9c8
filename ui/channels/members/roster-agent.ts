/*
 * Reads agents from untyped engine data, indexes them for lookup and words where they run. Parsing
 * forgives bad fields but not a missing slug, since the slug is the key and also stands in for a
 * missing id. Whatever passes has trimmed text without control characters, and undefined in place
 * of blank text.
 */
import { stripControlChars } from "@core";
import { z } from "zod";

const MAX_CAPABILITIES = 8;

/**
 * A value of the wrong type also becomes undefined, so one bad field does not cost the whole
 * agent.
 */
const words = z
  .string()
  .transform((text) => stripControlChars(text).trim() || undefined)
  .optional()
  .catch(undefined);

/**
 * Unusable capabilities are dropped before the list is cut, so blanks do not use up the eight
 * places.
 */
const rosterAgent = z
  .object({
    slug: words,
    id: words,
    name: words,
    description: words,
    /** "app" for the agents of apps. */
    source: words,
    model: words,
    runtime: words,
    llm_loop: words,
    adapter_type: words,
    turn_host: words,
    agent_did: words,
    avatar: z.string().optional().catch(undefined),
    capabilities: z.array(words).catch([]),
    /** Absent where the engine does not tell; null where there is none. */
    attestation: z.unknown().optional(),
  })
  .transform(({ slug, id, capabilities, ...agent }) =>
    slug
      ? {
          ...agent,
          slug,
          id: id ?? slug,
          capabilities: capabilities.flatMap((capability) => capability ?? []).slice(0, MAX_CAPABILITIES),
        }
      : null,
  );

/** One of the agents that the user may use, in the engine's own field names. */
export type RosterAgent = NonNullable<z.infer<typeof rosterAgent>>;

/** By slug and by id. */
export type RosterIndex = ReadonlyMap<string, RosterAgent>;

export const parseRosterAgent = (value: unknown): RosterAgent | null => rosterAgent.safeParse(value).data ?? null;

/**
 * Slugs and ids share one map, and on a clash the later entry wins. An agent without an id of its
 * own takes up a single key.
 */
export function rosterAgentIndex(agents: readonly unknown[]): RosterIndex {
  const known = agents.flatMap((agent) => parseRosterAgent(agent) ?? []);
  return new Map(
    known.flatMap((agent) => [
      [agent.slug, agent],
      [agent.id, agent],
    ]),
  );
}

/**
 * 24 characters are kept whole; 30 become the first 16, an ellipsis and the last 6, which makes
 * 23.
 */
export const shortId = (id: string): string => (id.length > 24 ? `${id.slice(0, 16)}…${id.slice(-6)}` : id);

const RUNTIMES: Readonly<Record<string, string>> = {
  managed: "Anthropic managed runtime",
  hybrid: "QOR engine + managed escalation",
};
const ADAPTERS: Readonly<Record<string, string>> = {
  direct_llm: "QOR engine (native LLM)",
  worker_script: "QOR engine (worker script)",
  proxy_api: "External runtime via QOR proxy",
  python_sdk: "External Python SDK runtime",
};
const NOT_REPORTED = "Runtime not reported";

type RuntimeFacts = Pick<RosterAgent, "runtime" | "llm_loop" | "adapter_type" | "turn_host">;

/** Where an agent runs, in words. */
export function runtimeLabel({ runtime, llm_loop, adapter_type = "", turn_host }: RuntimeFacts): string {
  if (turn_host === "local") return "Local host — Claude Code (subscription)";
  if (runtime && runtime !== "qor") return RUNTIMES[runtime] ?? NOT_REPORTED;
  if (runtime && llm_loop === "headless-sub") return "QOR engine (subscription relay loop)";
  return ADAPTERS[adapter_type] ?? (runtime ? "QOR engine" : NOT_REPORTED);
}
