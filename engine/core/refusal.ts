/** A request that is turned down. `message` is shown to the person as it stands, unless a family uses codes there. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly fields: { code?: string; [name: string]: unknown } = {},
  ) {
    super(message);
  }

  /** What the client reads of it. */
  get body(): object {
    return { ...this.fields, error: this.message.slice(0, 300) };
  }
}

// An agent's chat finds the word "expired" in it, and asks the person to sign in.
export const signedOut = () => new Refusal(401, "Your session has expired. Sign in to go on.");
export const notAllowed = (message = "You may not do this.") => new Refusal(403, message);
export const notFound = (what: string) => new Refusal(404, `There is no such ${what}.`);
