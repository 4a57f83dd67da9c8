import { idempotencyErrorText } from "@core";

/** What the engine says of a refusal, as people read it: some say a sentence, others only a code. */
export const refusalWords = (reason: string): string =>
  idempotencyErrorText(reason) ??
  (/\s/.test(reason.trim()) ? reason.trim() : "The engine refused this. Try again later.");
