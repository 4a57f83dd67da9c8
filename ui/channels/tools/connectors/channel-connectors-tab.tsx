/*
 * Lays out a channel's connectors tab: task alerts, chat bridges, then the list of connectors.
 * Administrators get the Slack and Telegram panels, and others get the Telegram section for
 * members in their place.
 */
import { canActAsAdmin, invalidate, useKeptFocus } from "@core";
import { useChanges } from "../frame";
import { MemberTelegramSection } from "./bridges/member-telegram-section";
import { SlackBridgesAdmin } from "./bridges/slack-bridges-admin";
import { TelegramBridgesAdmin } from "./bridges/telegram-bridges-admin";
import { ConnectorList } from "./connector-list";
import { CONNECTORS } from "./connectors-client";
import { CrewlineTaskAlerts } from "./crewline-task-alerts";
import "./connectors.css";

export interface ChannelConnectorsTabProps {
  /**
   * The alerts, the members' section and the list go by the slug; the administrators' bridges go
   * by the id.
   */
  channelSlug: string;
  channelId: string;
  /** Rises with each change of the connectors. */
  changes?: number;
}

/** What joins a channel to systems outside. */
export function ChannelConnectorsTab({ channelSlug, channelId, changes = 0 }: ChannelConnectorsTabProps) {
  const tab = useKeptFocus<HTMLDivElement>();
  // ConnectorList loads with this same pair of CONNECTORS and slug, so both places must keep using
  // the same one.
  useChanges(changes, () => invalidate(CONNECTORS, channelSlug));
  return (
    <div className="scroll joins" ref={tab}>
      <CrewlineTaskAlerts channelSlug={channelSlug} />
      {canActAsAdmin() ? (
        <>
          <SlackBridgesAdmin channelId={channelId} />
          <TelegramBridgesAdmin channelId={channelId} />
        </>
      ) : (
        <MemberTelegramSection channelSlug={channelSlug} />
      )}
      <ConnectorList slug={channelSlug} />
    </div>
  );
}
