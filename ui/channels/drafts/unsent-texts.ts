import { localStore } from "@core";

const UNSENT_KEY_PREFIX = "qor:unsent:";

/** What storage refused, for as long as the page lives. */
const refused = new Map<string, string>();

/** Keeps what was written until it has been sent, over another channel and another start of the program. */
export function keepUnsentText(name: string, text: string | null): void {
  refused.delete(name);
  if (!localStore.set(UNSENT_KEY_PREFIX + name, text) && text !== null) refused.set(name, text);
}

export const unsentText = (name: string): string | null =>
  refused.get(name) ?? localStore.get(UNSENT_KEY_PREFIX + name);
