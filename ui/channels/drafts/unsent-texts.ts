import { localStore, userStorage } from "@core";

const UNSENT_KEY_PREFIX = "qor:unsent:";

const EDIT = "edit:";

const editsIn = (slug: string): string => `${EDIT}${slug}:`;

/** What a message of the channel is being changed to. */
export const editName = (slug: string, messageId: string): string => editsIn(slug) + messageId;

/** Keeps what was written until it has been sent, over another channel and another start of the program. */
export const keepUnsentText = (name: string, text: string | null): void =>
  void localStore.set(UNSENT_KEY_PREFIX + name, text);

export const unsentText = (name: string): string | null => localStore.get(UNSENT_KEY_PREFIX + name);

/** The names of all texts that begin with this. */
export function unsentNames(start: string): string[] {
  const storage = userStorage();
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
  return keys
    .filter((key) => key.startsWith(UNSENT_KEY_PREFIX + start))
    .map((key) => key.slice(UNSENT_KEY_PREFIX.length));
}

/** All changes of the channel's messages that were begun and not saved. */
export const unsentEdits = (slug: string): string[] => unsentNames(editsIn(slug));

/** The slugs of the channels in which such changes were begun. */
export const channelsWithEdits = (): string[] =>
  unsentNames(EDIT).map((name) => name.slice(EDIT.length, name.lastIndexOf(":")));

const PICTURES = "pictures:";

/** Pictures are with the host, and nobody can list them there: this says which drafts have some. */
export const notePictures = (draftKey: string, hasSome: boolean): void =>
  keepUnsentText(PICTURES + draftKey, hasSome ? "1" : null);

export const draftsWithPictures = (): string[] => unsentNames(PICTURES).map((name) => name.slice(PICTURES.length));
