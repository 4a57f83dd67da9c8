import { getUserData, windowStore } from "@core";

const PREFIX = "qor:cwl-comment-draft:";
const WRITER = "qor:cwl-comment-drafts-of";

/** A window outlasts its session: the next user finds no words of the last one, who finds them after an ended session. */
function keepToWriter(): void {
  const user = getUserData()?.id;
  const writer = windowStore.get(WRITER);
  if (!user || user === writer) return;
  if (writer) for (const key of Object.keys(sessionStorage)) if (key.startsWith(PREFIX)) windowStore.set(key, null);
  windowStore.set(WRITER, user);
}

export function commentDraft(taskId: string): string {
  keepToWriter();
  return windowStore.get(PREFIX + taskId) ?? "";
}

export function keepCommentDraft(taskId: string, text: string): void {
  keepToWriter();
  windowStore.set(PREFIX + taskId, text || null);
}
