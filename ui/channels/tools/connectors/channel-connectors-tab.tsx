import { useKeptFocus } from "@core";
import { ConnectorList } from "./connector-list";
import { CrewlineTaskAlerts } from "./crewline-task-alerts";
import "./connectors.css";

export interface ChannelConnectorsTabProps {
  channelSlug: string;
  channelId: string;
}

/** What joins a channel to systems outside. */
export function ChannelConnectorsTab({ channelSlug }: ChannelConnectorsTabProps) {
  const tab = useKeptFocus<HTMLDivElement>();
  return (
    <div className="scroll joins" ref={tab}>
      <CrewlineTaskAlerts channelSlug={channelSlug} />
      <ConnectorList slug={channelSlug} />
    </div>
  );
}
