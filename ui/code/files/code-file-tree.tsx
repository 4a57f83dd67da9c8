/*
 * Draws the listed folders as a tree that works with the mouse and the keyboard. `CodeTreeLevel`
 * and `Entry` call each other: an open folder renders the level below it, one step deeper, from
 * the records in `browsing`. Opening, listing and selecting are done by `browsing`; the tree
 * itself only remembers which row Tab leads to. The key handler reads the rendered rows, so their
 * attributes are part of how it works and must be kept in step with it.
 */
import { Busy, Button, Icon, mergeClassNames, moveSelectionByKey } from "@core";
import type { CodeDirEntry } from "@shared/bridge";
import { ChevronDown, ChevronRight, File, Folder, FolderOpen } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useState } from "react";
import { type Browsing, ROOT_LISTING } from "./use-browsing";
import "./files.css";

export interface CodeFileTreeProps {
  browsing: Browsing;
  label: string;
}

/** The entries of a folder, each level loaded when it is opened. Arrows go through what is shown. */
export function CodeFileTree({ browsing, label }: CodeFileTreeProps) {
  // The entry that last had the focus, or null before any had it. Until then the first entry of
  // the top level takes the Tab stop.
  const [stop, setStop] = useState<string | null>(null);
  const first = browsing.dirs.get(ROOT_LISTING);
  const firstId = first?.status === "ready" ? first.entries[0]?.id : undefined;

  // Handles keys for the whole tree. Right opens a closed folder, Left closes an open one or goes
  // to the parent, and the rest is left to `moveSelectionByKey`.
  const press = (event: KeyboardEvent<HTMLElement>) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    // The query gives the rows in document order, which is the order on the screen. The content of
    // closed folders is not rendered, so it is skipped without further checks.
    const rows = [...event.currentTarget.querySelectorAll<HTMLElement>("[data-entry]")];
    const row = rows.find((other) => other === event.target);
    const id = row?.dataset["entry"];
    // Keys pressed on something else in the tree, such as a Retry button, find no row and keep
    // their usual effect.
    if (!row || !id) return;
    // "true" or "false" for a folder and null for a file, which has no such attribute.
    const isOpen = row.getAttribute("aria-expanded");
    const level = Number(row.ariaLevel);
    // The parent is the nearest row above with a lower level. With the levels 1, 2, 2, 1, the
    // third row finds the first, and the fourth finds none, so the focus stays where it is.
    const parent = rows.slice(0, rows.indexOf(row)).findLast((other) => Number(other.ariaLevel) < level);
    let next: HTMLElement | undefined;
    if (event.key === "ArrowRight" && isOpen === "false") browsing.toggle(id);
    else if (event.key === "ArrowLeft" && isOpen === "true") browsing.toggle(id);
    else if (event.key === "ArrowLeft") next = parent;
    else {
      const ids = rows.map((other) => other.dataset["entry"] ?? "");
      // Right on a folder that is already open acts as Down, which leads to its first entry if it
      // has one.
      const to = moveSelectionByKey(ids, id, event.key === "ArrowRight" && isOpen ? "ArrowDown" : event.key);
      // Leaves before `preventDefault`, so a key that moves nothing keeps its default action.
      if (to === null) return;
      next = rows[ids.indexOf(to)];
    }
    event.preventDefault();
    next?.focus();
  };

  return (
    <div
      className="code-tree narrow scroll"
      role="tree"
      aria-label={label}
      onKeyDown={press}
      onFocus={({ target }) => setStop(target.dataset["entry"] ?? stop)}
    >
      <CodeTreeLevel browsing={browsing} parentKey={ROOT_LISTING} depth={0} stop={stop ?? firstId} />
    </div>
  );
}

interface CodeTreeLevelProps {
  browsing: Browsing;
  parentKey: string;
  depth: number;
  /** The entry that Tab leads to. */
  stop: string | undefined;
}

function CodeTreeLevel({ browsing, parentKey, depth, stop }: CodeTreeLevelProps) {
  // A folder without a record counts as loading, which covers the first render before the listing
  // has been asked for.
  const record = browsing.dirs.get(parentKey);
  if (!record || record.status === "loading") {
    return (
      <Note depth={depth}>
        <Busy className="tone-working" />
        Loading...
      </Note>
    );
  }
  // Retry lists this one folder again; the other levels stay as they are.
  if (record.status === "error") {
    return (
      <Note depth={depth} tall>
        <span className="grow">{record.message}</span>
        <Button kind="quiet" small onClick={() => browsing.loadDir(parentKey)}>
          Retry
        </Button>
      </Note>
    );
  }
  // The depth is 0 only for the bound folder itself, which gets the longer sentence.
  if (record.entries.length === 0) return <Note depth={depth}>{depth === 0 ? "This folder is empty." : "Empty"}</Note>;
  return (
    <>
      {record.entries.map((entry) => (
        <Entry key={entry.id} browsing={browsing} entry={entry} depth={depth} stop={stop} />
      ))}
      {record.truncated && <Note depth={depth}>Showing the first entries only.</Note>}
    </>
  );
}

/**
 * A line in the tree that is no entry. It has no `data-entry`, so the arrow keys pass over it. The
 * depth goes to the stylesheet as `--deep`, as it does for entries.
 */
const Note = ({ depth, tall, children }: { depth: number; tall?: boolean; children: ReactNode }) => (
  <div className={mergeClassNames("code-leaf code-leaf-note", tall && "tall")} style={{ "--deep": depth }}>
    {children}
  </div>
);

interface EntryProps extends Omit<CodeTreeLevelProps, "parentKey"> {
  entry: CodeDirEntry;
}

/**
 * Renders one row and, for an open folder, its content after it as a sibling rather than inside of
 * it. The nesting is therefore told by `aria-level`, which counts from 1 while `depth` counts from
 * 0.
 */
function Entry({ browsing, entry, depth, stop }: EntryProps) {
  const { id, name, kind } = entry;
  const isDir = kind === "dir";
  // The id of a file is never looked up as expanded, so only folders can lead to a further level.
  const isOpen = isDir && browsing.expanded.has(id);
  const isSelected = browsing.selected?.id === id;
  return (
    <>
      <button
        type="button"
        role="treeitem"
        className={mergeClassNames("row code-leaf", isSelected && "active")}
        style={{ "--deep": depth }}
        data-entry={id}
        tabIndex={id === stop ? 0 : -1}
        aria-level={depth + 1}
        aria-expanded={isDir ? isOpen : undefined}
        aria-selected={isSelected}
        title={name}
        onClick={() => (isDir ? browsing.toggle(id) : browsing.openFile(entry))}
      >
        {isDir ? <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" /> : <span className="code-leaf-gap" />}
        <Icon icon={isDir ? (isOpen ? FolderOpen : Folder) : File} />
        <span className="cut">{name}</span>
      </button>
      {isOpen && <CodeTreeLevel browsing={browsing} parentKey={id} depth={depth + 1} stop={stop} />}
    </>
  );
}
