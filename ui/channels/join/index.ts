export * from "./join-channel";
export * from "./join-channel-prompt";
