/*
 * Turns a failed request into an error whose message fits the setting up of an automation. A
 * caller hands its promise to inTriggerWords, which passes a result through and, on an answered
 * failure, has triggerErrorText choose the sentence by status and body.
 */
import { RequestError, recordOf, textOf, wasAnswered } from "@core";

const UNFIT_FLOWS: ReadonlyMap<unknown, string> = new Map([
  ["app_agent", "This flow belongs to an installed app agent. Event automations only run first-party agents."],
  ["restricted_agent", "This flow's agent is restricted to its owner, so it cannot run from a channel event."],
  ["agent_missing", "This flow's agent no longer exists. Pick another flow."],
]);

/** What a refusal of the engine means for somebody who sets up an automation. */
export function triggerErrorText(status: number, body: unknown): string {
  const { code, error } = recordOf(body);
  // A code that is missing or not in the map gets the general sentence.
  if (status === 422) return UNFIT_FLOWS.get(code) ?? "This flow cannot be run from a channel event.";
  if (status === 409 && code === "consent_stale")
    return "The flow changed after you opened this dialog. Close it and review the flow again before consenting.";
  if (status === 400)
    return textOf(error)
      ? `The automation was rejected: ${textOf(error)}.`
      : "The automation was rejected. Check the filter and objective.";
  if (status === 401 || status === 403)
    return "You need an admin session to create automations. Sign in as an admin and try again.";
  if (status === 404) return "The flow or channel was not found. It may have been deleted.";
  return "Could not create the automation. Try again in a moment.";
}

/** Tells of a refusal in the words of automations; `unanswered` is said when no answer came. */
export async function inTriggerWords<T>(work: Promise<T>, unanswered: string): Promise<T> {
  try {
    // The await is needed: a bare return of the promise would carry its rejection past the catch
    // below.
    return await work;
  } catch (error) {
    // Without an answer there is no status or body to read, so this comes first.
    if (!wasAnswered(error)) throw new RequestError(unanswered);
    throw new RequestError(triggerErrorText(error.status, error.body), error.status, error.body);
  }
}
