import { z } from "zod";
import { joinedChannel, readableChannel } from "../channels/channel-access";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";

export interface Canvas {
  id: string;
  title: string;
  content: string;
  updated_at: string;
  last_edited_by: string;
  last_edited_by_type: "agent" | "user";
}

export const canvasRecords = (store: Store): Records<Canvas> => recordsOf(store, "canvas");

const title = z.string().max(200);

/** Longer texts that a channel writes together. The last save wins, and a text is kept exactly as it was sent. */
export function registerCanvases(api: Api, engine: Engine): void {
  const canvases = canvasRecords(engine.store);

  const find = (channelId: string, id: string): Canvas => {
    const canvas = canvases.list(channelId).find((known) => known.id === id);
    if (!canvas) throw notFound("canvas");
    return canvas;
  };
  const save = (channelId: string, canvas: Pick<Canvas, "id" | "title" | "content">, editor: string) => {
    const edited = {
      updated_at: new Date().toISOString(),
      last_edited_by: editor,
      last_edited_by_type: "user",
    } as const;
    const saved: Canvas = { ...canvas, ...edited };
    canvases.put(channelId, saved);
    return { canvas: saved };
  };

  api.user("GET /api/channels/:slug/canvases", ({ person, params }) => ({
    canvases: canvases
      .list(readableChannel(engine, person, params.slug).id)
      .sort((one, other) => other.updated_at.localeCompare(one.updated_at) || one.id.localeCompare(other.id)),
  }));

  api.user("POST /api/channels/:slug/canvases", ({ person, params, body }) =>
    save(
      joinedChannel(engine, person, params.slug).id,
      { id: newId("canvas"), title: body({ title }).title, content: "" },
      person.id,
    ),
  );

  api.user("GET /api/channels/:slug/canvases/:id", ({ person, params }) => ({
    canvas: find(readableChannel(engine, person, params.slug).id, params.id),
  }));

  api.user("PUT /api/channels/:slug/canvases/:id", ({ person, params, body }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const { id } = find(channel.id, params.id);
    return save(channel.id, { id, ...body({ title, content: z.string().max(2_000_000) }) }, person.id);
  });

  api.user("DELETE /api/channels/:slug/canvases/:id", ({ person, params }) => {
    canvases.remove(find(joinedChannel(engine, person, params.slug).id, params.id).id);
    return {};
  });
}
