import { userStorage } from "@core";
import { clearDraft, keepUnsentText, listSavedDrafts, notifyDraftsChanged, unsentEdits, unsentText } from "../drafts";

export interface HalfWritten {
  key: string;
  content: string;
  /** Of something that others have, too. */
  isChange?: boolean;
  /** It was sent, and may have arrived. */
  isUnanswered?: boolean | undefined;
  /** Keeps it from being sent by itself. */
  hold?: () => Promise<unknown> | undefined;
  /** Its author has it elsewhere now. */
  drop: () => void;
}

/** All that the user has begun to write in a channel: in its box and threads, changes of messages, texts of canvases. */
export async function halfWrittenIn(slug: string): Promise<HalfWritten[]> {
  const drafts = listSavedDrafts(userStorage())
    .filter(({ target }) => target.slug === slug)
    .map(({ key, text }) => ({
      key: `draft:${key}`,
      content: text,
      drop: () => void (clearDraft(userStorage(), key) && notifyDraftsChanged()),
    }));
  const edits = unsentEdits(slug).map((name) => ({
    key: name,
    content: unsentText(name) ?? "",
    isChange: true,
    drop: () => keepUnsentText(name, null),
  }));
  const canvases = await import("../tools/canvases/canvas-draft").then(
    ({ draftedTexts, dropCanvasDraft }) =>
      draftedTexts(slug).map(({ canvasId, title, content }) => ({
        key: `canvas:${canvasId}`,
        content: [title, content].filter(Boolean).join("\n\n"),
        isChange: true,
        drop: () => dropCanvasDraft(canvasId),
      })),
    () => [],
  );
  return [...drafts, ...edits, ...canvases];
}
