import { followChannelPresence } from "./realtime/channel-presence";

/** What the other groups of pages use of channels. */
export * from "./drafts";
export * from "./members";
export * from "./options";
export * from "./realtime";
export * from "./record";
export * from "./search";
export * from "./time-labels";
export { channelCodeSlot } from "./top-bar";
export * from "./view";

// The host connects the channels soon after the pages are there, and says only then who is online.
followChannelPresence();
