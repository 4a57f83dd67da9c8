/**
 * Counts the sessions of this run. What waits on the engine notes the number first and compares it afterwards, so that a
 * late answer never acts for somebody who has signed out.
 */
let session = 0;

export const currentSession = () => session;

export function nextSession(): void {
  session += 1;
}

let newest = new AbortController();

/** Of several tries to sign in only the newest counts, until somebody signs out: the answer to an older one may come much later. */
export function beginSignIn(): AbortController {
  newest.abort();
  newest = new AbortController();
  return newest;
}

export const giveUpSignIn = (): void => newest.abort();
