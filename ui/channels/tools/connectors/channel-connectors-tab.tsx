import { useKeptFocus } from "@core";
import { ConnectorList } from "./connector-list";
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
      <ConnectorList key={channelSlug} slug={channelSlug} />
    </div>
  );
}
