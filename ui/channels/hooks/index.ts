export * from "./set-channel-hook-enabled";
