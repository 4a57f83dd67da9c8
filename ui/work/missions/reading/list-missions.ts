/*
 * Fetches one page of the user's missions and reads each entry into a summary, the short form that
 * lists and filters work with. The same form can be made from a fully read mission, so a list
 * entry can be updated without asking for the page again. Failures come back as values with a
 * reason and are not thrown, at least for the request itself. Paging goes by a cursor, and null
 * means there is no further page to ask for.
 */
import { fetchWithTimeout, isMissionId } from "@core";
import { isRecord } from "@shared/is-record";
import { cleanText, isCriterionMet, type MissionProjection } from "../mission";
import { countOf, filledText } from "../mission/wire-fields";
import { readBody } from "../requests/post-mission-action";

export interface MissionSummary {
  id: string;
  conversationId: string | null;
  title: string;
  status: string | null;
  terminal: boolean;
  revision: number | null;
  totals: {
    children: number;
    criteria: number;
    criteriaMet: number;
    blockers: number;
    pendingApprovals: number;
    pendingInputs: number;
  };
  updatedAt: string | null;
  stale: boolean;
}

/**
 * Only a valid mission id is required. Missing totals go through `countOf` like any others, and
 * flags count only when they are exactly true. The id is put in lower case so that the same
 * mission always compares equal.
 */
export function parseMissionSummary(from: unknown): MissionSummary | null {
  if (!isRecord(from) || !isMissionId(from["cwl_mission_id"])) return null;
  const totals = isRecord(from["totals"]) ? from["totals"] : {};
  const { revision } = from;
  return {
    id: from["cwl_mission_id"].toLowerCase(),
    conversationId: filledText(from["conversation_id"]),
    title: filledText(from["title"]) ?? "",
    status: filledText(from["status"]),
    terminal: from["terminal"] === true,
    revision: typeof revision === "number" && Number.isSafeInteger(revision) ? revision : null,
    totals: {
      children: countOf(totals["children"]),
      criteria: countOf(totals["criteria"]),
      criteriaMet: countOf(totals["criteria_met"]),
      blockers: countOf(totals["blockers"]),
      pendingApprovals: countOf(totals["pending_approvals"]),
      pendingInputs: countOf(totals["pending_inputs"]),
    },
    updatedAt: filledText(from["updated_at"] ?? from["linked_at"]),
    stale: from["stale"] === true,
  };
}

/**
 * A title that is empty after cleaning gives way to the goal, so `||` is needed here and not `??`.
 */
export const missionTitle = ({ title, goal }: Pick<MissionProjection, "title" | "goal">): string =>
  cleanText(title, 300) || cleanText(goal, 300) || "Untitled mission";

/**
 * The conversation is null here even if the list's own entry had one, so do not rely on it after
 * an update. The title may come from the goal, unlike in a summary read from the list.
 */
export const missionSummaryOfProjection = (mission: MissionProjection): MissionSummary => ({
  id: mission.id,
  conversationId: null,
  title: missionTitle(mission),
  status: mission.status,
  terminal: mission.terminal,
  revision: mission.revision,
  totals: {
    children: mission.children.length,
    criteria: mission.criteria.length,
    criteriaMet: mission.criteria.filter(isCriterionMet).length,
    blockers: mission.blockers.length,
    pendingApprovals: mission.pendingApprovalsTotal,
    pendingInputs: mission.pendingInputsTotal,
  },
  updatedAt: mission.updatedAt,
  stale: mission.stale,
});

const PAGE_SIZE = 50;
const MAX_CURSOR = 512;

export type MissionList =
  | { ok: true; items: MissionSummary[]; nextCursor: string | null }
  | { ok: false; failure: "not_found" | "unreachable" | "error" };

export interface MissionListOptions {
  conversationId?: string;
  limit?: number;
  cursor?: string;
}

export async function listMissions({
  conversationId,
  limit = PAGE_SIZE,
  cursor,
}: MissionListOptions = {}): Promise<MissionList> {
  // `conversation_id` and `cursor` are left out when unset or empty; otherwise "undefined" would
  // be sent as a text.
  const query = new URLSearchParams({
    ...(conversationId && { conversation_id: conversationId }),
    limit: String(limit),
    ...(cursor && { cursor }),
  });
  let response: Response;
  try {
    response = await fetchWithTimeout(`/api/user/missions?${query}`);
  } catch {
    // No answer at all, be it a lost connection or a timeout, is treated like a server error
    // below.
    return { ok: false, failure: "unreachable" };
  }
  if (response.status === 404) return { ok: false, failure: "not_found" };
  // From 500 on the trouble lies with the server, so 503 is "unreachable" while 403 is "error".
  if (!response.ok) return { ok: false, failure: response.status >= 500 ? "unreachable" : "error" };
  const body = await readBody(response);
  const listed = body?.["missions"];
  // A success whose body has no list is an error, so it cannot be mistaken for a user without
  // missions.
  if (!Array.isArray(listed)) return { ok: false, failure: "error" };
  const items = new Map<string, MissionSummary>();
  // At most 50 entries are read, whatever limit was asked for. Unreadable ones are skipped, and of
  // two with the same id the first stays, in the server's order.
  for (const entry of listed.slice(0, PAGE_SIZE)) {
    const summary = parseMissionSummary(entry);
    if (summary && !items.has(summary.id)) items.set(summary.id, summary);
  }
  const next = filledText(body?.["next_cursor"]);
  // An overlong cursor is dropped, not cut, since a part of it would name no page; the list then
  // ends here.
  return { ok: true, items: [...items.values()], nextCursor: next && next.length <= MAX_CURSOR ? next : null };
}
