import { z } from "zod";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { isVisible } from "../core/names";
import { makesOne } from "../core/once";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { countLines } from "./count-lines";

/** One without a title is shown as such; one of invisible letters would have a blank row. */
const title = (longest: number) =>
  z
    .string()
    .max(longest)
    .refine((text) => text.trim() === "" || isVisible(text));

export interface Canvas {
  id: string;
  title: string;
  content: string;
  updated_at: string;
  last_edited_by: string;
  last_edited_by_type: "agent" | "user";
}

export const canvasRecords = (store: Store): Records<Canvas> => recordsOf(store, "canvas");

/** A field with two million of them stands still for seven seconds before anybody can read it. */
const longestText = 500_000;
/** With so many, a box takes a second to open. With half a million it takes eight, and some more for each key. */
const mostLines = 50_000;

/** Longer texts that a channel writes together. A text is kept exactly as it was sent. */
export function registerCanvases(api: Api, engine: Engine): void {
  const { store, hub } = engine;
  const canvases = canvasRecords(store);

  const find = (channelId: string, id: string): Canvas => {
    const canvas = canvases.get(id, channelId);
    if (!canvas) throw notFound("canvas");
    return canvas;
  };
  const save = (
    channelId: string,
    { id, title, content }: Pick<Canvas, "id" | "title" | "content">,
    editor: string,
    before = "",
  ) => {
    const edited = {
      // Two saves in one moment are told apart.
      updated_at: new Date(Math.max(Date.now(), (Date.parse(before) || 0) + 1)).toISOString(),
      last_edited_by: editor,
      last_edited_by_type: "user",
    } as const;
    const saved: Canvas = { id, title, content, ...edited };
    store.write(() => {
      canvases.putBounded(channelId, saved);
      hub.toolChanged(channelId, "canvas");
    });
    return { canvas: saved };
  };

  // Without their texts: those of a channel may be as long as a shelf of books.
  api.user("GET /api/channels/:slug/canvases", ({ person, params }) => ({
    canvases: engine.store
      .all<{ data: string }>(
        "SELECT json_remove(data, '$.content') AS data FROM records INDEXED BY records_by_scope WHERE kind = 'canvas' AND scope = ?",
        readableChannel(engine, person, params.slug).id,
      )
      .map(({ data }): Omit<Canvas, "content"> => JSON.parse(data))
      .sort((one, other) => other.updated_at.localeCompare(one.updated_at) || one.id.localeCompare(other.id)),
  }));

  api.user(
    "POST /api/channels/:slug/canvases",
    makesOne(engine.keys, ({ person, params, body }) =>
      save(
        joinedChannel(engine, person, params.slug).id,
        { id: newId("canvas"), title: body({ title: title(200) }).title, content: "" },
        person.id,
      ),
    ),
  );

  api.user("GET /api/channels/:slug/canvases/:id", ({ person, params }) => ({
    canvas: find(readableChannel(engine, person, params.slug).id, params.id),
  }));

  api.user("PUT /api/channels/:slug/canvases/:id", ({ person, params, body }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const stored = find(channel.id, params.id);
    const { base_updated_at, ...text } = body({
      title: title(2000),
      // One that was longer already can at least be made shorter.
      content: z
        .string()
        .max(Math.max(longestText, stored.content.length))
        .refine((content) => countLines(content) <= Math.max(mostLines, countLines(stored.content))),
      base_updated_at: z.string().optional(),
    });
    // Whoever wrote over an older text gets the newer one, to put both together. Others save over it.
    const isOutdated = base_updated_at !== undefined && base_updated_at !== stored.updated_at;
    if (isOutdated && (text.content !== stored.content || text.title !== stored.title))
      throw new Refusal(409, "Somebody has changed this canvas meanwhile.", { canvas: stored });
    return save(channel.id, { id: stored.id, ...text }, person.id, stored.updated_at);
  });

  api.user("DELETE /api/channels/:slug/canvases/:id", ({ person, params }) => {
    const { id: channelId } = joinedChannel(engine, person, params.slug);
    const { id } = find(channelId, params.id);
    store.write(() => {
      canvases.remove(id);
      hub.toolChanged(channelId, "canvas");
    });
    return {};
  });
}
