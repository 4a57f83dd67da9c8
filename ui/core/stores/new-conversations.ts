import { readStoredTexts, writeStoredJson } from "../session";

/** What a page has asked for before there was anything to say: their ids tell by their beginning. */
const OPENED = "open-";
const HANDED_OVER = "lib-";
/** A conversation that was begun by writing looks like any other, so it is noted until the engine has answered in it. */
const BEGUN = "qor:begun-conversations";
const MOST_BEGUN = 20;

const randomText = () => Math.random().toString(36).slice(2, 12);
const timedId = (start: string, random: string) => `${start}${Date.now().toString(36)}-${random}`.slice(0, 64);

/** For a new conversation with an agent that is opened from elsewhere. */
export const openedConversationId = (): string => timedId(OPENED, randomText());

/** For one in which a question of another screen waits. */
export const makeHandoffId = (random = randomText()): string => timedId(HANDED_OVER, random);

/** For one that begins with what its user has just sent. */
export function newConversationId(): string {
  const id = `conv_${globalThis.crypto?.randomUUID?.().replaceAll("-", "") ?? randomText() + randomText()}`;
  writeStoredJson(BEGUN, [id, ...readStoredTexts(BEGUN)].slice(0, MOST_BEGUN));
  return id;
}

/** The engine knows the conversation: from now on it is one like all others. */
export function noteConversationKnown(conversationId: string): void {
  const begun = readStoredTexts(BEGUN);
  if (begun.includes(conversationId))
    writeStoredJson(
      BEGUN,
      begun.filter((id) => id !== conversationId),
    );
}

/** Whether a page has made up the id, so that the engine may not know it yet. */
export const isMadeHere = (conversationId: string): boolean =>
  [OPENED, HANDED_OVER].some((start) => conversationId.startsWith(start)) ||
  readStoredTexts(BEGUN).includes(conversationId);
