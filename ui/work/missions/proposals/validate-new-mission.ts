/**
 * Holds the limits of a new mission and checks a wish against them before it is sent. Texts are
 * trimmed and blank list entries dropped first, so the limits apply to what would really be sent.
 * The first problem found comes back as a text for the person; otherwise the result is a payload
 * with the server's field names. The proposal parser shares these limits, but it shortens where
 * this check refuses.
 */
export const MISSION_LIMITS = {
  title: 300,
  goal: 4000,
  criteria: 20,
  criterion: 500,
  constraints: 10,
  constraint: 2000,
} as const;
const LIMITS = MISSION_LIMITS;

export interface NewMission {
  conversationId: string | null;
  goal: string;
  title?: string;
  successCriteria?: readonly string[];
  constraints?: readonly string[];
}

export interface MissionPayload {
  conversation_id: string;
  goal: string;
  title?: string;
  success_criteria?: string[];
  constraints?: string[];
}

const CONVERSATION_ID = /^[\w-]{1,200}$/;

/**
 * The number of entries is judged before their length: 21 criteria give "Use at most 20 success
 * criteria." even if one of them is also too long.
 */
function listError(entries: readonly string[], name: string, most: number, longest: number): string | null {
  if (entries.length > most) return `Use at most ${most} ${name}.`;
  return entries.some(({ length }) => length > longest) ? `Keep each ${name} under ${longest} characters.` : null;
}

/** The request for a new mission, or why there cannot be one. */
export function validateNewMission(
  mission: NewMission,
): { ok: true; payload: MissionPayload } | { ok: false; error: string } {
  const { conversationId } = mission;
  const goal = mission.goal.trim();
  const title = mission.title?.trim() ?? "";
  const criteria = (mission.successCriteria ?? []).map((entry) => entry.trim()).filter(Boolean);
  const constraints = (mission.constraints ?? []).map((entry) => entry.trim()).filter(Boolean);
  if (!goal) return { ok: false, error: "Describe the goal." };
  if (goal.length > LIMITS.goal) return { ok: false, error: `Keep the goal under ${LIMITS.goal} characters.` };
  // A mission is always sent with its conversation, so null and a malformed id get the same
  // answer.
  if (!conversationId || !CONVERSATION_ID.test(conversationId))
    return { ok: false, error: "Open Bot Chat first so the mission can be linked to a conversation." };
  // `??` stops at the first error, so the person sees one at a time: criteria, then constraints,
  // then title.
  const error =
    listError(criteria, "success criteria", LIMITS.criteria, LIMITS.criterion) ??
    listError(constraints, "constraints", LIMITS.constraints, LIMITS.constraint) ??
    (title.length > LIMITS.title ? `Keep the title under ${LIMITS.title} characters.` : null);
  if (error) return { ok: false, error };
  // Empty optional fields are left out altogether: spreading "" or 0 adds no key. The same wish
  // thus gives the same payload whether a field was blank or absent.
  return {
    ok: true,
    payload: {
      conversation_id: conversationId,
      goal,
      ...(title && { title }),
      ...(criteria.length && { success_criteria: criteria }),
      ...(constraints.length && { constraints }),
    },
  };
}
