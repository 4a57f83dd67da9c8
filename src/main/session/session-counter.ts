/**
 * Counts the sessions of this run. What waits on the engine notes the number first and compares it afterwards, so that a
 * late answer never acts for somebody who has signed out.
 */
let session = 0;

export const currentSession = () => session;

export function nextSession(): void {
  session += 1;
}
