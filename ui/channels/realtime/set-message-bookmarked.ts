import { fetchWithTimeout } from "@core";

export const BOOKMARK_FAILED_TEXT = "Could not update saved items. Try again.";

/** Saves a message for the user, or takes it off again. Resolves to whether the engine has done so. */
export function setMessageBookmarked(slug: string, messageId: string, bookmarked: boolean): Promise<boolean> {
  const path = `/api/channels/${encodeURIComponent(slug)}/messages/${encodeURIComponent(messageId)}/bookmark`;
  const save = { method: "POST", headers: { "Content-Type": "application/json" }, body: "{}" };
  return fetchWithTimeout(path, bookmarked ? save : { method: "DELETE" }).then(
    (response) => response.ok,
    () => false,
  );
}
