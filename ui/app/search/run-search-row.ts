/*
 * Carries out the row that the user picked in the search palette. The row's kind decides the
 * course: a recent search or a scope changes the question and keeps the palette open, an agent or
 * ask row hands over the words with the results found so far, and the others open a place, a
 * search pane, a message or a command. Where a row leads away at once, the query is remembered and
 * the palette closed before the target opens.
 */
import { openPlace } from "@core";
import {
  buildSearchAskPrompt,
  handQuestionToAgent,
  MESSAGE_GONE_TEXT,
  ORCHESTRATOR_AGENT_SLUG,
  openSearchPane,
  searchHitSummary,
} from "../../channels";
import type { PaletteItem } from "./palette-item";
import type { PaletteSearchRow, SearchRowKind } from "./search-rows";
import type { SearchState } from "./use-search-state";

const FALLBACK_CHANNEL = "general";
/** These rows lead to results; they are none themselves. */
const NOT_COPIED: readonly SearchRowKind[] = ["ask", "recent", "scope", "allmessages"];

export interface SearchRowEffects {
  search: SearchState;
  items: readonly PaletteItem[];
  onClose: () => void;
  focusInput: () => void;
}

/** Does what a line of the search stands for. */
export function runSearchRow(row: PaletteSearchRow, effects: SearchRowEffects): void {
  const { search, items, onClose, focusInput } = effects;
  const query = search.query.trim();
  const leave = () => {
    search.remember();
    onClose();
  };
  const askAgent = (slug: string, rows: readonly PaletteSearchRow[]) => {
    const snippets = rows
      .filter(({ kind }) => !NOT_COPIED.includes(kind))
      .map((found) => ({ kind: found.group, text: found.kind === "hit" ? searchHitSummary(found.hit) : found.label }));
    leave();
    handQuestionToAgent(slug, buildSearchAskPrompt({ query, scope: search.scope, snippets }));
  };

  switch (row.kind) {
    case "recent":
      search.ask({ query: row.label });
      focusInput();
      break;
    case "scope":
      search.ask({ scope: row.ref, query: "" });
      focusInput();
      break;
    case "ask":
      askAgent(ORCHESTRATOR_AGENT_SLUG, search.rows);
      break;
    case "agent": {
      // With the agents chip on, this leaves at most the ask row, which is not copied either, so
      // the prompt then has no snippets.
      const others = search.rows.filter(({ kind }) => kind !== "agent");
      askAgent(row.ref, others);
      break;
    }
    case "messages":
      leave();
      openSearchPane(row.ref, query);
      break;
    case "allmessages": {
      // The pane is opened on a channel even when all are searched: the one on screen, else the
      // first place that is no person.
      const channel =
        search.contextSlug ?? search.places.find(({ personId }) => personId === null)?.slug ?? FALLBACK_CHANNEL;
      leave();
      openSearchPane(channel, query, Date.now(), true);
      break;
    }
    case "hit":
      search.remember();
      // The palette stays open until the outcome is known, so that a message that is gone can be
      // reported in it.
      void search.openHit(row.hit).then((outcome) => {
        if (outcome === "opened") onClose();
        else if (outcome === "gone") search.setNotice(MESSAGE_GONE_TEXT);
      });
      break;
    case "channel":
    case "person":
      leave();
      openPlace({ kind: "channel", slug: row.ref });
      break;
    case "page":
    case "command": {
      const item = items.find(({ id }) => id === row.id);
      // An item that has left the list since leaves the palette open and the query unsaved.
      if (!item) return;
      leave();
      item.run();
    }
  }
}
