/*
 * Draws a channel's top bar, the tab strip below it and, once asked for, the details of the
 * channel. One piece of state, `detailsTab`, says both whether the details are open and on which
 * tab they start; the title and the options menu set it, and closing sets it back to null. The
 * topic is held here and handed to the details together with its save function, so that a topic
 * saved there shows in the bar at once.
 */
import { Icon, IconButton } from "@core";
import { Lock, Search } from "lucide-react";
import { useRef, useState } from "react";
import { type DetailsTab, isChannelAdmin } from "../details";
import { useJoinRequestCount } from "../members";
import { ChannelOptionsButton, NotificationLevelMenu } from "../options";
import { isArchived, isDirectMessage } from "../record";
import type { ChannelBarProps } from "./channel-bar";
import { ChannelDetails } from "./channel-details";
import { ChannelTabStrip } from "./channel-tab-strip";
import { ChannelTitle } from "./channel-title";
import { channelCodeSlot } from "./code-slot";
import { ConnectionState } from "./connection-state";
import { MembersButton } from "./members-button";
import { useChannelTopic } from "./use-channel-topic";

export function NewChannelHeader(props: ChannelBarProps) {
  const { channel, members, showMembers, onToggleMembers, activeTab, onTabChange, readOnly = false, onLeave } = props;
  const isDm = isDirectMessage(channel);
  // Left undefined for a direct message even if the caller passes details. This one value decides
  // whether the title can be pressed, whether the details can be drawn, and where `openDetails`
  // and `editSettings` lead.
  const details = isDm ? undefined : props.details;
  // The details get this button as `returnFocusTo`. It stays null where the title is a plain
  // heading, which is also where no details are drawn.
  const title = useRef<HTMLButtonElement>(null);
  const [detailsTab, setDetailsTab] = useState<DetailsTab | null>(null);
  const [topic, saveTopic] = useChannelTopic(channel.slug, channel.description ?? "");
  // Only an admin of a private channel gets a count of people who ask to join. This reads
  // `props.details`, which a direct message may have too, so the next line rules that case out.
  const canDecide = Boolean(channel.is_private) && isChannelAdmin(props.details?.currentUser, members);
  // Hooks must run in the same order on every render, so this one is called for every channel and
  // told by its second argument whether the count is wanted.
  const asking = useJoinRequestCount(channel.slug, canDecide && !isDm);
  // Read on each render and not once at import, because the code workspace fills the slot only
  // when it loads. Until then `Chip` is undefined and nothing is drawn for it.
  const { Chip } = channelCodeSlot;
  const hasCode = props.tabs.some((tab) => tab.key === "code");

  // Without details to show, this falls back to the member list, and only ever opens it.
  const openDetails = () => {
    if (details) setDetailsTab("about");
    else if (!showMembers) onToggleMembers();
  };
  const editSettings = () => (details ? setDetailsTab("settings") : onTabChange("config"));

  return (
    <>
      <header className="screen-head channel-head">
        <ChannelTitle ref={title} channel={channel} onOpen={details && openDetails} />
        <span className="head-topic grow cut" title={topic}>
          {topic}
        </span>
        {hasCode && Chip && <Chip channelId={channel.id} slug={channel.slug} always={activeTab === "code"} />}
        <MembersButton
          faces
          members={members}
          count={channel.member_count}
          pressed={showMembers}
          onClick={onToggleMembers}
          asking={asking}
        />
        {readOnly ? (
          <span
            className="link-state"
            title={
              isArchived(channel)
                ? "This channel was archived."
                : "You're not a member — viewing read-only. Join to chat."
            }
          >
            <Icon icon={Lock} size="sm" />
            Read-only
          </span>
        ) : (
          <ConnectionState {...props} />
        )}
        <span className="head-tools">
          {!readOnly && <IconButton icon={Search} label="Search in channel" onClick={() => onTabChange("search")} />}
          {!readOnly && <NotificationLevelMenu channel={channel} />}
          <ChannelOptionsButton
            channel={channel}
            isDm={isDm}
            onOpenDetails={openDetails}
            onEditSettings={editSettings}
            onLeave={onLeave}
            canEditSettings={details && isChannelAdmin(details.currentUser, members)}
          />
        </span>
      </header>
      <ChannelTabStrip tabs={props.tabs} activeTab={activeTab} onTabChange={onTabChange} tabBadges={props.tabBadges} />
      {details && detailsTab && (
        <ChannelDetails
          bundle={details}
          channel={channel}
          members={members}
          topic={topic}
          onSaveTopic={saveTopic}
          isMember={!readOnly}
          initialTab={detailsTab}
          returnFocusTo={title.current}
          onShowMessages={() => onTabChange("messages")}
          onLeave={onLeave}
          onClose={() => setDetailsTab(null)}
        />
      )}
    </>
  );
}
