import { localStore, recordOf, userStorage, writeStoredJson } from "@core";
import { type Canvas, readCanvas } from "./canvas";
import type { CanvasText } from "./merge-texts";

const PREFIX = "canvas-draft:";

export const CANVAS_DRAFT_KEY = (id: string): string => `${PREFIX}${id}`;

/** A text that is not stored yet. */
export interface CanvasDraft extends CanvasText {
  /** The canvas over which it was written. Others may have changed it since. */
  base?: Canvas;
  /** What was sent to be saved and has no answer yet: the engine may have it. */
  sent?: CanvasText;
  /** The slug of its channel. */
  channel?: string;
}

const textOf = ({ title, content }: Record<string, unknown>): CanvasText | undefined =>
  typeof title === "string" && typeof content === "string" ? { title, content } : undefined;

function parseDraft(stored: string, title: string): CanvasDraft {
  try {
    const draft = recordOf(JSON.parse(stored));
    if (typeof draft.content === "string") {
      const { content, channel } = draft;
      return {
        title: typeof draft.title === "string" ? draft.title : title,
        content,
        base: readCanvas(draft.base),
        sent: textOf(recordOf(draft.sent)),
        channel: typeof channel === "string" ? channel : undefined,
      };
    }
  } catch {
    // Nothing but the text itself.
  }
  return { title, content: stored };
}

/** The draft of a canvas; one without a title has the canvas's. */
export function readCanvasDraft({ id, title }: Pick<Canvas, "id" | "title">): CanvasDraft | null {
  const stored = localStore.get(CANVAS_DRAFT_KEY(id));
  return stored === null ? null : parseDraft(stored, title);
}

export const keepCanvasDraft = (
  channel: string,
  base: Canvas,
  { title, content }: CanvasText,
  sent?: CanvasText,
): boolean => writeStoredJson(CANVAS_DRAFT_KEY(base.id), { title, content, channel, base, sent });

export const dropCanvasDraft = (id: string): boolean => localStore.set(CANVAS_DRAFT_KEY(id), null);

/** Canvases of a channel for which the user has a draft, as they were when it was begun. */
export function draftedCanvases(channel: string): Canvas[] {
  const storage = userStorage();
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
  return keys
    .filter((key) => key.startsWith(PREFIX))
    .flatMap((key) => {
      const draft = parseDraft(storage.getItem(key) ?? "", "");
      return draft.channel === channel && draft.base ? draft.base : [];
    });
}
