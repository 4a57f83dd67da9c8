/*
 * Draws the side column of the missions page: a field to open a mission by id or link, a filter,
 * the list and the repeating missions. The list and its loading state come from the parent, while
 * the filter and the typed text live here. Where the list came from decides much of the view,
 * since creating and repeating missions are offered only with the server's list. Items and the
 * form both lead to openMission, and the choice comes back as selectedId.
 */
import { Bones, Button, Clamp, EmptyState, Icon, IconButton, mergeClassNames, openPlace, takeLostFocus } from "@core";
import { ArrowLeft, Link, Plus, RefreshCw, Target } from "lucide-react";
import { type FormEvent, useState } from "react";
import { openMission } from "../cards";
import { cleanText, missionStatusInfo } from "../mission";
import type { MissionListEntry } from "../reading";
import { RepeatingMissionsPanel } from "../repeats/repeating-missions-panel";
import { filterMissions, MISSION_LIST_FILTERS, type MissionFilter } from "./mission-filters";
import { parseMissionIdInput } from "./parse-mission-id-input";
import type { useMissionList } from "./use-mission-list";

export interface BrowseMissionsProps {
  list: ReturnType<typeof useMissionList>;
  /**
   * Marks the current item in the list; a mission that the list or filter leaves out is marked
   * nowhere.
   */
  selectedId: string | null;
  isCreating: boolean;
  onNew: () => void;
  /** Raised to load the repeating missions anew. */
  repeatsKey: number;
  onReloadRepeats: () => void;
  /**
   * Handed on to the panel of repeating missions, which is mounted only while the list is the
   * server's.
   */
  onRepeatsAvailable: (available: boolean) => void;
}

/** The side of the page: all missions, and those that repeat. */
export function BrowseMissions(props: BrowseMissionsProps) {
  const { list, selectedId, isCreating, onNew, repeatsKey, onReloadRepeats, onRepeatsAvailable } = props;
  const { items, loading, origin } = list;
  const [filter, setFilter] = useState<MissionFilter>("all");
  // Filtering happens over the loaded items alone. The view needs both lists: an empty items while
  // loading shows the placeholder, and an empty shown afterwards shows a note.
  const shown = filterMissions(items, filter);
  // A null origin is neither case: the heading already reads "Your missions", but "New mission"
  // and the repeating missions wait until the origin is "server".
  const isServer = origin === "server";
  // One button refreshes both lists. Its busy state follows the missions alone, as the repeating
  // ones load in their own panel.
  const reload = () => {
    void list.reload();
    onReloadRepeats();
  };
  return (
    <>
      <header className="side-head">
        <IconButton
          icon={ArrowLeft}
          label="Back to chat"
          tooltipPlacement="bottom-start"
          onClick={() => openPlace({ kind: "page", path: "/chat" })}
        />
        <h1 ref={takeLostFocus} tabIndex={-1}>
          <Icon icon={Target} />
          Missions
        </h1>
        {isServer && (
          <Button small icon={Plus} disabled={isCreating} onClick={onNew}>
            New mission
          </Button>
        )}
      </header>
      <OpenMissionForm />
      {/* biome-ignore lint/a11y/useSemanticElements: a row of buttons */}
      <div className="seg quiet mission-filter" role="group" aria-label="Filter missions">
        {MISSION_LIST_FILTERS.map(({ value, label }) => (
          <button key={value} type="button" aria-pressed={value === filter} onClick={() => setFilter(value)}>
            {label}
          </button>
        ))}
      </div>
      <div className="side-scroll scroll">
        <div className="sec">
          <span className="sec-label grow">
            {isServer || origin === null ? "Your missions" : "Recently opened on this device"}
          </span>
          <IconButton
            icon={RefreshCw}
            size="sm"
            className="stay"
            label="Reload missions"
            busy={loading}
            onClick={reload}
          />
        </div>
        {loading && items.length === 0 && <Bones label="Loading missions..." />}
        {shown.length > 0 && (
          <ul aria-label="Missions" aria-busy={loading || undefined}>
            {shown.map((entry) => (
              <li key={entry.id}>
                <MissionItem entry={entry} isCurrent={entry.id === selectedId} />
              </li>
            ))}
          </ul>
        )}
        {!loading && shown.length === 0 && <NoMissions hasOthers={items.length > 0} isServer={isServer} />}
        {list.next && (
          <button
            type="button"
            className="more-row"
            disabled={loading || list.loadingMore}
            onClick={() => void list.loadMore()}
          >
            Load more
          </button>
        )}
        {isServer && <RepeatingMissionsPanel reloadKey={repeatsKey} onAvailability={onRepeatsAvailable} />}
      </div>
    </>
  );
}

function OpenMissionForm() {
  const [text, setText] = useState("");
  const [isRefused, setRefused] = useState(false);
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Blank text ends here without a refusal.
    if (!text.trim()) return;
    const id = parseMissionIdInput(text);
    // Set before the return, so a good id also clears an earlier refusal. A refused text stays in
    // the field to be corrected, and an accepted one is cleared before the mission opens.
    setRefused(!id);
    if (!id) return;
    setText("");
    openMission(id);
  };
  return (
    <>
      <form className="find" onSubmit={submit}>
        <Icon icon={Link} size="sm" />
        <input
          aria-label="Open a mission by id or link"
          placeholder="Mission id or qor://mission link"
          maxLength={120}
          value={text}
          aria-invalid={isRefused || undefined}
          onChange={(event) => {
            setText(event.target.value);
            // The refusal was about the old text, so it goes with the first change.
            setRefused(false);
          }}
        />
        <Button type="submit" kind="quiet" small disabled={!text.trim()}>
          Open
        </Button>
      </form>
      {isRefused && (
        <p className="mission-refusal tone-danger" role="alert">
          Enter a mission id or an qor://mission link.
        </p>
      )}
    </>
  );
}

/**
 * An entry can lack its summary. The row then still opens the mission by its id, with the general
 * icon and its note, or "Loading..." when there is no note.
 */
function MissionItem({ entry: { id, summary, note }, isCurrent }: { entry: MissionListEntry; isCurrent: boolean }) {
  // cleanText gives "" for a title that is missing or not a text, and the first eight characters
  // of the id take its place.
  const title = cleanText(summary?.title, 300) || `Mission ${id.slice(0, 8)}`;
  // The summary's own terminal flag goes along, though only label, tone and icon are used here.
  const info = summary && missionStatusInfo(summary.status, summary.terminal);
  // Approvals and questions count together: 1 and 2 show as "3 waiting on you". Above zero the row
  // is also styled as unread.
  const waiting = summary ? summary.totals.pendingApprovals + summary.totals.pendingInputs : 0;
  return (
    <button
      type="button"
      className={mergeClassNames("item", waiting > 0 && "unread")}
      aria-current={isCurrent || undefined}
      onClick={() => openMission(id)}
    >
      <span className={mergeClassNames("mark", info?.tone && `tone-${info.tone}`)}>
        <Icon icon={info?.icon ?? Target} />
      </span>
      <span className="item-body">
        <Clamp className="item-title" title={title}>
          {title}
        </Clamp>
        <span className="item-line">
          <span className="meta grow">{info?.label ?? note ?? "Loading..."}</span>
          {waiting > 0 && <span className="waits-count">{waiting} waiting on you</span>}
        </span>
      </span>
    </button>
  );
}

function NoMissions({ hasOthers, isServer }: { hasOthers: boolean; isServer: boolean }) {
  // Checked first, because missions hidden by the filter call for another filter and not for
  // advice on how to get a mission.
  if (hasOthers) return <EmptyState title="Nothing matches">Try another filter.</EmptyState>;
  return (
    <EmptyState title="No missions yet">
      {isServer
        ? "Missions you start, or confirm from a chat, show up here."
        : "Missions you open from a chat, a run or a shared link show up here."}
    </EmptyState>
  );
}
