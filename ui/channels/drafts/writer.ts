import { getUserData, localStore, onUserSignedIn } from "@core";
import { z } from "zod";
import { DRAFT_KEY_PREFIX, DRAFT_TIME_KEY_PREFIX } from "./saved-drafts";
import { forgetRefusedTexts, UNSENT_KEY_PREFIX } from "./unsent-texts";

/** Whose texts lie in storage now. */
const WRITER_KEY = "qor:writer";
/** Followed by a user's id: what they left when somebody else signed in. */
const SHELF_KEY_PREFIX = "qor:writer-shelf:";
const KEPT = [DRAFT_KEY_PREFIX, DRAFT_TIME_KEY_PREFIX, UNSENT_KEY_PREFIX];

const shelf = z.record(z.string(), z.string());
const listeners = new Set<() => void>();

/** Runs when somebody signs in who has not written what a page still holds. */
export const onOtherWriter = (listener: () => void): void => void listeners.add(listener);

function takeTexts(): Record<string, string> {
  const texts: Record<string, string> = {};
  for (const key of Object.keys(localStorage)) {
    const text = KEPT.some((prefix) => key.startsWith(prefix)) && localStore.get(key);
    if (!text) continue;
    texts[key] = text;
    localStore.set(key, null);
  }
  return texts;
}

function shelvedTexts(userId: string): Record<string, string> {
  const stored = localStore.get(SHELF_KEY_PREFIX + userId);
  localStore.set(SHELF_KEY_PREFIX + userId, null);
  try {
    return shelf.parse(JSON.parse(stored ?? "{}"));
  } catch {
    return {};
  }
}

/** Unsent texts outlive a session that ends. So they wait for who wrote them, out of the sight of who comes next. */
function changeWriter(): void {
  const userId = getUserData()?.id;
  const before = localStore.get(WRITER_KEY);
  if (!userId || before === userId) return;
  localStore.set(WRITER_KEY, userId);
  if (!before) return;
  const left = takeTexts();
  if (Object.keys(left).length) localStore.set(SHELF_KEY_PREFIX + before, JSON.stringify(left));
  for (const [key, text] of Object.entries(shelvedTexts(userId))) localStore.set(key, text);
  forgetRefusedTexts();
  for (const listener of listeners) listener();
}

/** Called once when the channels' pages load, which may be after the sign-in. */
export function followWriter(): void {
  changeWriter();
  onUserSignedIn(changeWriter);
}
