import { latePart } from "@core";

/** The connectors' tab of a channel; its code comes when it is first opened. */
export const ChannelConnectorsTab = latePart(
  async () => (await import("./channel-connectors-tab")).ChannelConnectorsTab,
);
