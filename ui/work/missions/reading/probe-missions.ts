/*
 * Decides whether missions are offered, and stores and announces the answer only when it has
 * changed. A list that loads settles it; otherwise up to three recent missions are read in turn,
 * and one that opens is enough for a yes.
 */
import { listMissions } from "./list-missions";
import { areMissionsAvailable, setMissionsAvailable } from "./missions-available";
import { readMission } from "./read-mission";
import { noteMissionRead, recentMissions } from "./recent-missions";

const TRIED = 3;

function settle(available: boolean): boolean {
  if (areMissionsAvailable() !== available) setMissionsAvailable(available);
  return available;
}

/** Asks whether there are missions. Only a clear no hides them: without a network the last answer stands. */
export async function probeMissionsAvailable(): Promise<boolean> {
  const list = await listMissions({ limit: 1 });
  if (list.ok) return settle(true);
  const recent = recentMissions().slice(0, TRIED);
  // With nothing recent, a list that is not found is a clear no, and a list that failed in another
  // way leaves the stored answer as it was.
  let isClear = recent.length > 0 || list.failure === "not_found";
  for (const id of recent) {
    const result = await readMission(id);
    noteMissionRead(id, result);
    if (result.ok) return true;
    // One doubtful read rules out the no, yet the loop goes on, as a later mission may still open
    // and give a yes.
    if (result.failure === "unreachable" || result.failure === "error") isClear = false;
  }
  return isClear ? settle(false) : areMissionsAvailable();
}
