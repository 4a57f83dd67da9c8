/** When an agent of a channel answers. */
export const LISTEN_MODE_TEXTS = {
  mention: "Replies when mentioned",
  always: "Listens to every message",
  orchestrator: "Orchestrates this channel",
} as const;

export type ListenMode = keyof typeof LISTEN_MODE_TEXTS;
type StoredMode = string | null | undefined;

/**
 * The modes form a ring, so repeated steps come back to the start.
 */
const NEXT_MODES: Readonly<Record<string, ListenMode>> = {
  mention: "always",
  always: "orchestrator",
  orchestrator: "mention",
};

/**
 * null and "all" have no entry here, so both lead to "mention".
 */
export const nextListenMode = (mode: StoredMode): ListenMode => NEXT_MODES[mode ?? ""] ?? "mention";

/**
 * A Map finds only the keys put into it, so a stored mode that happens to be named like an
 * object's built-in property also gets the text for "mention".
 */
export const listenModeText = (mode: StoredMode): string =>
  new Map<string, string>(Object.entries(LISTEN_MODE_TEXTS)).get(mode ?? "") ?? LISTEN_MODE_TEXTS.mention;
