import { isMissionId } from "@core";
import { isRecord } from "@shared/is-record";

/** The mission that a tool's result or a run's record belongs to. */
export function missionIdOf(record: unknown): string | null {
  if (!isRecord(record)) return null;
  const { cwl_mission_id: own, mission } = record;
  const id = isMissionId(own) ? own : isRecord(mission) ? mission["cwl_mission_id"] : null;
  return isMissionId(id) ? id.toLowerCase() : null;
}
