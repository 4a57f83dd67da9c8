/*
 * Shows the search on top of the side pane stack, either over all channels or within the channel
 * on screen. SearchSidePane picks one of two bodies and wraps it in the common frame; each body
 * turns presses on hits into opening or jumping, and hands questions about the results to the
 * orchestrator agent. In "replace" mode the pane covers the messages, so going to a hit also
 * closes it, while in "split" mode it stays open.
 */
import { type PaneLayout, quoteUntrustedText } from "@core";
import { useState } from "react";
import {
  buildInChannelAskPrompt,
  buildSearchAskPrompt,
  handQuestionToAgent,
  ORCHESTRATOR_AGENT_SLUG,
} from "../ask-agent";
import type { SidePaneEntry } from "../side-panes/side-pane";
import { SidePaneFrame } from "../side-panes/side-pane-frame";
import { AllChannelsSearchPane } from "./all-channels-search-pane";
import type { InChannelSearchResult } from "./in-channel-result";
import { InChannelSearchPane, type SearchChannel } from "./in-channel-search-pane";
import { useSearchHitOpener } from "./open-search-hit";
import { type MessageSearchHit, searchHitSummary } from "./search-hit";
import "./search.css";

const MAX_TITLE_QUERY = 24;
const MAX_SUMMARY = 120;

export interface SearchPaneContext {
  top: SidePaneEntry | undefined;
  mode: PaneLayout;
  slug: string;
  isDm: boolean;
  /** What the channel is called. */
  place: string;
  /** The last answer of the channel's own search. */
  results: readonly unknown[];
  /**
   * The query that `results` belongs to. It is handed on beside the pane's own query, so an older
   * answer can be told apart.
   */
  resultQuery: string;
  onSearch: SearchChannel;
  close: () => void;
  jump: (messageId: string) => void;
}

export const searchPaneTitle = (query: string): string => `Search "${quoteUntrustedText(query, MAX_TITLE_QUERY)}" in`;

/**
 * The event carries no detail, so the query is not passed along to whoever listens.
 */
const openFullSearch = () => window.dispatchEvent(new Event("qor:open-palette"));

/** What a search has found, beside the messages of the channel on screen. */
export function SearchSidePane({ ctx }: { ctx: SearchPaneContext }) {
  const { top, mode, place, close } = ctx;
  if (top?.kind !== "search") return null;
  const { query, all } = top;
  // Two component types, so switching the scope mounts a new body, as a new query does through the
  // key. A `goneId` of an older search therefore cannot linger.
  const Pane = all ? EverywherePane : ChannelPane;
  return (
    <SidePaneFrame
      title={searchPaneTitle(query)}
      sub={all ? "All channels" : place}
      label="Search results"
      mode={mode}
      onClose={close}
    >
      <Pane key={query} ctx={ctx} query={query} />
    </SidePaneFrame>
  );
}

interface PaneProps {
  ctx: SearchPaneContext;
  query: string;
}

function EverywherePane({ ctx: { mode, close }, query }: PaneProps) {
  const [goneId, setGoneId] = useState<string | null>(null);
  const openHit = useSearchHitOpener();
  const open = async (hit: MessageSearchHit) => {
    // The notice of an earlier press goes first. After that "gone" keeps the pane open so that the
    // row can say so, and any outcome besides "opened" leaves it open too.
    setGoneId(null);
    const outcome = await openHit(hit);
    if (outcome === "gone") setGoneId(hit.messageId);
    else if (outcome === "opened" && mode === "replace") close();
  };
  const ask = (hits: MessageSearchHit[]) => {
    const snippets = hits.map((hit) => ({
      kind: "message",
      text: quoteUntrustedText(searchHitSummary(hit), MAX_SUMMARY),
    }));
    handQuestionToAgent(ORCHESTRATOR_AGENT_SLUG, buildSearchAskPrompt({ query, snippets }));
  };
  return (
    <AllChannelsSearchPane
      query={query}
      goneId={goneId}
      onOpenHit={(hit) => void open(hit)}
      onAsk={ask}
      onFullSearch={openFullSearch}
    />
  );
}

function ChannelPane({ ctx, query }: PaneProps) {
  const { mode, slug, isDm, close, jump } = ctx;
  // The hit belongs to the channel on screen, so its id is enough for `jump` and
  // useSearchHitOpener is not needed.
  const open = ({ id }: InChannelSearchResult) => {
    // The messages stand where the pane is.
    if (mode === "replace") close();
    jump(id);
  };
  return (
    <InChannelSearchPane
      query={query}
      results={ctx.results}
      resultQuery={ctx.resultQuery}
      onSearch={ctx.onSearch}
      onOpenHit={open}
      onAsk={(results) =>
        handQuestionToAgent(
          ORCHESTRATOR_AGENT_SLUG,
          buildInChannelAskPrompt({ query, slug: isDm ? null : slug, results }),
        )
      }
      onFullSearch={openFullSearch}
    />
  );
}
