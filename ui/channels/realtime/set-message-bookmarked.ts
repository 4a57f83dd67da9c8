import { fetchWithTimeout, safePath } from "@core";

/** The user saved something for later, or took it off again. */
export const SAVED_ITEMS_CHANGED_EVENT = "qor:saved-items-changed";
export const BOOKMARK_FAILED_TEXT = "Could not update saved items. Try again.";

/** Saves a message for the user, or takes it off again. Resolves to whether the engine has done so. */
export async function setMessageBookmarked(slug: string, messageId: string, bookmarked: boolean): Promise<boolean> {
  const path = safePath`/api/channels/${slug}/messages/${messageId}/bookmark`;
  const save = { method: "POST", headers: { "Content-Type": "application/json" }, body: "{}" };
  const answer = await fetchWithTimeout(path, bookmarked ? save : { method: "DELETE" }).catch(() => null);
  if (!answer?.ok) return false;
  window.dispatchEvent(new Event(SAVED_ITEMS_CHANGED_EVENT));
  return true;
}
