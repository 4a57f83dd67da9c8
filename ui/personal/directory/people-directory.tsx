/*
 * Renders a searchable grid of people and agents that loads page by page, with two actions on a
 * card: hand over a task or open a chat. The search text and the filter together decide which list
 * is loaded, and each loaded member is turned into a card during rendering. Both actions write
 * failures into one map of notes keyed by card id, so a message appears in the card it belongs to.
 * Handing over is synchronous, while opening a chat goes through a one-at-a-time runner whose
 * current key marks the busy card.
 */
import { EmptyState, useOneAtATime, usePages } from "@core";
import { useState } from "react";
import { type DirectoryPerson, handQuestionToAgent } from "../../channels";
import { FindBar, ListLoading, LoadMore, PersonalScreen, SEARCH_PAUSE_MS } from "../frame";
import { DirectoryTabs } from "./directory-tabs";
import { openDirectoryBotChat } from "./open-bot-chat";
import { PeopleDirectoryCard } from "./people-directory-card";
import { loadPeopleDirectory } from "./people-directory-client";
import {
  type DirectoryCard,
  PEOPLE_DIRECTORY_FILTERS,
  type PeopleDirectoryFilter,
  personTaskDraft,
  TASK_ROUTER_SLUG,
  toDirectoryCard,
} from "./people-directory-rules";
import { useRowNotes } from "./row-note";
import "./directory.css";

/** The people and agents of the workspace, to give them work or to talk to them. */
export function PeopleDirectory() {
  const [search, setSearch] = useState("");
  const [filter, setFilter] = useState<PeopleDirectoryFilter>("all");
  const { notes, note } = useRowNotes();
  const { running: opening, run } = useOneAtATime();
  // The pause depends on the search text alone. With an empty field a change of filter has no
  // delay, while with text typed even a filter change gets the 300 ms.
  const people = usePages(
    { search, filter },
    {
      async load(wanted, cursor) {
        // The state holds the filter's value, but the request wants the `type` of the matching
        // entry, so it is looked up here.
        const type = PEOPLE_DIRECTORY_FILTERS.find(({ value }) => value === wanted.filter)?.type;
        const { members, nextCursor } = await loadPeopleDirectory({ q: wanted.search, type, cursor });
        return { items: members, next: nextCursor };
      },
      failure: "Could not load the people directory.",
      moreFailure: "Could not load more people.",
      delay: search ? SEARCH_PAUSE_MS : 0,
    },
  );
  const { items, loading, loadingMore, moreError, reload, loadMore } = people;
  // One banner serves both failures. The retry handed to it is chosen by `moreError`, so that a
  // failed further page is asked for again on its own.
  const error = people.error ?? moreError;

  const assign = (card: DirectoryCard, person: DirectoryPerson) => {
    // Called without a text, this removes the old note, so an earlier failure does not stand
    // beside a new attempt.
    note(card.id);
    const isOpen = handQuestionToAgent(TASK_ROUTER_SLUG, personTaskDraft(card, person));
    if (!isOpen) note(card.id, "err", "Could not prepare the task draft. Try again.");
  };
  const openChat = (card: DirectoryCard) =>
    run(card.id, async () => {
      note(card.id);
      // A rejection becomes false, so a thrown failure and a refused opening end in the same note.
      const isOpen = await openDirectoryBotChat(card).catch(() => false);
      if (!isOpen) note(card.id, "err", "Could not open the chat. Try again.");
    });

  return (
    <>
      <FindBar
        label="Search people and agents"
        placeholder="Search people and agents by name"
        search={search}
        onSearch={setSearch}
        reload={reload}
        error={error}
        retry={moreError ? loadMore : reload}
      >
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as this row */}
        <span className="seg quiet" role="group" aria-label="Show">
          {PEOPLE_DIRECTORY_FILTERS.map(({ value, label }) => (
            <button key={value} type="button" aria-pressed={value === filter} onClick={() => setFilter(value)}>
              {label}
            </button>
          ))}
        </span>
      </FindBar>
      <div className="listing scroll">
        {loading && <ListLoading text="Loading people..." hasRows={items.length > 0} bones="messages" />}
        {!loading && !error && items.length === 0 && (
          <EmptyState title={search.trim() ? "No one matches that search." : "No one to show here yet."}>
            Try another name or filter.
          </EmptyState>
        )}
        <ul className="people-grid" aria-label="People and agents" aria-busy={loading}>
          {items.map((person) => {
            // The card's id is the React key, the key of its note and the key of the running chat,
            // so it has to stay the same for a person between renders.
            const card = toDirectoryCard(person);
            return (
              <PeopleDirectoryCard
                key={card.id}
                card={card}
                note={notes.get(card.id)}
                opening={opening === card.id}
                onAssign={() => assign(card, person)}
                onOpenChat={() => void openChat(card)}
              />
            );
          })}
        </ul>
        {people.hasMore && <LoadMore loading={loadingMore} onLoad={() => void loadMore()} />}
      </div>
    </>
  );
}

export const PeopleDirectoryHost = () => (
  <PersonalScreen name="cdir-host" title="People directory" tools={<DirectoryTabs current="People" />}>
    <PeopleDirectory />
  </PersonalScreen>
);
