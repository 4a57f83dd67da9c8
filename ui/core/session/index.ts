export { ADMIN_PROXY_HEADER } from "./admin-proxy";
export * from "./admin-session";
export { API_BASE, API_BASE_FOR_OTHERS, IS_DEVELOPMENT } from "./api-base";
export * from "./auth-verified";
export * from "./boot-marks";
export { bridge } from "./bridge";
export * from "./connection-events";
export * from "./early-channel-events";
export { fetchLong } from "./fetch-long";
export { buildRequestHeaders, fetchWithTimeout, type RequestOptions, readableError } from "./fetch-with-timeout";
export * from "./idempotent-fetch";
export { draftPictures, onTextsLocked, onTextsUnwritten, type TextStorage, userStorage } from "./kept-texts";
export { onLineBack } from "./line-back";
export * from "./links";
export * from "./open-in-page";
export { launchStore, localStore, windowStore } from "./page-storage";
export * from "./per-user";
export * from "./record-of";
export * from "./reloaded-state";
export { requestAsAdmin } from "./request-as-admin";
export { requestFingerprint } from "./request-fingerprint";
export {
  type JsonRequest,
  RequestError,
  requestJson,
  STILL_RUNNING_TEXT,
  statusText,
  wasAnswered,
} from "./request-json";
export * from "./request-keys";
export { safePath } from "./safe-path";
export * from "./session-load";
export * from "./stored-json";
export { decodeTokenExpiry } from "./token-claims";
export * from "./ui-mode";
export * from "./user-auth";
export { verifyUserAuth } from "./verify-user-auth";
export * from "./visible-timers";
