import { canActAsAdmin, useKeptFocus } from "@core";
import { MemberTelegramSection } from "./bridges/member-telegram-section";
import { SlackBridgesAdmin } from "./bridges/slack-bridges-admin";
import { TelegramBridgesAdmin } from "./bridges/telegram-bridges-admin";
import { ConnectorList } from "./connector-list";
import { CrewlineTaskAlerts } from "./crewline-task-alerts";
import "./connectors.css";

export interface ChannelConnectorsTabProps {
  channelSlug: string;
  channelId: string;
}

/** What joins a channel to systems outside. */
export function ChannelConnectorsTab({ channelSlug, channelId }: ChannelConnectorsTabProps) {
  const tab = useKeptFocus<HTMLDivElement>();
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
