import { isMissionId, readStoredTexts, writeStoredJson } from "@core";
import { areMissionsAvailable, setMissionsAvailable } from "./missions-available";
import type { MissionReadResult } from "./read-mission";

const KEY = "qor:missions:recent";
const KEPT = 20;

/** The missions that were read lately on this device, newest first. */
export const recentMissions = (): string[] =>
  [
    ...new Set(
      readStoredTexts(KEY)
        .filter(isMissionId)
        .map((id) => id.toLowerCase()),
    ),
  ].slice(0, KEPT);

/** What a read says of missions as such. The order of the recent ones stays. */
export function noteMissionRead(missionId: string, result: MissionReadResult): void {
  if (result.ok) {
    if (!areMissionsAvailable()) setMissionsAvailable(true);
  } else if (result.failure === "gone") {
    writeStoredJson(
      KEY,
      recentMissions().filter((id) => id !== missionId.toLowerCase()),
    );
  }
}

/** The same for a mission that somebody looks at: it becomes the newest. */
export function recordMissionRead(missionId: string, result: MissionReadResult): void {
  noteMissionRead(missionId, result);
  const id = missionId.toLowerCase();
  const recent = recentMissions();
  if (result.ok && recent[0] !== id) writeStoredJson(KEY, [id, ...recent.filter((one) => one !== id)].slice(0, KEPT));
}
