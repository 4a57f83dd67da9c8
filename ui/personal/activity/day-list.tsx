/*
 * Lists activity under day headings, with a button for more at the end if the caller offers it.
 * groupByDay decides the headings, and DayRow draws each record in one of two looks: the new skin
 * has a face and a verb, the classic one an icon, an actor mark and the channel. Rows can be
 * pressed only if the caller passes onOpen.
 */
import { Clamp, Icon, mergeClassNames } from "@core";
import type { KeyboardEvent } from "react";
import type { Skin } from "../../channels";
import { LoadMore } from "../frame";
import { ActivityFace, isAgentActor } from "./activity-face";
import type { ActivityRecord } from "./activity-record";
import { groupByDay, relativeActivityTime } from "./activity-rules";
import { ACTOR_TYPE_BADGES, activityType } from "./activity-types";

export interface DayListProps {
  records: readonly ActivityRecord[];
  skin: Skin;
  /** Whether rows name their channel. */
  namesChannels: boolean;
  /** Absent where rows lead nowhere. */
  onOpen?: (record: ActivityRecord) => void;
  /**
   * Left out when there is nothing further to load, which also removes the button.
   */
  more?: { loading: boolean; load: () => void };
}

/** The activity by day, as one list. */
export function DayList({ records, skin, namesChannels, onOpen, more }: DayListProps) {
  return (
    <div className="day-list scroll">
      {groupByDay(records).map(({ label, records: ofDay }) => (
        <section key={label} aria-label={label}>
          <h2 className="rule">{label}</h2>
          {ofDay.map((record) => (
            <DayRow key={record.id} record={record} skin={skin} namesChannel={namesChannels} onOpen={onOpen} />
          ))}
        </section>
      ))}
      {more && (
        <LoadMore loading={more.loading} busyLabel={skin === "new" ? "Loading…" : "Load more"} onLoad={more.load} />
      )}
    </div>
  );
}

interface DayRowProps extends Pick<DayListProps, "skin" | "onOpen"> {
  record: ActivityRecord;
  namesChannel: boolean;
}

/**
 * The wording comes from activityType and not from describeActivity, so rows read the same for
 * every reader: a mention shows as the type of its record.
 */
function DayRow({ record, skin, namesChannel, onOpen }: DayRowProps) {
  const { verb, badge, icon } = activityType(record.activityType);
  const { actorId, actorName, actorType, channelName, summary, createdAt } = record;
  const isNew = skin === "new";
  // actorType is matched against own keys, so a word such as "toString" finds no inherited
  // function; an unlisted type gets no mark.
  const actorBadge = Object.hasOwn(ACTOR_TYPE_BADGES, actorType) ? ACTOR_TYPE_BADGES[actorType] : undefined;
  // A div with the role of a button gets no key handling from the browser, so Enter and Space are
  // handled here. preventDefault keeps Space from scrolling the list.
  const press = (event: KeyboardEvent) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    onOpen?.(record);
  };
  // Undefined without onOpen, and spreading that adds nothing: the row then has no role, no tab
  // stop and no handlers.
  const pressable = onOpen && { role: "button", tabIndex: 0, onClick: () => onOpen(record), onKeyDown: press };
  return (
    <div className={mergeClassNames("item act", onOpen && "pressable")} {...pressable}>
      {isNew ? (
        <ActivityFace
          id={actorId || actorName || record.id}
          name={actorName || "?"}
          icon={icon}
          badge={badge}
          agent={isAgentActor(record)}
        />
      ) : (
        <span className="mark">
          <Icon icon={icon} />
        </span>
      )}
      <div className="item-body">
        <div className="item-line">
          <span className="grow act-line">
            <b className="strong">{actorName}</b> {isNew && verb}
            {!isNew && actorBadge && <span className="actor-badge">{actorBadge}</span>}
            {!isNew && namesChannel && channelName && (
              <span className="meta"> in {record.channelType === "dm" ? channelName : `#${channelName}`}</span>
            )}
          </span>
          <span className="item-end">{relativeActivityTime(createdAt)}</span>
        </div>
        {summary && <Clamp as="div">{summary}</Clamp>}
      </div>
    </div>
  );
}
