/*
 * Defines what a canvas is and makes the requests that list, create, open, save and delete it.
 * Answers that carry canvases are checked against `canvasRecord` before anything uses them.
 * `canvasKeeper` ties loading and storing together with comparing and merging, so an editor can
 * save without knowing about requests.
 */
import { RequestError, recordOf, requestJson } from "@core";
import { z } from "zod";
import type { TextKeeper } from "../frame";
import { type CanvasText, isSameText, mergeTexts } from "./merge-texts";

/**
 * A missing or wrong value becomes "", so only a record without a string as `id` is refused.
 */
const text = z.string().catch("");

const canvasRecord = z.object({
  id: z.string(),
  title: text,
  /** Markdown. The list may leave it out. */
  content: text,
  updated_at: text,
  /** A member's id. */
  last_edited_by: text,
  last_edited_by_type: text,
});
export type Canvas = z.infer<typeof canvasRecord>;

export const readCanvas = (value: unknown): Canvas | undefined => canvasRecord.safeParse(value).data;
/**
 * Throws where `readCanvas` gives undefined: an answer about one canvas is of no use without it.
 */
const canvasOf = (answer: unknown): Canvas => z.object({ canvas: canvasRecord }).parse(answer).canvas;
/**
 * Leaves out single entries that can't be read and keeps the rest. An answer without `canvases`
 * counts as an empty list.
 */
const canvasesOf = (answer: unknown): Canvas[] =>
  z
    .object({ canvases: z.array(z.unknown()).default([]) })
    .parse(answer)
    .canvases.flatMap((value) => readCanvas(value) ?? []);

const pathOf = (slug: string, id?: string) =>
  `/api/channels/${encodeURIComponent(slug)}/canvases${id === undefined ? "" : `/${encodeURIComponent(id)}`}`;

export const fetchCanvases = (slug: string, signal?: AbortSignal): Promise<Canvas[]> =>
  requestJson(pathOf(slug), { signal, failure: "Could not load canvases.", parse: canvasesOf });

export const createCanvas = (slug: string, title: string): Promise<Canvas> =>
  requestJson(pathOf(slug), {
    method: "POST",
    makesOne: true,
    json: { title },
    refusal: (status) => `Could not create canvas (${status}).`,
    unanswered: "Network error creating canvas.",
    parse: canvasOf,
  });

const OPENING = { refused: "Could not open this canvas.", offline: "Network error opening canvas." };
const SAVING = {
  refused: "Save failed — your changes are kept locally.",
  offline: "Network error — your changes are kept locally.",
};

/**
 * The wording can be exchanged, because the keeper also loads a canvas as part of saving.
 */
export const openCanvas = (slug: string, id: string, { refused, offline } = OPENING): Promise<Canvas> =>
  requestJson(pathOf(slug, id), { refusal: () => refused, unanswered: offline, parse: canvasOf });

export const deleteCanvas = (slug: string, id: string): Promise<unknown> =>
  requestJson(pathOf(slug, id), { method: "DELETE" });

/** How a canvas is written by several people. */
export const canvasKeeper = (slug: string, id: string): TextKeeper<CanvasText, Canvas> => ({
  isSame: isSameText,
  merge: mergeTexts,
  load: () => openCanvas(slug, id, SAVING),
  // Sends the `updated_at` that the text is based on. If somebody has saved since, the server
  // answers 409 with its own canvas, which is returned as `isRefused` and not thrown, so the
  // caller can merge and store again.
  async store({ title, content }, { updated_at }) {
    try {
      const stored = await requestJson(pathOf(slug, id), {
        method: "PUT",
        json: { title, content, base_updated_at: updated_at },
        refusal: () => SAVING.refused,
        unanswered: SAVING.offline,
        parse: canvasOf,
      });
      return { stored };
    } catch (error) {
      // The refusal brings what is stored in the meantime.
      const stored = error instanceof RequestError && error.status === 409 && readCanvas(recordOf(error.body).canvas);
      // A 409 without a readable canvas ends here too, as there would be nothing to merge with.
      if (!stored) throw error;
      return { stored, isRefused: true };
    }
  },
});

export const isGone = (error: unknown): boolean => error instanceof RequestError && error.status === 404;
