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
  const pages = usePages<string, MissionListEntry>(selectedId ?? "", {
    async load(_, cursor) {
      const page = await source.load(cursor ?? undefined);
      if (!cursor) setOrigin(page.origin);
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

  const wasCutOff = useRef(false);
  const onRead = (result: MissionReadResult) => {
    const isBack = result.ok && wasCutOff.current;
    wasCutOff.current = !result.ok;
    if (!result.ok) return;
    // The engine can be reached again: its own list takes the place of this device's.
    if (isBack && origin === "recents") void reload();
    const summary = missionSummaryOfProjection(result.data.mission);
    setReadId(summary.id);
    const listed = items.find(({ id }) => id === summary.id);
    if (!listed || loading || listed.summary?.updatedAt === summary.updatedAt) return;
    change((before) => before.map((entry) => (entry.id === summary.id ? { ...entry, summary, note: null } : entry)));
  };
  return { ...pages, origin, onRead };
}
