export * from "./dedicated-host-failure";
export * from "./dedicated-host-notice";
export * from "./dedicated-host-progress";
export * from "./poll-for-reply";
