import { userStorage } from "@core";
import { dropDraft } from "../composer/composer-draft";
import {
  channelsWithEdits,
  draftsWithPictures,
  keepUnsentText,
  listSavedDrafts,
  parseDraftKey,
  unsentEdits,
  unsentText,
} from "../drafts";

export interface HalfWritten {
  key: string;
  content: string;
  pictures?: readonly File[];
  /** The draft that holds its pictures. */
  draftKey?: string;
  /** Of something that others have, too. */
  isChange?: boolean;
  /** It was sent, and may have arrived. */
  isUnanswered?: boolean | undefined;
  /** Keeps it from being sent by itself. */
  hold?: () => Promise<unknown> | undefined;
  /** Its author has it elsewhere now. */
  drop: () => void;
}

/** So begin the drafts that were put aside of a deleted channel whose name another one has. */
export const FORMER = "former:";

/** The drafts of all channels: those with words in them, and those that only have pictures. */
export function allDrafts() {
  const written = listSavedDrafts(userStorage());
  const pictures = draftsWithPictures().flatMap((key) => {
    const target = key.startsWith(FORMER) ? null : parseDraftKey(key);
    return target && written.every((draft) => draft.key !== key) ? [{ key, target, text: "" }] : [];
  });
  return [...written, ...pictures];
}

/** What the user has begun to write among a channel's messages: in its box and threads, and changes. */
export function begunIn(slug: string): HalfWritten[] {
  const drafts = allDrafts()
    .filter(({ target }) => target.slug === slug)
    .map(({ key, text }) => ({
      key: `draft:${key}`,
      content: text,
      draftKey: key,
      drop: () => dropDraft(key),
    }));
  const edits = unsentEdits(slug).map((name) => ({
    key: name,
    content: unsentText(name) ?? "",
    isChange: true,
    drop: () => keepUnsentText(name, null),
  }));
  return [...drafts, ...edits];
}

/** The same with the texts of its canvases. */
export async function halfWrittenIn(slug: string): Promise<HalfWritten[]> {
  const texts = begunIn(slug);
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
  return [...texts, ...canvases];
}

/** The slugs of all channels in which the user has begun to write something. */
export async function channelsWithHalfWritten(): Promise<Set<string>> {
  const drafts = allDrafts().map(({ target }) => target.slug);
  const canvases = await import("../tools/canvases/canvas-draft").then(
    ({ channelsWithDrafts }) => channelsWithDrafts(),
    () => [],
  );
  return new Set([...drafts, ...channelsWithEdits(), ...canvases]);
}
