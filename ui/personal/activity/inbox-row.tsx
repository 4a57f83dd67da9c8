/*
 * Draws one inbox entry as an option of a list, with one layout for approvals and another for
 * activity. InboxRow owns the option itself, its selection and its click, and picks the layout by
 * the entry's kind. Wording and relative times come from functions that the caller passes in, so
 * the row needs to know neither the reader nor the clock.
 */
import { Clamp, mergeClassNames } from "@core";
import { Shield } from "lucide-react";
import { clipText } from "../frame";
import { ActivityFace, isAgentActor } from "./activity-face";
import type { ActivityRecord } from "./activity-record";
import type { ActivityDescription } from "./activity-rules";
import type { InboxEntry } from "./inbox-entries";

export interface InboxRowProps {
  entry: InboxEntry;
  selected: boolean;
  /**
   * Called for activity entries alone; approvals have their own fixed wording.
   */
  describe: (record: ActivityRecord) => ActivityDescription;
  relativeTime: (time: string) => string;
  onOpen: () => void;
}

/**
 * The element id of a row: "approval:7" becomes "act-approval:7". Code that looks up a row in the
 * page must build the id here as well.
 */
export const inboxRowId = (id: string) => `act-${id}`;

export function InboxRow({ entry, selected, describe, relativeTime, onOpen }: InboxRowProps) {
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys are the list's, which has the focus
    <div
      id={inboxRowId(entry.id)}
      className={mergeClassNames("item act", entry.needsYou && "unread")}
      role="option"
      tabIndex={-1}
      aria-selected={selected}
      onClick={onOpen}
    >
      {entry.kind === "approval" ? (
        <ApprovalLines entry={entry} time={relativeTime(entry.at)} />
      ) : (
        <ActivityLines act={entry.act} time={relativeTime(entry.at)} {...describe(entry.act)} />
      )}
    </div>
  );
}

/**
 * The fields of an approval are of unknown type, so each goes through clipText before it is shown
 * or tested.
 */
function ApprovalLines({ entry, time }: { entry: InboxEntry & { kind: "approval" }; time: string }) {
  const { agent_name, agent_id, tool_name, message } = entry.approval;
  // With no name the row says "An agent", and the bot style is left off because an empty name is
  // falsy.
  const name = clipText(agent_name, 60);
  // Falls back to the tool's name when there is no message, so the excerpt may repeat the line
  // below it.
  const excerpt = clipText(message || tool_name, 160);
  return (
    <>
      <ActivityFace
        id={clipText(agent_id, 100)}
        name={name || "An agent"}
        icon={Shield}
        badge="assign"
        agent
        waits={entry.needsYou}
      />
      <div className="item-body">
        <div className="act-line">
          <b className={name && "bot"}>{name || "An agent"}</b>{" "}
          {entry.needsYou ? "is waiting for your approval" : "asked for approval"}
        </div>
        {excerpt && <Clamp as="div">{excerpt}</Clamp>}
        <div className="meta cut">
          <span className="mono">{clipText(tool_name, 60)}</span> · {time}
        </div>
      </div>
    </>
  );
}

/**
 * verb, badge and icon are what describe returned for the record, spread into the props by
 * InboxRow.
 */
function ActivityLines({ act, time, verb, badge, icon }: ActivityDescription & { act: ActivityRecord; time: string }) {
  // Decides both the look of the face and the style of the name, so the two agree.
  const isAgent = isAgentActor(act);
  const summary = clipText(act.summary, 160);
  return (
    <>
      <ActivityFace
        id={act.actorId || act.actorName || act.id}
        name={act.actorName || "?"}
        icon={icon}
        badge={badge}
        agent={isAgent}
      />
      <div className="item-body">
        <div className="act-line">
          <b className={isAgent ? "bot" : undefined}>{clipText(act.actorName, 60)}</b> {verb}
        </div>
        {summary && <Clamp as="div">{summary}</Clamp>}
        <div className="meta cut">
          {act.channelName && <span>{`${channelMark(act)}${clipText(act.channelName, 60)} · `}</span>}
          {time}
        </div>
      </div>
    </>
  );
}

/** A direct message has a person's name, which no mark belongs to. */
export const channelMark = ({ channelType }: ActivityRecord): string => (channelType === "dm" ? "" : "# ");
