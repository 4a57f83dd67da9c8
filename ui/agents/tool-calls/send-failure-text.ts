import { STILL_RUNNING_TEXT } from "@core";

const MAX_TEXT = 240;

/** By what an engine's error text says; the first rule that fits counts. */
const SENTENCES: readonly [words: readonly string[], sentence: string][] = [
  [["already_delivered"], "This message was already delivered. Reopen the conversation to see the reply."],
  [["idempotency_in_progress"], STILL_RUNNING_TEXT],
  [
    ["idempotency_conflict"],
    "This request was already sent with different content, so it was not run again. Send it as a new message.",
  ],
  [
    ["credit balance", "too low", "plans & billing", "billing"],
    "The AI service is out of credits — an admin needs to top up the LLM provider.",
  ],
  [["rate limit", "429", "quota"], "The AI service is rate-limited right now. Please try again in a moment."],
  [["overloaded", "529"], "The AI service is overloaded. Please try again shortly."],
  [["401", "unauthor", "expired"], "Your session may have expired — try signing in again."],
  [["timed out", "timeout", "aborted"], "The request timed out before a reply was produced. Please try again."],
];

/** What a user reads of a turn that has failed. */
export function sendFailureText(error: string): string {
  const said = error.replace(/\s+/g, " ").trim();
  // What stands between the client and the engine answers with pages of its own.
  if (!said || said.startsWith("<")) return "The request failed before a reply was produced. Please try again.";
  const text = said.toLowerCase();
  const known = SENTENCES.find(([words]) => words.some((word) => text.includes(word)));
  return known ? known[1] : said.slice(0, MAX_TEXT);
}
