/** What pages look for in the answer to a launch, to say what can be done about it. */
export const LAUNCH_FAILURES = {
  /** The administrator's session has expired. */
  expired: "mint refused (HTTP 401)",
  noSession: "no admin session",
  noHarness: "harness bundle missing",
} as const;
