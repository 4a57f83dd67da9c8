/*
 * Accepts a run's link only with an id of 1 to 80 characters.
 */
import { readLinkId } from "./link-id";

export const RUN_ID_RE = /^[A-Za-z0-9_-]{1,80}$/;

export function parseRunDeepLink(url: unknown): string | null {
  return readLinkId(url, "run", RUN_ID_RE);
}
