/*
 * Lists how an agent's team note proposals stand, through a shared query, and posts a person's
 * decision on one of them. Both sides are put into the same final states: decidedElsewhere reads
 * them from the lists, outcomeOf from the answer to a decision. Once a decision is answered, both
 * lists of that agent are invalidated, which is how other cards with the same proposal learn of
 * it.
 */
import {
  failureText,
  fetchWithTimeout,
  invalidate,
  listOf,
  RequestError,
  requestJson,
  safePath,
  sharedQuery,
  statusText,
} from "@core";
import { asFields, filledText, isText } from "../wire-values";
import { isTeamNoteId, TEAM_NOTE_LIMITS, type TeamNoteProposal } from "./team-note-proposal";

export type FinalNoteState = "saved" | "dismissed" | "expired" | "changed" | "not-shared" | "full" | "unavailable";

const pathOf = (agent: string) => safePath`/api/user/agents/${agent}/team-note-proposals`;

interface Wanted {
  agent: string;
  onlyPending: boolean;
}

/** How an agent's proposals stand, by id; null where there is no team memory. */
export const TEAM_NOTES = sharedQuery(
  "team note proposals",
  async ({ agent, onlyPending }: Wanted, signal): Promise<ReadonlyMap<string, string> | null> => {
    try {
      return await requestJson(pathOf(agent) + (onlyPending ? "?status=pending" : ""), {
        signal,
        parse(answer) {
          // Rows without a valid id or a text status are skipped; where an id is repeated, the
          // last row wins.
          const rows = listOf(asFields(answer)?.["proposals"]).slice(0, TEAM_NOTE_LIMITS.rows);
          return new Map(
            rows.flatMap((row) => {
              const { id, status } = asFields(row) ?? {};
              return isTeamNoteId(id) && isText(status) ? [[id, status] as const] : [];
            }),
          );
        },
      });
    } catch (error) {
      // Only a 404 becomes the value null; other failures are thrown on, so a broken request
      // doesn't pass for missing team memory.
      if (error instanceof RequestError && error.status === 404) return null;
      throw error;
    }
  },
  { freshMs: 10_000 },
);

/** What the lists say of a proposal; null while it can still be decided, or nobody can tell. */
export function decidedElsewhere(
  { id, expiresMs }: TeamNoteProposal,
  pending: ReadonlyMap<string, string> | null | undefined,
  all: ReadonlyMap<string, string> | null | undefined,
  now: number,
): FinalNoteState | null {
  const isExpired = now >= expiresMs;
  // Null is a known absence and undefined a list that hasn't loaded, so this test must be for null
  // exactly.
  if (pending === null) return "unavailable";
  // While the narrow list has it as pending, or the wide one isn't there, only the clock can
  // settle it.
  if (pending === undefined || pending.get(id) === "pending" || !all) return isExpired ? "expired" : null;
  switch (all.get(id)) {
    case "accepted":
      return "saved";
    case "rejected":
      return "dismissed";
    case "expired":
      return "expired";
    // The two lists are fetched separately and may disagree; the proposal then stays open until
    // its deadline.
    case "pending":
      return isExpired ? "expired" : null;
    // Absent from the list or in a status not known here: after the deadline that is taken for
    // expiry, before it for a change elsewhere.
    default:
      return isExpired ? "expired" : "changed";
  }
}

export type NoteDecision = "accept" | "reject";
export type NoteOutcome = { state: FinalNoteState; duplicate?: boolean } | { error: string };

export function outcomeOf(decision: NoteDecision, status: number, body: unknown): NoteOutcome {
  const { duplicate, error } = asFields(body) ?? {};
  // Cut because the card may show these words as they are.
  const reason = filledText(error)?.slice(0, 300) ?? "";
  if (status >= 200 && status < 300) {
    return decision === "reject" ? { state: "dismissed" } : { state: "saved", duplicate: duplicate === true };
  }
  // The words tell two kinds of 404 apart: this one proposal is gone, or there is no team memory
  // to ask.
  if (status === 404) return { state: /^proposal not found$/i.test(reason) ? "changed" : "unavailable" };
  if (status === 400) return { state: "not-shared" };
  // "It has expired" gives expired, "Already holds 200 team memories" gives full, and any other
  // conflict counts as changed.
  if (status === 409) {
    if (/expired/i.test(reason)) return { state: "expired" };
    return { state: /already holds \d+ team memories/i.test(reason) ? "full" : "changed" };
  }
  // An error instead of a state, so the proposal stays open on the card.
  return { error: reason || statusText(status) };
}

export async function decideTeamNote(agent: string, id: string, decision: NoteDecision): Promise<NoteOutcome> {
  try {
    const response = await fetchWithTimeout(`${pathOf(agent)}/${encodeURIComponent(id)}/${decision}`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: "{}",
    });
    // A body that isn't JSON becomes null, and the status alone then decides the outcome.
    const outcome = outcomeOf(decision, response.status, await response.json().catch(() => null));
    // The same proposal may stand in other cards.
    for (const onlyPending of [true, false]) invalidate(TEAM_NOTES, { agent, onlyPending });
    return outcome;
  } catch (error) {
    // A request that fails altogether comes back as a value too, so callers need no catch of their
    // own.
    return { error: failureText(error, "request failed") };
  }
}
