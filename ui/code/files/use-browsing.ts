/*
 * Keeps what is seen of a bound folder: the listings, the open folders, the selected file and its
 * content. Calls go through the bridge, and their answers become records that the tree and the
 * viewer can draw, failures included. All of it sits in one state object that is replaced, not
 * altered. Two counters decide whether an answer still counts, as the folder or the file may have
 * changed while it was on its way.
 */
import { bridge, useLatest } from "@core";
import type { CodeDirEntry } from "@shared/bridge";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { answerOf } from "../folder/code-root";
import { codeWorkspaceErrorText } from "../folder/code-workspace-error-text";
import { escapeInvisibleChars } from "../transcript/shown-text";

/** The folder itself, in place of an entry's id. */
export const ROOT_LISTING = "root";

export type CodeDirRecord =
  | { status: "loading" }
  | { status: "error"; message: string }
  | { status: "ready"; entries: readonly CodeDirEntry[]; truncated: boolean };

export type CodeViewerState =
  | { kind: "idle" }
  | { kind: "loading"; name: string }
  | { kind: "error"; name: string; message: string }
  | { kind: "binary" | "too-large"; name: string; size: number }
  | { kind: "text"; name: string; size: number; text: string };

export interface Browsing {
  /**
   * Keyed by entry id, with `ROOT_LISTING` for the folder itself. A missing key means that the
   * folder has not been listed.
   */
  dirs: ReadonlyMap<string, CodeDirRecord>;
  expanded: ReadonlySet<string>;
  selected: CodeDirEntry | null;
  viewer: CodeViewerState;
  toggle: (entryId: string) => void;
  loadDir: (listingKey: string) => void;
  openFile: (entry: CodeDirEntry) => void;
}

const IDLE: CodeViewerState = { kind: "idle" };
/**
 * Shared as the starting state by each use of the hook. Its map and set must never be changed in
 * place; the updates below copy them first.
 */
const NOTHING = { dirs: new Map<string, CodeDirRecord>(), expanded: new Set<string>(), selected: null, viewer: IDLE };
type Seen = Pick<Browsing, "dirs" | "expanded" | "selected" | "viewer">;

async function listDir(projectId: string, rootId: string, key: string): Promise<CodeDirRecord> {
  // The top folder has no entry id, so its key is turned into undefined for the host.
  const entryId = key === ROOT_LISTING ? undefined : key;
  const listed = await answerOf(bridge()?.codeFsList?.(projectId, rootId, entryId));
  // Also covers the case without an answer, where the code is undefined.
  if (!listed?.ok) return { status: "error", message: codeWorkspaceErrorText(listed?.code) };
  // A folder that somebody else made may pass a program off as a picture.
  const entries = listed.entries.map((entry) => ({ ...entry, name: escapeInvisibleChars(entry.name) }));
  return { status: "ready", entries, truncated: listed.truncated };
}

async function readFile(projectId: string, rootId: string, { id, name }: CodeDirEntry): Promise<CodeViewerState> {
  const read = await answerOf(bridge()?.codeFsRead?.(projectId, rootId, id));
  // The error keeps the name from the listing, since a failed read brings none.
  if (!read?.ok) return { kind: "error", name, message: codeWorkspaceErrorText(read?.code) };
  const about = { name: escapeInvisibleChars(read.name), size: read.size };
  // A text file whose answer has no text is shown as empty. The other kinds carry only a name and
  // a size.
  return read.kind === "text" ? { kind: "text", ...about, text: read.text ?? "" } : { kind: read.kind, ...about };
}

/** What somebody sees of a bound folder. Another folder begins anew; late answers of the one before are dropped. */
export function useBrowsing(projectId: string, rootId: string | null): Browsing {
  const [seen, setSeen] = useState<Seen>(NOTHING);
  // Goes up when the folder changes or the component unmounts. An answer whose number is no longer
  // the current one is dropped.
  const generation = useRef(0);
  /** Of two files that are on their way, the one opened last counts. */
  const lastOpened = useRef(0);
  const latest = useLatest(seen);

  const loadDir = useCallback(
    (key: string) => {
      if (!rootId) return;
      const own = generation.current;
      // Builds on the state at the time of the update, so two listings that end close together
      // both stay in the map.
      const put = (record: CodeDirRecord) =>
        own === generation.current && setSeen((now) => ({ ...now, dirs: new Map(now.dirs).set(key, record) }));
      // Replaces an earlier record as well, so a retry shows the loading note instead of the old
      // error.
      put({ status: "loading" });
      void listDir(projectId, rootId, key).then(put);
    },
    [projectId, rootId],
  );

  // `loadDir` changes only with the project or the root id, so this runs once for each folder. It
  // clears what was seen before asking for the new top listing; without a root id it stays empty.
  useEffect(() => {
    setSeen(NOTHING);
    loadDir(ROOT_LISTING);
    return () => void generation.current++;
  }, [loadDir]);

  const toggle = useCallback(
    (entryId: string) => {
      const expanded = new Set(latest.current.expanded);
      // `delete` returns true if the id was there, which means the folder was open and is now
      // closed.
      const isOpening = !expanded.delete(entryId);
      if (isOpening) expanded.add(entryId);
      setSeen((now) => ({ ...now, expanded }));
      // A folder is listed only at its first opening. Closing keeps the record, and an error is
      // kept too, so a new attempt takes `loadDir`.
      if (isOpening && !latest.current.dirs.has(entryId)) loadDir(entryId);
    },
    [loadDir],
  );

  const openFile = useCallback(
    (entry: CodeDirEntry) => {
      if (!rootId) return;
      // Remembers both counters at the click. If a file opened as number 1 is answered after
      // number 2 was opened, 1 no longer matches and its content is dropped.
      const own = [generation.current, ++lastOpened.current];
      // The selection and the loading state change together and at once, so the viewer does not
      // show the previous file under the new selection.
      setSeen((now) => ({ ...now, selected: entry, viewer: { kind: "loading", name: entry.name } }));
      void readFile(projectId, rootId, entry).then((viewer) => {
        if (own[0] === generation.current && own[1] === lastOpened.current) setSeen((now) => ({ ...now, viewer }));
      });
    },
    [projectId, rootId],
  );

  // The object keeps its identity until the state or one of the functions changes.
  return useMemo(() => ({ ...seen, toggle, loadDir, openFile }), [seen, toggle, loadDir, openFile]);
}
