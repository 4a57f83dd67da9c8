import { useCallback, useRef, useState } from "react";
import { readStoredJson, recordOf, writeStoredJson } from "../session";

export interface SidebarPrefs {
  /** "unreads" lists only what has something new, and what is open. */
  filter: "all" | "unreads";
  /** "alpha" sorts by name; pinned rows come first in both orders. */
  sort: "default" | "alpha";
}

const PREFS_KEY = "qor.newlook.sidebarPrefs.v1";

function readSidebarPrefs(): SidebarPrefs {
  const { filter, sort } = recordOf(readStoredJson(PREFS_KEY));
  return { filter: filter === "unreads" ? "unreads" : "all", sort: sort === "alpha" ? "alpha" : "default" };
}

export const isDefaultSidebarPrefs = ({ filter, sort }: SidebarPrefs): boolean =>
  filter === "all" && sort === "default";

/** Each user of the hook holds a copy of its own, read when it starts. */
export function useSidebarPrefs(): [SidebarPrefs, (change: Partial<SidebarPrefs>) => void] {
  const [prefs, setPrefs] = useState(readSidebarPrefs);
  const latest = useRef(prefs);
  const update = useCallback((change: Partial<SidebarPrefs>) => {
    latest.current = { ...latest.current, ...change };
    writeStoredJson(PREFS_KEY, latest.current);
    setPrefs(latest.current);
  }, []);
  return [prefs, update];
}
