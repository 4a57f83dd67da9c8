import {
  AGENT_RECORDS,
  fetchShared,
  isMadeHere,
  parseAgents,
  requestJson,
  safePath,
  takePlace,
  tellGone,
  waitingPlace,
  wasAnswered,
} from "@core";

/** Whether the engine knows no such conversation of the user's, though it is none that is still to begin. */
export async function isConversationGone(conversationId: string): Promise<boolean> {
  if (isMadeHere(conversationId)) return false;
  return requestJson(safePath`/api/conversations/${conversationId}`).then(
    () => false,
    (failure: unknown) => wasAnswered(failure) && failure.status === 404,
  );
}

/** A link waits for an agent that isn't listed: it may have been added since, or there is none. */
export async function lookForAgent(slug: string): Promise<void> {
  const records = await fetchShared(AGENT_RECORDS, "all").catch(() => null);
  if (!records || parseAgents({ agents: records }).some((agent) => agent.slug === slug)) return;
  if (waitingPlace("conversation")?.slug !== slug) return;
  takePlace("conversation");
  tellGone(`@${slug}`);
}
