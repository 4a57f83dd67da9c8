/*
 * Turns all that the search can find into one ordered list of rows, and decides which row is
 * chosen at first and which notice goes with the list. Places, items and agents are ranked against
 * the words, rows for messages follow, the chip and a limit thin them out, and the ask row is put
 * last. The chosen row is then looked for in that finished list. No state is kept here, so the
 * caller passes in everything on each render.
 */
import { type AgentConfig, cutText } from "@core";
import {
  foldForMatch,
  type MessageSearchHit,
  MIN_PALETTE_MESSAGE_QUERY,
  rankByMatch,
  SEARCH_UNAVAILABLE_TEXT,
  sanitizeSearchQuery,
  snippetPlainText,
} from "../../channels";
import type { ListedPlace } from "./listed-places";
import { type PaletteItem, textOfPaletteItem } from "./palette-item";
import { parseScopePrefix, scopeToken } from "./scoped-query";

/**
 * The ask row is added after this limit, so a list can have 51 rows.
 */
const MOST_ROWS = 50;
/**
 * The message search asks for 8 hits; the first 5 are listed, and the row for all channels leads
 * to the full results.
 */
const MOST_HITS = 5;

/** The heading that each kind of row stands under. */
export const GROUP_LABELS = {
  scope: "Search in",
  recent: "Recent searches",
  page: "Pages",
  command: "Commands",
  channel: "Channels",
  person: "People",
  agent: "Agents",
  hit: "Messages",
  messages: "Messages",
  allmessages: "Messages",
  ask: "Ask agent",
} as const;

/**
 * Taken from the headings, so a new kind cannot be used in a row before it has a heading.
 */
export type SearchRowKind = keyof typeof GROUP_LABELS;

/** One line of the search. `ref` is the slug of what it stands for. */
export type PaletteSearchRow = { id: string; group: string; label: string; hint?: string } & (
  | { kind: "recent" | "page" | "command" | "allmessages" | "ask" }
  | { kind: "scope" | "channel" | "person" | "agent" | "messages"; ref: string }
  | { kind: "hit"; ref: string; hit: MessageSearchHit }
);

/** Shows one kind of results only. */
export const SEARCH_PALETTE_CHIPS = [
  { id: "people", label: "People", keeps: ["person"] },
  { id: "channels", label: "Channels", keeps: ["channel", "scope"] },
  { id: "messages", label: "Messages", keeps: ["messages", "hit", "allmessages"] },
  { id: "files", label: "Files", keeps: [] },
  { id: "agents", label: "Agents", keeps: ["agent"] },
  { id: "pages", label: "Pages", keeps: ["page", "command"] },
] as const satisfies readonly { id: string; label: string; keeps: readonly SearchRowKind[] }[];

export type SearchChip = (typeof SEARCH_PALETTE_CHIPS)[number]["id"];

/**
 * Without a chip no entry is found, keeps is undefined and each kind passes. The files chip is
 * different: its list is there but empty, so just the ask row passes.
 */
export function chipAllowsRowKind(chip: SearchChip | null, kind: SearchRowKind): boolean {
  const keeps: readonly SearchRowKind[] | undefined = SEARCH_PALETTE_CHIPS.find(({ id }) => id === chip)?.keeps;
  return kind === "ask" || !keeps || keeps.includes(kind);
}

/** Whether the engine can search all channels; unknown until it has answered. */
export type MessageAvailability = "unknown" | "ok" | "unavailable";

export interface PaletteSearch {
  /**
   * The text as typed, untrimmed: a space after in:general ends the channel's name, and trimming
   * would hide that.
   */
  query: string;
  /** The channel that is searched alone. */
  scope: string | null;
  chip: SearchChip | null;
  items: readonly PaletteItem[];
  places: readonly ListedPlace[];
  agents: readonly AgentConfig[];
  recent: readonly string[];
  /** The channel on screen. */
  contextSlug: string | null;
  hits: readonly MessageSearchHit[];
  messageAvailability: MessageAvailability;
}

/**
 * A channel that is not among the listed places is shown by its slug.
 */
export const placeName = (places: readonly ListedPlace[], slug: string): string =>
  places.find((place) => place.slug === slug)?.name ?? slug;

const quoted = (text: string, max: number) => `"${text.length > max ? `${cutText(text, max)}...` : text}"`;

/**
 * Each group other than "Pages" counts as a command.
 */
const kindOfItem = ({ group }: PaletteItem) => (group === "Pages" ? "page" : "command");

/**
 * The order in which rows are pushed is the order on screen. In a scope, places, agents and hits
 * from all channels are left out: "pear" in general, with no chip, gives the row that searches
 * that channel and the ask row.
 */
export function buildPaletteSearchRows(search: PaletteSearch): PaletteSearchRow[] {
  const { scope, chip, items, places, agents, recent, contextSlug, hits, messageAvailability } = search;
  const channels = places.filter(({ personId }) => personId === null);
  const people = places.filter(({ personId }) => personId !== null);
  const query = search.query.trim();
  const byNameAndSlug = ({ name, slug }: ListedPlace) => `${name} ${slug}`;
  // The chip filters before the cut, so kinds that are hidden do not use up the 50 rows. Without a
  // chip, the rows pushed last are the first to be lost, which are those for messages.
  const allowed = (rows: PaletteSearchRow[]) =>
    rows.filter(({ kind }) => chipAllowsRowKind(chip, kind)).slice(0, MOST_ROWS);

  // While the text is just "in:gen", channels that match "gen" are offered and nothing else, not
  // even the ask row. A bare "in:" gives an empty string, which is not null, so it takes this
  // branch too.
  const partialScope = scope === null ? parseScopePrefix(search.query) : null;
  if (partialScope !== null) {
    return allowed(
      rankByMatch(channels, partialScope, byNameAndSlug).map(({ slug, name }) => ({
        id: `scope:${slug}`,
        kind: "scope",
        group: GROUP_LABELS.scope,
        label: name,
        hint: scopeToken(slug),
        ref: slug,
      })),
    );
  }

  const rows: PaletteSearchRow[] = [];
  if (scope === null) {
    if (!query) {
      for (const text of recent) {
        rows.push({ id: `recent:${text}`, kind: "recent", group: GROUP_LABELS.recent, label: text });
      }
    }
    for (const kind of ["page", "command"] as const) {
      const ofKind = items.filter((item) => kindOfItem(item) === kind);
      for (const { id, label, hint } of rankByMatch(ofKind, query, textOfPaletteItem)) {
        rows.push({ id, kind, group: GROUP_LABELS[kind], label, hint });
      }
    }
    for (const { slug, name } of rankByMatch(channels, query, byNameAndSlug)) {
      const hint = `#${slug}`;
      rows.push({ id: `chan:${slug}`, kind: "channel", group: GROUP_LABELS.channel, label: name, hint, ref: slug });
    }
    for (const { slug, name } of rankByMatch(people, query, (person) => person.name)) {
      const hint = "Direct message";
      rows.push({ id: `person:${slug}`, kind: "person", group: GROUP_LABELS.person, label: name, hint, ref: slug });
    }
    // A missing description becomes an empty text; otherwise the word "undefined" would be
    // searched along with the name.
    const agentText = ({ name, slug, description = "" }: AgentConfig) => `${name} ${slug} ${description}`;
    for (const { slug, name } of rankByMatch(agents, query, agentText)) {
      const hint = "Ask this agent";
      rows.push({ id: `agent:${slug}`, kind: "agent", group: GROUP_LABELS.agent, label: name, hint, ref: slug });
    }
  }

  // The length is that of the cleaned words, so characters that the cleaning removes do not count.
  // An engine that has not answered yet is taken as able to search.
  const searchesAll =
    scope === null &&
    sanitizeSearchQuery(query).length >= MIN_PALETTE_MESSAGE_QUERY &&
    messageAvailability !== "unavailable";
  if (searchesAll) {
    for (const hit of hits.slice(0, MOST_HITS)) {
      rows.push({
        id: `hit:${hit.messageId}`,
        kind: "hit",
        group: GROUP_LABELS.hit,
        label: snippetPlainText(hit.snippet) || "(no text)",
        hint: `#${hit.channelSlug}`,
        ref: hit.channelSlug,
        hit,
      });
    }
  }
  // A chosen scope goes before the channel on screen.
  const oneChannel = scope ?? contextSlug;
  if (query && oneChannel) {
    const name = placeName(places, oneChannel);
    rows.push({
      id: `messages:${oneChannel}`,
      kind: "messages",
      group: GROUP_LABELS.messages,
      label: `Search messages in #${name}`,
      hint: "See all results",
      ref: oneChannel,
    });
  }
  if (searchesAll) {
    rows.push({
      id: "allmessages",
      kind: "allmessages",
      group: GROUP_LABELS.allmessages,
      label: `Search all channels for ${quoted(query, 40)}`,
      hint: "See all results",
    });
  }
  const shown = allowed(rows);
  if (!query) return shown;
  const label = `Ask agent about ${quoted(query, 60)}`;
  // Added after the filter and the cut, so neither can remove it.
  return [...shown, { id: "ask", kind: "ask", group: GROUP_LABELS.ask, label, hint: "Opens a draft" }];
}

/**
 * Hits and the rows that lead to message results are missing on purpose of findTyped: they would
 * hold the typed words nearly always and say nothing about a place.
 */
const PLACES: readonly SearchRowKind[] = ["page", "command", "channel", "person", "agent"];

/**
 * The place that has what was typed as its name, else the first that holds it as it stands. Pages and commands come
 * before channels, also those in which only the letters come in order; Enter must not open one of them in place of the
 * channel that was meant.
 */
export function findTyped(rows: readonly PaletteSearchRow[], query: string): PaletteSearchRow | undefined {
  const typed = foldForMatch(query.trim());
  // Any text includes the empty one, so without this the first page would be chosen ahead of the
  // recent searches.
  if (!typed) return undefined;
  const holds = ({ label, hint = "" }: PaletteSearchRow) => foldForMatch(`${label} ${hint}`).includes(typed);
  const found = rows.filter((row) => PLACES.includes(row.kind) && holds(row));
  // For "general", a page "General settings" and a later channel "General" both hold the words;
  // the channel wins, as its whole label is equal.
  return found.find(({ label }) => foldForMatch(label) === typed) ?? found[0];
}

/** What a user should know about the results. */
export function paletteSearchNotice(
  chip: SearchChip | null,
  scoped: boolean,
  availability: MessageAvailability,
): string | null {
  if (chip === "files") return "File search is not available yet. Use the Files tab inside a channel.";
  // Without a chip the short text is enough. The chips for other kinds get no notice, since
  // messages do not concern them.
  if (chip === null && availability === "unavailable") return SEARCH_UNAVAILABLE_TEXT;
  // An unknown availability would count as missing here, so SearchNotice passes "ok" in its place.
  if (chip !== "messages" || availability === "ok") return null;
  const way = scoped ? "" : " Scope with in:#channel, or open a channel first.";
  return `Messages are searched one channel at a time.${way} ${SEARCH_UNAVAILABLE_TEXT}`;
}
