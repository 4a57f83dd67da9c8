import { diskTrouble } from "../../shared/disk-trouble";
import { messageOf } from "../../shared/message-of";

/** What a failure means to the person who meets it. The HTTP client and the system name only their own machinery. */
export function failureSentence(error: unknown): string {
  if (diskTrouble(error) === "full") return "The disk is full. Make room on it and try again.";
  if (error instanceof DOMException && error.name === "TimeoutError")
    return "The server did not answer in time. Try again in a minute.";
  // The client hides every failed connection behind one error and puts the reason into its cause.
  if (error instanceof TypeError && error.cause)
    return "Could not reach the server. Check your connection and try again.";
  return messageOf(error);
}
