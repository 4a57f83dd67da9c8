/** The host's database: the session and the tools' credentials, notification preferences, queued messages, reactions, deletions and forms, what the pages keep, settings. */
export * from "./local-store-auth";
export * from "./local-store-changes";
export { getDb, initDb, type LocalStorePlace } from "./local-store-database";
export * from "./local-store-notifications";
export { getDraftPicture, pictureOfDraft, wholePicture } from "./local-store-pictures";
export * from "./local-store-queue";
export { openLocalStore } from "./local-store-repair";
export { isOnlyInMemory, whenWritten, writeKept } from "./local-store-room";
export * from "./local-store-texts";
export * from "./local-store-user";
