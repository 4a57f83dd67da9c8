/*
 * Draws the activity screen, either around the user or for one channel, in a classic or a new
 * skin. `useActivityFeed` holds the list, tab, filters and read marks; the parts here only show
 * that model and hand presses back to it. The personal feed in the new skin is drawn as an inbox
 * with a detail pane, and the other three combinations as a list by days. Opening an entry works
 * out its source first and then calls `onNavigate`.
 */
import {
  Banner,
  Bones,
  Button,
  Chip,
  Count,
  EmptyState,
  Icon,
  IconButton,
  LinkButton,
  Switch,
  Tabs,
  Tooltip,
  takeLostFocus,
  useKeptFocus,
} from "@core";
import { CheckCheck, Inbox, ListFilter } from "lucide-react";
import { useState } from "react";
import type { Skin } from "../../channels";
import { ActivityInbox } from "./activity-inbox";
import type { ActivityRecord } from "./activity-record";
import { type ActivitySource, describeActivity, isMention, relativeActivityTime, sourceOf } from "./activity-rules";
import { ACTIVITY_TABS, ACTIVITY_TYPE_FILTERS, ACTIVITY_TYPES, type ActivityTab } from "./activity-types";
import { actorUnreadCounts } from "./actor-filter";
import { ActorFilterToggle } from "./actor-filter-toggle";
import { DayList } from "./day-list";
import { type ActivityFeedModel, useActivityFeed } from "./use-activity-feed";
import "../personal.css";
import "./activity.css";

/**
 * All of these but `skin` and `onNavigate` go on to `useActivityFeed` untouched.
 */
export interface ActivityFeedProps {
  /** The channel whose activity it is; of no meaning in the personal feed. */
  channelSlug: string;
  /**
   * Chooses between tabs with an actor filter for the user and filters by type for a channel.
   */
  isPersonal: boolean;
  /**
   * Classic when left out.
   */
  skin?: Skin;
  /** Rows lead somewhere only with this. */
  onNavigate?: (slug: string, messageId: string | null, target?: Pick<ActivitySource, "threadRootId">) => void;
  initialTab?: ActivityTab;
  /** What has come in since the feed was loaded. */
  newActivities?: readonly ActivityRecord[];
}

/**
 * What the smaller parts have in common, bundled so that it can be spread into each of them.
 */
interface Part {
  feed: ActivityFeedModel;
  isPersonal: boolean;
  skin: Skin;
}

/** What happened around the user, or in one channel. */
export function ActivityFeed({ skin = "classic", onNavigate, ...options }: ActivityFeedProps) {
  const { isPersonal, channelSlug } = options;
  const feed = useActivityFeed(options);
  const [filtersOpen, setFiltersOpen] = useState(false);
  const part = { feed, isPersonal, skin };
  // Works together with `takeLostFocus` on the heading: when a focused button vanishes, as "Mark
  // all read" does once nothing is unread, the heading takes the focus. Its `tabIndex` of -1 lets
  // it do so without becoming a stop for the Tab key.
  const screen = useKeptFocus<HTMLElement>();

  const openSource = (record: ActivityRecord) => {
    // In a channel its slug is handed along. In the personal feed there is none to offer, so a
    // record without a channel of its own has no source and leads nowhere.
    const source = sourceOf(record, isPersonal ? undefined : channelSlug);
    if (!source) return;
    const { slug, messageId, threadRootId } = source;
    // A reply in thread "m-0" passes that id as its target, and a message outside a thread passes
    // no target at all.
    onNavigate?.(slug, messageId, threadRootId ? { threadRootId } : undefined);
  };

  const isNew = skin === "new";
  // A failure of the list itself goes before one of loading more. The Retry button makes the same
  // distinction, so it repeats the request whose error is shown.
  const error = feed.loaded.error ?? feed.moreError;
  // Approvals join the inbox only under the tab "all" and with no actor filter at work, since they
  // are not part of what tabs and filters narrow. The inbox gets no empty text after a failed
  // load, because the banner already gives the reason and "No activity yet" would contradict it.
  return (
    <main ref={screen} className="screen activity">
      <header className="screen-head">
        <h1 ref={takeLostFocus} className="head-title grow" tabIndex={-1}>
          <Icon icon={Inbox} />
          <span className="cut">{isPersonal ? "Activity" : "Activity Feed"}</span>
          {!isNew && <span className="meta">({feed.total})</span>}
          {!isNew && <Count value={feed.unread} />}
        </h1>
        {isPersonal && isNew && <ActorFilter {...part} />}
        {!isNew && feed.unread > 0 && (
          <Button kind="quiet" small title="Mark all as read" onClick={feed.markAllRead}>
            Clear
          </Button>
        )}
        {isPersonal && <UnreadSwitch feed={feed} />}
        {!isPersonal && !isNew && (
          <Button small icon={ListFilter} aria-expanded={filtersOpen} onClick={() => setFiltersOpen(!filtersOpen)}>
            {feed.types.length > 0 ? `${feed.types.length} filters` : "Filter"}
          </Button>
        )}
        {isNew && feed.unread > 0 && (
          <IconButton
            icon={CheckCheck}
            label="Mark all read"
            tooltipPlacement="bottom-end"
            onClick={feed.markAllRead}
          />
        )}
      </header>
      {isPersonal && <PersonalTabs {...part} />}
      {!isPersonal && isNew && <TypePills feed={feed} />}
      {!isPersonal && !isNew && filtersOpen && <TypeChips feed={feed} />}
      {feed.markError && <Banner tone="danger">{feed.markError}</Banner>}
      {error && (
        <Banner
          tone="danger"
          action={
            <Button small onClick={() => (feed.loaded.error ? void feed.loaded.reload() : feed.loadMore())}>
              Retry
            </Button>
          }
        >
          {error}
        </Banner>
      )}
      {isPersonal && isNew ? (
        <ActivityInbox
          activities={feed.records}
          approvalsEnabled={feed.tab === "all" && (feed.actor === "all" || !feed.actorFilterSupported)}
          isMention={(record) => isMention(record, feed.reader)}
          watermark={feed.watermark}
          loading={feed.loaded.value === undefined && !feed.loaded.error}
          empty={feed.loaded.error ? null : emptyTexts(part)}
          hasMore={feed.hasMore}
          loadingMore={feed.loadingMore}
          onLoadMore={feed.loadMore}
          describe={(record) => describeActivity(record, feed.reader)}
          relativeTime={relativeActivityTime}
          onOpenSource={openSource}
        />
      ) : (
        <FeedList {...part} onOpen={onNavigate && openSource} />
      )}
    </main>
  );
}

/**
 * Without `onOpen` the rows lead nowhere; the feed passes it only when it was given `onNavigate`.
 */
function FeedList({ onOpen, ...part }: Part & { onOpen?: (record: ActivityRecord) => void }) {
  const { feed, isPersonal, skin } = part;
  // An undefined value means that no load has succeeded yet. Placeholders stand for a load under
  // way, and nothing is drawn after a failure, which the banner tells.
  if (feed.loaded.value === undefined) return feed.loaded.error ? null : <Bones shape="messages" count={4} />;
  const empty = emptyTexts(part);
  // No records with more to come is not an empty feed. It falls through to the list, which still
  // offers to load the rest.
  if (feed.records.length === 0 && !feed.hasMore) {
    // A list can have loaded before and fail on a reload; then nothing here claims that there is
    // no activity.
    return feed.loaded.error ? null : <EmptyState title={empty.title}>{empty.body}</EmptyState>;
  }
  return (
    <DayList
      records={feed.records}
      skin={skin}
      namesChannels={isPersonal}
      onOpen={onOpen}
      more={feed.hasMore ? { loading: feed.loadingMore, load: feed.loadMore } : undefined}
    />
  );
}

/**
 * The order of the cases matters: the switch for unread entries decides first, in both skins and
 * under every tab, because an empty list then says nothing about whether there was ever any
 * activity.
 */
function emptyTexts({ feed, isPersonal, skin }: Part): { title: string; body: string } {
  const isNew = skin === "new";
  if (feed.unreadOnly) return { title: "No unread activity", body: `You're all caught up${isNew ? "." : ""}` };
  if (!isNew) {
    const body = isPersonal ? "Your activity will appear here" : "Channel activity will appear here";
    return { title: "No activity yet", body };
  }
  // In lower case because it stands in the middle of the title. For the tab "all" it is not used.
  const label = ACTIVITY_TABS.find(({ value }) => value === feed.tab)?.label.toLowerCase();
  const title = feed.tab === "all" ? "No activity yet" : `No ${label} yet`;
  return { title, body: "Your activity will show up here." };
}

/**
 * Draws nothing where the filter is not supported. The new skin has it in the head, the classic
 * one at the end of the row of tabs.
 */
const ActorFilter = ({ feed, skin }: Part) =>
  feed.actorFilterSupported && (
    <ActorFilterToggle
      value={feed.actor}
      onChange={feed.chooseActor}
      counts={actorUnreadCounts(feed.summary)}
      skin={skin}
    />
  );

/**
 * Turning this on also changes the text of an empty list, since `emptyTexts` asks for `unreadOnly`
 * before anything else.
 */
const UnreadSwitch = ({ feed }: { feed: ActivityFeedModel }) => (
  <Tooltip label="Show only items since your last visit" placement="bottom-end">
    {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is in it */}
    <label className="check">
      <Switch label="Unreads" checked={feed.unreadOnly} onChange={feed.setUnreadOnly} />
      Unreads
    </label>
  </Tooltip>
);

function PersonalTabs(part: Part) {
  const { feed, skin } = part;
  // The tab "all" has no number, and the others have none until the counts are known. The new skin
  // passes that on as undefined, the classic chips as 0.
  const countOf = (tab: ActivityTab) => (tab === "all" ? undefined : feed.tabCounts?.[tab]);
  if (skin === "new") {
    const tabs = ACTIVITY_TABS.map((tab) => ({ ...tab, count: countOf(tab.value) }));
    return <Tabs label="Activity" tabs={tabs} value={feed.tab} onChange={feed.setTab} />;
  }
  return (
    <div className="act-chips">
      {ACTIVITY_TABS.map(({ value, label }) => (
        <Chip key={value} pressed={value === feed.tab} onChange={() => feed.setTab(value)}>
          {label}
          <Count value={countOf(value) ?? 0} />
        </Chip>
      ))}
      <span className="grow" />
      <ActorFilter {...part} />
    </div>
  );
}

/** One press chooses a kind of activity and drops the others. */
function TypePills({ feed }: { feed: ActivityFeedModel }) {
  // Compares the two lists as sets, so the order of the types is of no importance. With
  // "member_joined" and "member_left" chosen, a pill for just one of them is not pressed, because
  // the lengths differ. An empty list matches only when no filter is set.
  const isChosen = (types: readonly string[]) =>
    types.length === feed.types.length && types.every((type) => feed.types.includes(type));
  return (
    <div className="act-chips">
      {ACTIVITY_TYPE_FILTERS.map(({ label, types }) => (
        <Chip key={label} pressed={isChosen(types)} onChange={() => feed.setTypes(types)}>
          {label}
        </Chip>
      ))}
    </div>
  );
}

/**
 * Unlike the pills, each chip adds or removes one type and leaves the others as they are.
 */
function TypeChips({ feed }: { feed: ActivityFeedModel }) {
  // Builds a new array each time instead of changing the one in the model. With "a" and "b"
  // chosen, pressing "b" leaves "a", and pressing "c" gives "a", "b", "c".
  const toggle = (type: string) =>
    feed.setTypes(feed.types.includes(type) ? feed.types.filter((other) => other !== type) : [...feed.types, type]);
  return (
    <div className="act-chips">
      {Object.entries(ACTIVITY_TYPES).map(([type, { label, icon }]) => (
        <Chip key={type} icon={icon} pressed={feed.types.includes(type)} onChange={() => toggle(type)}>
          {label}
        </Chip>
      ))}
      {feed.types.length > 0 && <LinkButton onClick={() => feed.setTypes([])}>Clear all</LinkButton>}
    </div>
  );
}
