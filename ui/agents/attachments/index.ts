export * from "./attach-file-button";
export * from "./attachment-chips";
export * from "./attachment-file";
export * from "./chat-attachment";
