import type { KeptText } from "@shared/bridge";
import { listenerSet } from "../listener-set";
import { bridge } from "./bridge";

/** As much of the browser's own storage as the pages use. */
export type TextStorage = Pick<Storage, "getItem" | "setItem" | "removeItem" | "key" | "length">;

/**
 * What the pages keep for the signed-in user: drafts, pins, searches. The host has it on the disk with each change,
 * encrypted and apart for each user; here it is in memory, so that it can be read at once.
 */
const texts = new Map<string, string>();
let owner = "";
let opening: Promise<void> | null = null;
/** Those on their way to the host, and whether they have changed since. */
const writing = new Map<string, boolean>();

const toldUnwritten = listenerSet();
/** What the user writes is in memory only: the disk takes nothing. Told once, until it takes something again. */
export const onTextsUnwritten = toldUnwritten.add;
let isUnwritten = false;

const toldLocked = listenerSet();
/** The key ring is locked: what the user wrote before is there again after a start with it open. */
export const onTextsLocked = toldLocked.add;

function noteDisk(isInMemory: boolean): void {
  if (isInMemory && !isUnwritten) toldUnwritten.tell();
  isUnwritten = isInMemory;
}

async function keep(name: string, value: string | null): Promise<boolean> {
  const answer = await bridge()
    ?.keepText?.(owner, name, value)
    .catch(() => undefined);
  noteDisk(answer?.onlyInMemory === true);
  return answer?.ok === true;
}

/** Pictures of drafts are too large to be here all the time. */
export const draftPictures = {
  get: async (name: string) =>
    bridge()
      ?.getDraftPicture?.(name)
      .catch(() => null),
  /** False when the host could not keep it. */
  set: keep,
};

async function write(name: string): Promise<void> {
  if (writing.has(name)) return void writing.set(name, true);
  do {
    writing.set(name, false);
    // What the host could not keep is here as long as the page lives.
    await keep(name, texts.get(name) ?? null);
  } while (writing.get(name));
  writing.delete(name);
}

const keptByHost: TextStorage = {
  get length() {
    return texts.size;
  },
  key: (index) => [...texts.keys()][index] ?? null,
  getItem: (name) => texts.get(name) ?? null,
  setItem(name, value) {
    if (texts.get(name) === value) return;
    texts.set(name, value);
    void write(name);
  },
  removeItem(name) {
    if (texts.delete(name)) void write(name);
  },
};

/** A page without a host has only the browser's storage. */
export const userStorage = (): TextStorage => (bridge()?.keepText ? keptByHost : localStorage);

const opened = new Set<() => void>();
/** For what was read before it was known who is there. */
export const onUserStorageOpened = (listener: () => void) => void opened.add(listener);

/** What another window has changed. The storage's own event tells those who listen for such changes anyway. */
function takeOver({ name, value }: KeptText): void {
  if (writing.has(name) || (texts.get(name) ?? null) === value) return;
  if (value === null) texts.delete(name);
  else texts.set(name, value);
  window.dispatchEvent(new StorageEvent("storage", { key: name, newValue: value }));
}

/** Set by hand, in the tools for developers. */
const SWITCHES = ["qor.chat.richBlocks", "qor.models.physical", "qor.crewline.useProxy"];

/** After a sign-in through the card, only the last user's page can have left them. */
export function forgetSwitches(): void {
  if (bridge()?.getKeptTexts) for (const name of SWITCHES) localStorage.removeItem(name);
}

/**
 * Nothing personal stays in the browser's storage, where anybody's page could read it. Of what lies there only the switches
 * become this user's: the last one's page may have left words that would go out in their name.
 */
function takeFromBrowser(isPersonal: (key: string) => boolean): [name: string, value: string][] {
  const found = Object.entries(localStorage).filter(([name]) => isPersonal(name));
  for (const [name] of found) localStorage.removeItem(name);
  return found.filter(([name]) => SWITCHES.includes(name));
}

/** What the host keeps for whoever is signed in there. */
export const askForKeptTexts = async (): Promise<KeptText[]> =>
  (await bridge()
    ?.getKeptTexts?.()
    .catch(() => [])) ?? [];

async function load(isPersonal: (key: string) => boolean, asked: Promise<KeptText[]>): Promise<void> {
  const kept = await asked;
  for (const { name, value } of kept) if (value !== null) texts.set(name, value);
  if (kept.some(({ value }) => value === null)) toldLocked.tell();
  bridge()?.onKeptText?.(takeOver);
  for (const [name, value] of takeFromBrowser(isPersonal)) if (!texts.has(name)) keptByHost.setItem(name, value);
  for (const listener of opened) listener();
}

/** Brings what the host keeps for this user. True when the page has shown somebody else's and is to begin anew. */
export async function openUserStorage(
  userId: string,
  isPersonal: (key: string) => boolean,
  asked: Promise<KeptText[]>,
): Promise<boolean> {
  if (!bridge()?.getKeptTexts) return false;
  owner ||= userId;
  if (owner !== userId) return true;
  opening ??= load(isPersonal, asked);
  await opening;
  return false;
}
