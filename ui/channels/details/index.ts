export { isChannelAdmin } from "../members/channel-admin";
export * from "./change-channel";
export { ChannelDetailsDialog, type ChannelDetailsDialogProps } from "./channel-details-dialog";
export * from "./details-tabs";
