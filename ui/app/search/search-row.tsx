/*
 * Draws one row of the search list as a mark, a text and a hint. The row's kind picks the mark: a
 * face for people, agents and message authors, an icon for the rest. A message shows its snippet
 * with the found words marked, above its author and age; the other kinds show their label.
 */
import { AgentRing, Avatar, BUILT_IN_ORCHESTRATOR, Icon } from "@core";
import { AppWindow, Hash, History, type LucideIcon, Search, SquareTerminal } from "lucide-react";
import { MarkedText, splitSnippetHits } from "../../channels";
import { relativeTimeText } from "./relative-time-text";
import type { PaletteSearchRow, SearchRowKind } from "./search-rows";

/**
 * Kinds that are missing here either have a face or, like the two that lead to message results,
 * fall back on the magnifier in RowMark.
 */
const ICONS: Partial<Record<SearchRowKind, LucideIcon>> = {
  scope: Hash,
  channel: Hash,
  recent: History,
  page: AppWindow,
  command: SquareTerminal,
};

function RowMark({ row, icon, faceIdOf }: SearchRowProps) {
  switch (row.kind) {
    case "person":
      return <Avatar size="sm" id={faceIdOf(row.label)} name={row.label} />;
    case "agent":
      return <AgentRing size="sm" id={faceIdOf(row.label)} name={row.label} />;
    case "ask":
      return <AgentRing size="sm" id={faceIdOf(BUILT_IN_ORCHESTRATOR.name)} name={BUILT_IN_ORCHESTRATOR.name} />;
    case "hit": {
      const Face = row.hit.authorType === "agent" ? AgentRing : Avatar;
      // A hit may come without an author id; the id is then looked up by name, so that the face
      // matches that person's own row.
      return <Face size="sm" id={row.hit.authorId ?? faceIdOf(row.hit.authorName)} name={row.hit.authorName} />;
    }
    default:
      // An item's own icon goes before that of its kind.
      return <Icon icon={icon ?? ICONS[row.kind] ?? Search} className="mark" />;
  }
}

export interface SearchRowProps {
  row: PaletteSearchRow;
  /** The own icon of a page or a command. */
  icon?: LucideIcon;
  faceIdOf: (name: string) => string | null | undefined;
}

export function SearchRow(props: SearchRowProps) {
  const { row } = props;
  return (
    <>
      <RowMark {...props} />
      {row.kind === "hit" ? (
        <Hit row={row} />
      ) : (
        <span className={row.kind === "agent" ? "bot cut" : "cut"}>{row.label}</span>
      )}
      <span className="meta cut">{row.hint}</span>
    </>
  );
}

function Hit({ row: { hit, label } }: { row: Extract<PaletteSearchRow, { kind: "hit" }> }) {
  const segments = splitSnippetHits(hit.snippet);
  const age = relativeTimeText(hit.createdAt);
  // A snippet without segments falls back on the label, which is never blank: it reads "(no text)"
  // when the snippet has no plain text.
  return (
    <span className="palette-hit">
      <span className="cut">{segments.length > 0 ? <MarkedText segments={segments} /> : label}</span>
      <span className="meta cut who">
        {hit.authorName}
        {age && ` · ${age}`}
      </span>
    </span>
  );
}
