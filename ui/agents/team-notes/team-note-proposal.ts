/*
 * Reads a tool result, given as an object or as JSON text, as a proposal for a team note, and puts
 * its deadline into words. A required field that fails its check makes the whole result null, so
 * whoever holds a TeamNoteProposal can count on a well-formed id, content that isn't empty, a
 * known category and a parsed deadline.
 */
import { cutText, parseEngineTime, SHORT_DAY, stripControlChars } from "@core";
import { asFields, isText } from "../wire-values";

/**
 * Content beyond its limit is cut, JSON beyond its limit is refused, and rows beyond theirs are
 * ignored.
 */
export const TEAM_NOTE_LIMITS = { id: 128, content: 1000, json: 16_384, rows: 200 } as const;

const CATEGORIES = ["fact", "preference", "instruction", "context"] as const;

/** What an agent wants to remember for everybody, once a person agrees. */
export interface TeamNoteProposal {
  id: string;
  content: string;
  category: (typeof CATEGORIES)[number];
  /**
   * Milliseconds since the epoch, to be compared with Date.now().
   */
  expiresMs: number;
}

export const isTeamNoteId = (id: unknown): id is string => isText(id) && /^[\w-]{1,128}$/.test(id);

const UNSEEN = /[\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;

function cleaned(value: unknown): string {
  // Unseen characters go before the spaces are folded and trimmed, so a text made only of both
  // ends up empty and the proposal is refused.
  const text = stripControlChars(value).replace(UNSEEN, "").replace(/\s+/g, " ").trim();
  // The cut may end on a space, hence the second trim.
  return cutText(text, TEAM_NOTE_LIMITS.content).trim();
}

function fieldsOf(result: unknown): Record<string, unknown> | null {
  if (!isText(result)) return asFields(result);
  // Tested before parsing, so an oversized text costs no parsing.
  if (result.length > TEAM_NOTE_LIMITS.json) return null;
  try {
    return asFields(JSON.parse(result));
  } catch {
    return null;
  }
}

/** Null for a result that asks nothing of anybody. */
export function parseTeamNoteProposal(result: unknown): TeamNoteProposal | null {
  const fields = fieldsOf(result);
  if (fields?.["ok"] !== true || fields["kind"] !== "team_note_proposal" || fields["status"] !== "pending") return null;
  const { proposal_id: id, expires_at: expiresAt } = fields;
  const content = cleaned(fields["content"]);
  const category = CATEGORIES.find((known) => known === fields["category"]);
  const expiresMs = isText(expiresAt) && expiresAt.length <= 64 ? parseEngineTime(expiresAt) : null;
  return isTeamNoteId(id) && content && category && expiresMs !== null ? { id, content, category, expiresMs } : null;
}

/** Of the tool by which agents propose them. */
export const teamNoteProposalOf = (toolName: string, result: unknown): TeamNoteProposal | null =>
  toolName === "remember_for_team" ? parseTeamNoteProposal(result) : null;

export function expiryText(expiresMs: number, now: number): string {
  // Rounded up, so half a minute still reads "1 min" and "Expired" waits for the deadline itself.
  // 59.5 minutes become 60 and read "1 h".
  const minutes = Math.ceil((expiresMs - now) / 60_000);
  if (minutes <= 0) return "Expired";
  if (minutes < 60) return `Expires in ${minutes} min`;
  // Rounded down: 90 minutes read "1 h". From 48 hours on the day is named instead.
  const hours = Math.floor(minutes / 60);
  return hours < 48 ? `Expires in ${hours} h` : `Expires ${SHORT_DAY.format(expiresMs)}`;
}
