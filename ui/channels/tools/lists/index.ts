import { latePart } from "@core";

/** A channel's lists. Their code comes with the tab. */
export const ChannelListsTab = latePart(() =>
  import("./tab/channel-lists-tab").then((module) => module.ChannelListsTab),
);
export { addItemFromMessage, CHANNEL_LISTS } from "./record/list-requests";
