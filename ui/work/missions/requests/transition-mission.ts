/*
 * Starts, pauses, resumes or cancels a mission by posting the verb with the revision that the user
 * saw. `VERBS` holds the wording for each verb, used for the effect text and for the note after
 * success. A revision conflict becomes "stale", a verb that does not fit the mission's state
 * becomes a refusal, and other failures go through the shared `failedWith`.
 */
import { isMissionId } from "@core";
import { cleanText, type MissionRead } from "../mission";
import { isWholeNumber } from "../mission/wire-fields";
import { MISSION_MESSAGES, type MissionNote, noteOf } from "./mission-messages";
import { failedWith, type MissionError, missionPath, postMissionAction, refused } from "./post-mission-action";

export type MissionVerb = "start" | "pause" | "resume" | "cancel";

const VERBS: Record<MissionVerb, { past: string; effect: string }> = {
  start: { past: "Started", effect: MISSION_MESSAGES.startEffect },
  pause: { past: "Paused", effect: MISSION_MESSAGES.pauseEffect },
  resume: { past: "Resumed", effect: MISSION_MESSAGES.resumeEffect },
  cancel: { past: "Cancelled", effect: MISSION_MESSAGES.cancelEffect },
};

export const missionVerbEffect = (verb: MissionVerb): string => VERBS[verb].effect;

/**
 * `currentRevision` is null when the conflict answer names no number.
 */
export type TransitionOutcome =
  | { kind: "done"; note: MissionNote; read: MissionRead | null }
  | { kind: "stale"; note: MissionNote; read: MissionRead | null; currentRevision: number | null }
  | MissionError;

/** Moves a mission on. The revision that the user saw guards it: what has changed meanwhile is not overruled. */
export async function transitionMission(
  missionId: string,
  verb: MissionVerb,
  expectedRevision: number | null,
): Promise<TransitionOutcome> {
  if (!isMissionId(missionId)) return refused(MISSION_MESSAGES.gone);
  if (!isWholeNumber(expectedRevision)) return refused(MISSION_MESSAGES.notSynced);
  const result = await postMissionAction(`${missionPath(missionId)}/transition`, {
    to: verb,
    expected_revision: expectedRevision,
  });
  const { read } = result;
  if (result.ok) {
    // The engine's sentence is used unless it is empty or speaks of "all work", in any case of
    // letters. For a pause, "All work stops" is replaced, and the note reads "Paused. Stops new
    // work. Work already running keeps going."
    const told = cleanText(result.body["effect"], 200);
    // Work that runs already goes on, whatever the engine's sentence promises.
    const effect = told && !/all work/i.test(told) ? told : VERBS[verb].effect;
    return { kind: "done", note: noteOf("ok", `${VERBS[verb].past}. ${effect}`), read };
  }
  if (result.status === 409 && result.code === "stale_revision") {
    const current = result.body?.["current_revision"];
    return {
      kind: "stale",
      note: noteOf("warn", MISSION_MESSAGES.stale),
      read,
      currentRevision: typeof current === "number" ? current : null,
    };
  }
  // Any other 409 falls to `failedWith`, which offers a retry for it only when the code is
  // `in_progress`.
  if (result.status === 409 && result.code === "invalid_transition")
    return refused(`The mission can't ${verb} from its current state.`, read, "info");
  return failedWith(result, `Could not ${verb} the mission. Try again.`);
}
