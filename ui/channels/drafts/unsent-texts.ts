import { localStore } from "@core";

const UNSENT_KEY_PREFIX = "qor:unsent:";

/** Keeps what was written until it has been sent, over another channel and another start of the program. */
export const keepUnsentText = (name: string, text: string | null): void =>
  void localStore.set(UNSENT_KEY_PREFIX + name, text);

export const unsentText = (name: string): string | null => localStore.get(UNSENT_KEY_PREFIX + name);
