import { localStore } from "@core";

const UNSENT_KEY_PREFIX = "qor:unsent:";

/** What a message is being changed to. */
export const editName = (messageId: string): string => `edit:${messageId}`;

/** Keeps what was written until it has been sent, over another channel and another start of the program. */
export const keepUnsentText = (name: string, text: string | null): void =>
  void localStore.set(UNSENT_KEY_PREFIX + name, text);

export const unsentText = (name: string): string | null => localStore.get(UNSENT_KEY_PREFIX + name);
