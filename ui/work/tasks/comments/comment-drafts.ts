/*
 * Keeps one comment draft per task in the local store, writing null for empty text.
 */
import { localStore } from "@core";

const PREFIX = "qor:cwl-comment-draft:";

export const commentDraft = (taskId: string): string => localStore.get(PREFIX + taskId) ?? "";
export const keepCommentDraft = (taskId: string, text: string): void => {
  localStore.set(PREFIX + taskId, text || null);
};
