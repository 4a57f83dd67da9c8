/*
 * Draws the top of a channel as a header row and, under it, a row of tabs built from `props.tabs`.
 * It keeps no state of its own: the active tab and the open member list come in through props, and
 * presses go back out through `onTabChange` and `onToggleMembers`. Search and settings are tabs as
 * well, reached from the header's tools under the keys "search" and "config".
 */
import { Count, Icon, IconButton } from "@core";
import { Search } from "lucide-react";
import { ChannelOptionsMenu } from "../options";
import { isDirectMessage } from "../record";
import type { ChannelBarProps } from "./channel-bar";
import { TAB_PANEL_ID, tabId } from "./channel-tabs";
import { ChannelMark } from "./channel-title";
import { ConnectionState } from "./connection-state";
import { MembersButton } from "./members-button";

export function ClassicChannelHeader(props: ChannelBarProps) {
  // `props` is kept whole beside these names, because `ConnectionState` gets all of it by spread
  // and the tab row reads `props.tabs`.
  const { channel, members, showMembers, onToggleMembers, activeTab, onTabChange, tabBadges, onLeave, readOnly } =
    props;
  // Here the member list stands in for the channel's details. The callback can only toggle, so
  // without the check a second request for details would close a list that is already open.
  const openDetails = () => {
    if (!showMembers) onToggleMembers();
  };
  return (
    <>
      <header className="screen-head channel-head">
        <h2 className="head-title">
          <ChannelMark channel={channel} />
          <span className="cut">{channel.name}</span>
        </h2>
        {channel.description ? (
          <span className="head-topic grow cut" title={channel.description}>
            {channel.description}
          </span>
        ) : (
          <span className="grow" />
        )}
        <MembersButton members={members} count={channel.member_count} pressed={showMembers} onClick={onToggleMembers} />
        <ConnectionState {...props} />
        <span className="head-tools">
          {!readOnly && (
            <IconButton
              icon={Search}
              label="Search in channel"
              aria-pressed={activeTab === "search"}
              onClick={() => onTabChange("search")}
            />
          )}
          <ChannelOptionsMenu
            channel={channel}
            isDm={isDirectMessage(channel)}
            onOpenDetails={openDetails}
            onEditSettings={() => onTabChange("config")}
            onLeave={onLeave}
          />
        </span>
      </header>
      <div className="tabs" role="tablist" aria-label="Channel views">
        {props.tabs.map(({ key, label, icon }) => (
          <button
            key={key}
            type="button"
            role="tab"
            id={tabId(key)}
            className="tab"
            aria-selected={key === activeTab}
            aria-controls={TAB_PANEL_ID}
            onClick={() => onTabChange(key)}
          >
            <Icon icon={icon} size="sm" />
            {label}
            <Count value={tabBadges[key] ?? 0} />
          </button>
        ))}
      </div>
    </>
  );
}
