export * from "./channel-options";
export { ChannelOptionsButton } from "./channel-options-button";
export { ChannelOptionsMenu } from "./channel-options-menu";
export * from "./notification-level";
export { NotificationLevelMenu } from "./notification-level-menu";
export * from "./use-notification-level";
