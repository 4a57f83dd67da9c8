/*
 * Shows the searchable list of public channels with its filter and sort menu, and the dialog for
 * adding agents. Search text and filter drive what is loaded; the rows are then filtered and
 * sorted here before they are drawn. Joining, opening, asking and adding run through
 * `useChannelActions`, whose notes and joined slugs are laid over the loaded rows by slug.
 * Loading, failure, an empty list and a list cut at the limit are kept apart, so that the user is
 * not told there are no channels when that is not known.
 */
import { Button, EmptyState, Menu, type MenuItem, useMenuButton, usePages } from "@core";
import { SlidersHorizontal } from "lucide-react";
import { useState } from "react";
import { AddMembersModal } from "../../channels";
import { FindBar, ListLoading, PersonalScreen, SEARCH_PAUSE_MS } from "../frame";
import { CHANNEL_DIRECTORY_LIMIT, loadChannelDirectory } from "./channel-directory-client";
import { ChannelDirectoryRow } from "./channel-directory-row";
import {
  CHANNEL_DIRECTORY_SHOW_OPTIONS,
  CHANNEL_DIRECTORY_SORT_OPTIONS,
  type ChannelDirectoryShow,
  type ChannelDirectorySort,
  channelDirectoryEmptyText,
  filterAndSortChannels,
} from "./channel-directory-rules";
import { DirectoryTabs } from "./directory-tabs";
import { useChannelActions } from "./use-channel-actions";
import "./directory.css";

/**
 * Turns options into one group of radio items. The caption sits on the first item only, so it
 * heads the group once.
 */
function choicesOf<V extends string>(
  options: readonly { value: V; label: string }[],
  chosen: V,
  choose: (value: V) => void,
  caption: string,
): MenuItem[] {
  return options.map(({ value, label }, at) => ({
    key: value,
    label,
    role: "menuitemradio",
    checked: value === chosen,
    captionBefore: at === 0 ? caption : undefined,
    onSelect: () => choose(value),
  }));
}

/** The public channels of the workspace, to look around and to join. */
export function ChannelDirectory() {
  const [search, setSearch] = useState("");
  const [show, setShow] = useState<ChannelDirectoryShow>("not-joined");
  const [sort, setSort] = useState<ChannelDirectorySort>("members");
  const filter = useMenuButton();
  const actions = useChannelActions();
  // The sort is not part of what is asked for, so changing it reorders the loaded rows without a
  // request. Typing waits for `SEARCH_PAUSE_MS`; an empty search has no delay, so clearing the
  // field takes effect at once.
  const { items, loading, error, reload } = usePages(
    { search, show },
    {
      // The directory loads a single page: `next` is null, and the user is asked to refine the
      // search instead.
      load: async (wanted) => ({ items: await loadChannelDirectory(wanted.search, wanted.show), next: null }),
      failure: "Could not load the channel directory.",
      delay: search ? SEARCH_PAUSE_MS : 0,
    },
  );
  // This goes by `joined` as the engine told it, before channels joined here are marked. A channel
  // just joined under "Not joined" therefore stays in place and offers Open, instead of vanishing
  // under the pointer.
  const shown = filterAndSortChannels(items, show, sort);
  // Counts the loaded rows, not the shown ones. If 50 channels come back and none is joined,
  // "Joined" shows no rows, yet there may be joined ones beyond the 50; the notice about the limit
  // then takes the place of the empty text.
  const isCut = !loading && !error && items.length >= CHANNEL_DIRECTORY_LIMIT;
  const empty = channelDirectoryEmptyText(search, show);
  // The first sort item is split off because it carries the separator between the two groups.
  const [firstSort, ...otherSorts] = choicesOf(CHANNEL_DIRECTORY_SORT_OPTIONS, sort, setSort, "Sort by");

  return (
    <>
      <FindBar
        label="Search channels"
        placeholder="Search channels by name or topic"
        search={search}
        onSearch={setSearch}
        reload={reload}
        error={error}
      >
        <Button icon={SlidersHorizontal} {...filter.button}>
          Filter: {CHANNEL_DIRECTORY_SHOW_OPTIONS.find(({ value }) => value === show)?.label}
        </Button>
      </FindBar>
      {filter.menu && firstSort && (
        <Menu
          {...filter.menu}
          label="Filter and sort channels"
          items={[
            ...choicesOf(CHANNEL_DIRECTORY_SHOW_OPTIONS, show, setShow, "Show"),
            { ...firstSort, separatorBefore: true },
            ...otherSorts,
          ]}
        />
      )}
      <div className="listing scroll">
        {loading && <ListLoading text="Loading channels..." hasRows={shown.length > 0} bones="messages" />}
        {!loading && !error && !isCut && shown.length === 0 && (
          <EmptyState title={empty.title}>{empty.hint}</EmptyState>
        )}
        <ul aria-label="Channels" aria-busy={loading}>
          {shown.map((listed) => {
            // Lays a join made here over the loaded row, so that the button and the label change
            // without loading again.
            const channel = { ...listed, joined: listed.joined || actions.joinedHere.has(listed.slug) };
            return (
              <ChannelDirectoryRow
                key={channel.slug}
                channel={channel}
                note={actions.notes.get(channel.slug)}
                checking={actions.checking === channel.slug}
                onOpen={() => actions.open(channel)}
                onJoin={() => void actions.join(channel)}
                onAddAgent={() => void actions.addAgent(channel)}
                onAsk={() => actions.ask(channel)}
              />
            );
          })}
        </ul>
        {isCut && (
          <p className="listing-end">
            Showing the first {CHANNEL_DIRECTORY_LIMIT} channels. Refine your search to find others.
          </p>
        )}
      </div>
      {actions.adding && (
        <AddMembersModal
          channelSlug={actions.adding.slug}
          existingMemberIds={actions.adding.memberIds}
          onClose={actions.closeAdding}
          onAdded={() => actions.adding && actions.added(actions.adding.slug)}
        />
      )}
    </>
  );
}

/**
 * Wraps the list in the personal screen, with the tabs that lead to the people directory.
 */
export const ChannelDirectoryHost = () => (
  <PersonalScreen name="cdir-host" title="Channel directory" tools={<DirectoryTabs current="Channels" />}>
    <ChannelDirectory />
  </PersonalScreen>
);
