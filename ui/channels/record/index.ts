export * from "./channel";
export * from "./channel-lists";
export * from "./history";
export * from "./message";
export * from "./message-text";
export * from "./optimistic";
export * from "./server-message";
export * from "./top-level";
