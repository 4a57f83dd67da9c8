import { isMissionId } from "@core";

const PREFIX = /^(?:qor:\/\/mission\/|#?\/?missions\/)/i;

/** The mission that a typed id or link names. */
export function parseMissionIdInput(text: string): string | null {
  const id = text.trim().replace(PREFIX, "").replace(/\/$/, "");
  return isMissionId(id) ? id.toLowerCase() : null;
}
