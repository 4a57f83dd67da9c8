import { Readable } from "node:stream";
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { joinedChannel, readableChannel } from "./channel-access";
import { canBeReached } from "./messages";

/** What a browser may show in place; anything else could carry a script and is only ever saved. */
const shownInline = /^(image\/(png|jpeg|gif|webp|avif|bmp)|video\/(mp4|webm|ogg|quicktime))$/;

/** The name alone, without the path before it: others save the file under it. */
const fileName = z
  .string()
  .transform((path) =>
    path
      .replace(/^.*[/\\]/s, "")
      .replace(/\p{Cc}/gu, "")
      .trim(),
  )
  .pipe(z.string().min(1).max(255).regex(/[^.]/));

/** Somebody's files that are longer are read one by one. */
const longestPiece = 256 * 1024;

const size = z.number().int().min(1).max(100_000).nullish().catch(null);

export interface NewFile {
  channelId: string;
  uploader: { id: string; name: string };
  name: string;
  type: string;
  content: Buffer;
  width?: number | null;
  height?: number | null;
  createdAt?: string;
}

export function storeFile({ store }: Engine, file: NewFile): string {
  const id = newId("att");
  store.run(
    "INSERT INTO attachments VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
    id,
    file.channelId,
    file.uploader.id,
    file.uploader.name,
    file.name,
    file.type,
    file.content.length,
    file.width ?? null,
    file.height ?? null,
    file.content,
    file.createdAt ?? new Date().toISOString(),
  );
  return id;
}

export function registerFiles(api: Api, engine: Engine): void {
  const { store } = engine;

  api.user("POST /api/channels/:slug/attachments", ({ person, params, body }) => {
    const channel = joinedChannel(engine, person, params.slug);
    const file = body({
      fileName,
      fileType: z.string().max(100).default(""),
      content: z.string(),
      width: size,
      height: size,
    });
    const [, encoded] = /^data:[^,]*;base64,([\w+/]*=*)$/.exec(file.content) ?? [];
    if (!encoded) throw new Refusal(400, "This file could not be read.");
    const type = /^[\w.+-]+\/[\w.+-]+$/.test(file.fileType) ? file.fileType : "application/octet-stream";
    const content = Buffer.from(encoded, "base64");
    const { fileName: name, width, height } = file;
    return {
      attachment: {
        id: storeFile(engine, { channelId: channel.id, uploader: person, name, type, content, width, height }),
      },
    };
  });

  /** Once in memory for all who are reading it: a whole channel opens the same pictures in one moment. */
  const beingRead = new Map<string, WeakRef<Buffer>>();
  const forgetting = new FinalizationRegistry<string>((place) => {
    if (!beingRead.get(place)?.deref()) beingRead.delete(place);
  });
  const pieceOf = (id: string, at: number): Buffer => {
    const place = `${id} ${at}`;
    const known = beingRead.get(place)?.deref();
    if (known) return known;
    const read = "SELECT coalesce(substr(content, ?, ?), x'') AS piece FROM attachments WHERE id = ?";
    const piece = store.get<{ piece: Buffer }>(read, at + 1, longestPiece, id)?.piece;
    if (!piece) throw new Error("The file was deleted while somebody read it.");
    beingRead.set(place, new WeakRef(piece));
    forgetting.register(piece, place);
    return piece;
  };
  /** Whole, those that somebody asks for and never reads would fill the memory. */
  function* piecesOf(id: string, length: number) {
    for (let at = 0; at < length; at += longestPiece) yield pieceOf(id, at);
  }

  api.open("GET /api/channels/attachment/:id", async ({ params, reply }) => {
    const { uploader_id, file_size = 0 } =
      store.get<{ uploader_id: string; file_size: number }>(
        "SELECT uploader_id, file_size FROM attachments WHERE id = ?",
        params.id,
      ) ?? {};
    if (file_size > longestPiece) await engine.line.next(`files of ${uploader_id}`);
    const file = store.get<{ id: string; file_name: string; file_type: string }>(
      `SELECT a.id, a.file_name, a.file_type FROM attachments a
       JOIN channels c ON c.id = a.channel_id AND c.status <> 'deleted' WHERE a.id = ?`,
      params.id,
    );
    if (!file) throw notFound("file");
    const isShown = shownInline.test(file.file_type);
    const place = isShown ? "inline" : "attachment";
    return reply
      .headers({
        // A page would still draw an SVG in place, and some take hours.
        "Content-Type": isShown ? file.file_type : "application/octet-stream",
        "Content-Disposition": `${place}; filename*=UTF-8''${encodeURIComponent(file.file_name)}`,
        "Content-Length": file_size,
        "X-Content-Type-Options": "nosniff",
        "Content-Security-Policy": "default-src 'none'; sandbox",
        "Cache-Control": "private, max-age=86400",
      })
      .send(
        file_size > longestPiece
          ? Readable.from(piecesOf(file.id, file_size), { objectMode: false, highWaterMark: longestPiece })
          : pieceOf(file.id, 0),
      );
  });

  api.user("GET /api/channels/:slug/files", ({ person, params }) => ({
    files: store.all(
      // Only those who uploaded a file write a message with it, and messages bear the name that they have now: any one of
      // them will do.
      `SELECT * FROM (
         SELECT a.id, a.file_name, a.file_type, a.file_size, (
           SELECT m.author_name FROM message_files f JOIN messages m ON m.id = f.message_id
           WHERE f.attachment_id = a.id AND ${canBeReached("m")} LIMIT 1
         ) AS uploader_name, a.created_at FROM attachments a WHERE a.channel_id = ?
       ) WHERE uploader_name IS NOT NULL ORDER BY created_at DESC, id`,
      readableChannel(engine, person, params.slug).id,
    ),
  }));

  /** Previews of the addresses that the sample workspace talks about. The engine itself fetches nothing. */
  api.user("POST /api/channels/unfurl", ({ body }) => {
    const { url } = body({ url: z.string() });
    return { preview: previews.find(({ address }) => url.startsWith(address))?.preview ?? null };
  });
}

const previews = [
  {
    address: "https://forecast.halmwetter.example/",
    preview: {
      title: "Moselle, next 48 hours",
      description: "Clear nights, frost in low rows from 03:00 on. Updated every hour.",
      site_name: "Halmwetter forecast",
    },
  },
  {
    address: "https://feldmann-lohse.example/",
    preview: {
      title: "Temperature probe TP-40, pack of ten",
      description: "Stainless steel, 2 m cable, −40 to 85 °C. In stock.",
      site_name: "Feldmann & Lohse",
    },
  },
  {
    address: "https://docs.halmwetter.example/",
    preview: {
      title: "How to read a station by hand",
      description: "For frost nights without a signal: where the thermometer hangs and what to write down.",
      site_name: "Halmwetter field guide",
    },
  },
];
