import { localStore, recordOf, userStorage } from "@core";
import type { TextDraft } from "../frame";
import { type Canvas, readCanvas } from "./canvas";
import { type CanvasText, isSameText } from "./merge-texts";

const PREFIX = "canvas-draft:";

export const CANVAS_DRAFT_KEY = (id: string): string => `${PREFIX}${id}`;

interface StoredDraft extends CanvasText {
  /** Those of an older version have none. */
  base?: Canvas;
  sent?: CanvasText;
  /** The slug of its channel. */
  channel?: string;
}

const textOf = ({ title, content }: Record<string, unknown>): CanvasText | undefined =>
  typeof title === "string" && typeof content === "string" ? { title, content } : undefined;

function parseDraft(stored: string, title: string): StoredDraft {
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

/** What is written in a canvas and not stored yet. A draft without a title has the canvas's. */
export const canvasDraft = (channel: string, canvas: Canvas): TextDraft<CanvasText, Canvas> => ({
  read() {
    const stored = localStore.get(CANVAS_DRAFT_KEY(canvas.id));
    if (stored === null) return null;
    const { title, content, base = canvas, sent } = parseDraft(stored, canvas.title);
    return { text: { title, content }, base, sent };
  },
  keep(writing) {
    const { text, base, sent } = writing ?? {};
    localStore.set(CANVAS_DRAFT_KEY(canvas.id), text ? JSON.stringify({ ...text, channel, base, sent }) : null);
  },
});

function allDrafts(): (StoredDraft & { base: Canvas })[] {
  const storage = userStorage();
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
  return keys
    .filter((key) => key.startsWith(PREFIX))
    .flatMap((key) => {
      const { base, ...draft } = parseDraft(storage.getItem(key) ?? "", "");
      return base ? { ...draft, base } : [];
    });
}

const draftsIn = (slug: string) => allDrafts().filter(({ channel }) => channel === slug);

/** The slugs of the channels that have them. */
export const channelsWithDrafts = (): string[] => allDrafts().flatMap(({ channel = [] }) => channel);

/** Canvases of a channel for which the user has a draft, as they were when it was begun. */
export const draftedCanvases = (channel: string): Canvas[] => draftsIn(channel).map(({ base }) => base);

/** What the user has written in the canvases of a channel and not stored yet. */
export const draftedTexts = (channel: string): (CanvasText & { canvasId: string })[] =>
  draftsIn(channel)
    .filter((draft) => !isSameText(draft, draft.base))
    .map(({ title, content, base }) => ({ title, content, canvasId: base.id }));

export const dropCanvasDraft = (canvasId: string): void => void localStore.set(CANVAS_DRAFT_KEY(canvasId), null);
