/*
 * Reads a mission's id out of a link and lowercases it, so one mission has one spelling.
 */
import { readLinkId } from "./link-id";

export const MISSION_ID_RE = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export function parseMissionDeepLink(url: unknown): string | null {
  return readLinkId(url, "mission", MISSION_ID_RE)?.toLowerCase() ?? null;
}
