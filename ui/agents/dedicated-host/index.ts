export * from "./create-reply-poller";
export * from "./dedicated-host-failure";
export * from "./dedicated-host-notice";
export * from "./dedicated-host-part";
