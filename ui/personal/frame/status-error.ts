import { recordOf, textOf } from "@core";

/** A refused request: its text is for the user, its status for the code that asked. */
export class StatusError extends Error {
  override name = "StatusError";

  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message);
  }
}

export const SESSION_EXPIRED_TEXT = "Your session expired. Sign in again, then retry.";

/** Null when there is no JSON in the answer. */
export const bodyOf = (answer: Response): Promise<unknown> => answer.json().catch(() => null);

/** What an answer says of its refusal, if anything. */
export const refusalOf = (body: unknown): string | undefined => textOf(recordOf(body)["error"]);

export const reasonOf = (failure: unknown, otherwise: string): string =>
  (failure instanceof Error && failure.message) || otherwise;
