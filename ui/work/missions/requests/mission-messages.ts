/** What happened, for the user. */
export interface MissionNote {
  /**
   * The mission requests use `ok` for what was applied, `info` for a state that rules the request
   * out, and `warn` where something changed meanwhile, is not ready or was not recorded.
   */
  tone: "ok" | "info" | "warn" | "error";
  text: string;
}

/**
 * Some texts serve more than one case: `unreachable` covers both a request without an answer and a
 * 5xx without a text of its own, and `gone` also answers a mission id that is refused before
 * anything is sent. Check each use before making a text more specific.
 */
export const MISSION_MESSAGES = {
  unreachable: "Crewline is unreachable. Try again.",
  gone: "This mission is no longer available.",
  noUser: "Your account needs a Crewline identity (email) for this.",
  notConfigured: "Missions are not set up in Crewline yet.",
  audit: "QOR could not record this action, so nothing was sent. Try again.",
  upstream: "Crewline answered unexpectedly. Try again.",
  changed: "This request changed — review again.",
  forbidden: "Only the person asked can answer this.",
  notRecorded:
    "Crewline is only observing answers from QOR right now, so this was not recorded. Answer it in the task instead.",
  delegationUnknown: "We couldn't confirm the mission was created. Check Missions before trying again.",
  cancelEffect: "Stops new work. Child tasks keep their current state.",
  pauseEffect: "Stops new work. Work already running keeps going.",
  resumeEffect: "Starts new work again.",
  startEffect: "Lets agents begin work on this mission.",
  notSynced: "This mission has not synced yet. Refresh and try again.",
  stale: "The mission changed since you loaded it. Review it, then try again.",
  constraintsEnded: "This mission has finished, so constraints can no longer be added.",
  planUnknown: "We couldn't confirm every task was created. Check the mission's tasks before adding again.",
  notStarted: "Tasks added, but the mission did not start. Use Start on the mission.",
} as const;

export const noteOf = (tone: MissionNote["tone"], text: string): MissionNote => ({ tone, text });
