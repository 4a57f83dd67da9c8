import { usePages } from "@core";
import { useEffect, useRef, useState } from "react";
import {
  createMissionSources,
  type MissionListEntry,
  type MissionListPage,
  type MissionReadResult,
  missionSummaryOfProjection,
} from "../reading";

/** The missions at the side. `selectedId` loads them anew, and the selected one is shown as it was last read. */
export function useMissionList(selectedId: string | null) {
  const [source] = useState(createMissionSources);
  const [origin, setOrigin] = useState<MissionListPage["origin"] | null>(null);
  const mayBeBack = useRef(true);
  const pages = usePages<string, MissionListEntry>(selectedId ?? "", {
    async load(_, cursor) {
      const page = await source.load(cursor ?? undefined);
      if (!cursor) setOrigin(page.origin);
      if (page.origin === "server") mayBeBack.current = true;
      return { items: page.items, next: page.nextCursor };
    },
    failure: "Could not load your missions.",
  });
  const { items, loading, reload, change } = pages;

  // One opened by its link may be missing. A list that never holds it is asked for only once.
  const [readId, setReadId] = useState<string | null>(null);
  const askedFor = useRef<string>(undefined);
  useEffect(() => {
    if (!readId || readId !== selectedId || loading || askedFor.current === readId) return;
    askedFor.current = readId;
    if (!items.some(({ id }) => id === readId)) void reload();
  }, [readId, selectedId, loading, items, reload]);

  const onRead = (result: MissionReadResult) => {
    if (!result.ok) {
      mayBeBack.current = true;
      return;
    }
    // The engine can be reached: its own list takes the place of this device's. One that has none is asked only once.
    if (origin === "recents" && !loading && mayBeBack.current) {
      mayBeBack.current = false;
      void reload();
    }
    const summary = missionSummaryOfProjection(result.data.mission);
    setReadId(summary.id);
    const listed = items.find(({ id }) => id === summary.id);
    if (!listed || loading || listed.summary?.updatedAt === summary.updatedAt) return;
    change((before) => before.map((entry) => (entry.id === summary.id ? { ...entry, summary, note: null } : entry)));
  };
  return { ...pages, origin, onRead };
}
