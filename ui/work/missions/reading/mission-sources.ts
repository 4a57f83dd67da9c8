/*
 * Supplies the pages of a mission list. A load asks the engine first; if the opening page fails,
 * the ids stored on this device are read instead and answered in the same page shape, with origin
 * telling the two apart. Both ways also keep the device's memory up to date: a success marks
 * missions as available, and a mission found gone loses its stored id.
 */
import { listMissions, type MissionSummary, missionSummaryOfProjection } from "./list-missions";
import { areMissionsAvailable, setMissionsAvailable } from "./missions-available";
import { readMission } from "./read-mission";
import { noteMissionRead, recentMissions } from "./recent-missions";

export interface MissionListEntry {
  id: string;
  summary: MissionSummary | null;
  /** In place of the status of one that could not be read. */
  note: string | null;
}

export interface MissionListPage {
  items: MissionListEntry[];
  nextCursor: string | null;
  /** The engine's list, or what was opened lately on this device. */
  origin: "server" | "recents";
}

export interface MissionSource {
  load: (cursor?: string) => Promise<MissionListPage>;
}

const AT_ONCE = 4;
/**
 * A null note leaves the mission out of the list; a text keeps its row, without a summary.
 */
const NOTES = { not_found: "Not available", gone: null, unreachable: "Could not load", error: "Could not load" };

async function readRecent(id: string): Promise<MissionListEntry[]> {
  const result = await readMission(id);
  noteMissionRead(id, result);
  if (result.ok) return [{ id, summary: missionSummaryOfProjection(result.data.mission), note: null }];
  const note = NOTES[result.failure];
  return note ? [{ id, summary: null, note }] : [];
}

async function loadRecents(): Promise<MissionListPage> {
  const ids = recentMissions();
  const entries: MissionListEntry[][] = ids.map(() => []);
  let next = 0;
  const work = async () => {
    // Taking an index and moving on happen with no await between, so two workers never read the
    // same id. Storing by index keeps the order of the ids, whichever read ends first.
    for (let at = next++; at < ids.length; at = next++) entries[at] = await readRecent(ids[at] ?? "");
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return { items: entries.flat(), nextCursor: null, origin: "recents" };
}

/** The user's missions. Where the engine cannot list them, those of this device take their place. */
export const createMissionSources = (): MissionSource => ({
  async load(cursor) {
    const list = await listMissions({ cursor });
    if (list.ok) {
      if (!areMissionsAvailable()) setMissionsAvailable(true);
      const items = list.items.map((summary) => ({ id: summary.id, summary, note: null }));
      return { items, nextCursor: list.nextCursor, origin: "server" };
    }
    // Only a failed first page falls back. A failed later page just ends the list, or missions of
    // this device would be appended to those of the engine.
    return cursor ? { items: [], nextCursor: null, origin: "server" } : loadRecents();
  },
});
