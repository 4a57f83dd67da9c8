/*
 * Loads the proposals that wait for one agent and sends the user's decision on one of them.
 * Answers come in as unknown JSON and are checked field by field before they become typed values.
 * A request that fails does not throw to the caller: it comes back as null or as an outcome of
 * kind "error", so callers branch on the result.
 */
import { failureText, fetchWithTimeout, listOf, safePath, statusText, userHeaders } from "@core";
import { asFields, filledText, isText } from "../wire-values";

/** New instructions that an agent suggests for itself. */
export interface InstructionProposal {
  id: string;
  agentId: string;
  proposedPrompt: string;
  proposedDescription: string | null;
  rationale: string;
  createdAt: string | null;
}

export type ProposalAction = "accept" | "reject";

export type ProposalDecisionOutcome =
  { kind: "accepted" | "rejected" | "gone" } | { kind: "stale" | "decided-elsewhere" | "error"; message: string };

export const parseInstructionProposals = (answer: unknown): InstructionProposal[] =>
  listOf(asFields(answer)?.["proposals"]).flatMap((entry) => {
    const fields = asFields(entry) ?? {};
    const { id, status, agent_id: agentId, proposed_system_prompt: proposedPrompt, rationale } = fields;
    // An entry without a text id or prompt, or with another status than "pending", drops out
    // alone; the rest of the list still counts.
    if (!isText(id) || !isText(proposedPrompt) || status !== "pending") return [];
    return [
      {
        id,
        agentId: isText(agentId) ? agentId : "",
        proposedPrompt,
        proposedDescription: filledText(fields["proposed_description"]),
        rationale: isText(rationale) ? rationale : "",
        createdAt: filledText(fields["created_at"]),
      },
    ];
  });

export async function interpretProposalDecision(
  action: ProposalAction,
  response: Response,
): Promise<ProposalDecisionOutcome> {
  if (response.ok) return { kind: action === "accept" ? "accepted" : "rejected" };
  // A body that is not JSON gives null here, and the message then falls back to the status text.
  const error = asFields(await response.json().catch(() => null))?.["error"];
  const message = isText(error) ? error : statusText(response.status);
  if (response.status === 404) return { kind: "gone" };
  if (response.status !== 409) return { kind: "error", message };
  // Only the message tells the two meanings of a 409 apart.
  return { kind: /changed since/i.test(message) ? "stale" : "decided-elsewhere", message };
}

const pathOf = (slug: string) => safePath`/api/user/agents/${slug}/instruction-proposals`;

/** What waits for a decision. "off" when nobody asks this user, null when the engine could not say. */
export async function fetchInstructionProposals(slug: string): Promise<InstructionProposal[] | "off" | null> {
  const url = `${pathOf(slug)}?status=pending`;
  const response = await fetchWithTimeout(url, { headers: userHeaders() }).catch(() => null);
  // This comes before the check of `ok`, which would turn these statuses into null as well.
  if (response && [401, 403, 404].includes(response.status)) return "off";
  if (!response?.ok) return null;
  return response.json().then(parseInstructionProposals, () => null);
}

export async function decideInstructionProposal(
  slug: string,
  id: string,
  action: ProposalAction,
): Promise<ProposalDecisionOutcome> {
  const init = { method: "POST", headers: { ...userHeaders(), "Content-Type": "application/json" }, body: "{}" };
  try {
    const url = `${pathOf(slug)}/${encodeURIComponent(id)}/${action}`;
    // Without the outer await, a rejection of interpretProposalDecision would pass by the catch
    // below.
    return await interpretProposalDecision(action, await fetchWithTimeout(url, init));
  } catch (error) {
    return { kind: "error", message: failureText(error, "request failed") };
  }
}
