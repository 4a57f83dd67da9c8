import { getUserData, perUser, recordOf, requestJson, safePath, textOf, wasAnswered } from "../session";
import { ORCHESTRATOR_SLUG } from "./agent-config";

/** The one conversation with an agent into which the engine also posts what the agent does by itself. */
export interface HomeConversation {
  agentSlug: string;
  conversationId: string;
  capabilityEpoch: string;
}

/** Agents without a home conversation. */
export const ORCHESTRATOR_AGENT_SLUGS: ReadonlySet<string> = new Set([ORCHESTRATOR_SLUG]);

const CONVERSATION_ID = /^[A-Za-z0-9_-]{1,64}$/;

export const isConversationId = (value: unknown): value is string =>
  typeof value === "string" && CONVERSATION_ID.test(value);

const pathOf = (slug: string) => safePath`/api/user/agents/${slug}/home-conversation`;

function parseHome(answer: unknown): HomeConversation | null {
  const home = recordOf(recordOf(answer)["home"]);
  const conversationId = home["conversation_id"];
  const agentSlug = textOf(home["agent_slug"]);
  if (!agentSlug || !isConversationId(conversationId)) return null;
  return { agentSlug, conversationId, capabilityEpoch: textOf(home["capability_epoch"]) ?? "unversioned" };
}

/** What is awaited, by agent. */
const awaited = perUser(new Map<string, Promise<HomeConversation | null>>());

/**
 * The engine makes the conversation if there is none yet. Null when it refuses; raises when it cannot answer now. Whoever
 * asks again meanwhile gets the answer that comes first.
 */
export async function requestHomeConversation(slug: string): Promise<HomeConversation | null> {
  if (!slug) return null;
  const request = requestJson(pathOf(slug), { method: "POST", parse: parseHome }).catch((failure) => {
    if (wasAnswered(failure) && failure.status < 500 && failure.status !== 429) return null;
    throw failure;
  });
  const first = Promise.any([request, awaited.get(slug) ?? request]);
  awaited.set(slug, first);
  return first.finally(() => awaited.get(slug) === first && awaited.delete(slug));
}

/** Null when it cannot be had. */
export const ensureHomeConversation = (slug: string): Promise<HomeConversation | null> =>
  requestHomeConversation(slug).catch(() => null);

const remembered = perUser(new Map<string, string>());

const keyOf = (slug: string) => `${getUserData()?.id ?? ""}/${slug}`;

export function rememberHomeConversation(slug: string, conversationId: string): void {
  if (slug && isConversationId(conversationId)) remembered.set(keyOf(slug), conversationId);
}

export const rememberedHomeConversation = (slug: string): string | null => remembered.get(keyOf(slug)) ?? null;

/** Only an answer without a status was lost on the way; the same id lets the engine recognise the repeat. */
async function startHomeEpisode(slug: string): Promise<void> {
  const init = { method: "POST", json: { request_id: crypto.randomUUID() } };
  const ask = () => requestJson(`${pathOf(slug)}/episodes`, init);
  await ask().catch((failure) => (recordOf(failure)["status"] === undefined ? ask() : undefined));
}

/** Begins a new part of the agent's home conversation when that is the open one. True when it did. */
export function startNewEpisodeIfHome(slug: string, conversationId: string | null): boolean {
  if (!slug || !conversationId || rememberedHomeConversation(slug) !== conversationId) return false;
  startHomeEpisode(slug).catch(() => undefined);
  return true;
}
