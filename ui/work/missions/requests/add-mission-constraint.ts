/*
 * Adds a constraint to a mission and turns the answer into a note for the person. The text is
 * trimmed and checked first, then posted under a key tied to the mission and the text, so a
 * repeated send can be recognised. Refusals with a known meaning get their own words, and the rest
 * goes to the shared failure handling.
 */
import { isMissionId } from "@core";
import type { MissionRead } from "../mission";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "./mission-messages";
import { failedWith, type MissionError, missionPath, postKeyed, refused } from "./post-mission-action";

export const MAX_CONSTRAINT = 2000;

export type ConstraintOutcome = { kind: "added"; note: MissionNote; read: MissionRead | null } | MissionError;

export async function addMissionConstraint(missionId: string, typed: string): Promise<ConstraintOutcome> {
  const text = typed.trim();
  if (!text) return refused("Type a constraint first.");
  // Measured after trimming, in UTF-16 units, so an emoji can count as two. Exactly 2000 is
  // accepted.
  if (text.length > MAX_CONSTRAINT) return refused(`Keep it under ${MAX_CONSTRAINT} characters.`);
  if (!isMissionId(missionId)) return refused(MISSION_MESSAGES.gone);
  const { result } = await postKeyed(`${missionPath(missionId)}/constraints`, {
    operation: `mission.constraint|${missionId.toLowerCase()}|${text}`,
    body: { text },
    keyField: "client_event_id",
  });
  const { read } = result;
  if (result.ok) {
    // A duplicate is still a success: the constraint is on the mission, and the note merely says
    // that it was there before.
    const repeat = result.body["duplicate"] === true ? " It was already recorded." : "";
    return { kind: "added", note: noteOf("ok", `Constraint added.${repeat}`), read };
  }
  if (result.code === "mission_terminal") return refused(MISSION_MESSAGES.constraintsEnded, read, "info");
  if (result.status === 400) return refused(result.message ?? "This constraint was not accepted.");
  return failedWith(result, "Could not add the constraint. Try again.");
}
