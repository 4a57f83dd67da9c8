import { cutText, shownText } from "@core";
import { type ChannelMessage, isOptimisticId } from "../record";
import type { ChannelFile } from "./channel-collection";
import type { ChannelLink } from "./channel-links";
import { timestampMs } from "./engine-dates";

export const FILE_KIND_FILTERS = [
  { value: "all", label: "All" },
  { value: "files", label: "Files" },
  { value: "media", label: "Media" },
  { value: "links", label: "Links" },
] as const;
export type FileKind = (typeof FILE_KIND_FILTERS)[number]["value"];

export const FILE_ORDERS = [
  { value: "newest", label: "Newest" },
  { value: "oldest", label: "Oldest" },
] as const;
export type FileOrder = (typeof FILE_ORDERS)[number]["value"];

const MAX_NAME = 160;
/** Pictures that the browser draws and that carry no script. */
const IMAGE_TYPES = /^image\/(png|jpe?g|gif|webp|avif)$/;

/** A drawing of 2 kB can take the window hours, and nothing ends it: it is only ever saved. */
export const isPictureType = (type: string | null): boolean => /^image\/(?!svg)/i.test(type ?? "");

/** Another number means that the channel's files are others now. */
export const messagesWithFiles = (messages: readonly ChannelMessage[]): number =>
  messages.filter(({ id, attachments }) => attachments?.length && !isOptimisticId(id)).length;

const mediaType = ({ file_type }: Pick<ChannelFile, "file_type">) =>
  (file_type?.toLowerCase().split(";")[0] ?? "").trim();

export const isPreviewableImage = (file: Pick<ChannelFile, "file_type">): boolean => IMAGE_TYPES.test(mediaType(file));
const isVideo = (file: Pick<ChannelFile, "file_type">): boolean => mediaType(file).startsWith("video/");

export const fileDisplayName = ({ file_name }: Pick<ChannelFile, "file_name">): string =>
  cutText(shownText(file_name).replace(/[\t\r\n]/g, ""), MAX_NAME).trim() || "Untitled file";

export function formatChannelFileSize(bytes: number | null): string {
  if (bytes === null || !Number.isFinite(bytes) || bytes < 0) return "";
  if (bytes < 1024) return `${Math.round(bytes)} B`;
  if (bytes < 1024 ** 2) return `${Math.max(1, Math.round(bytes / 1024))} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export interface ShownFiles {
  /** Pictures and videos, which show themselves. */
  media: ChannelFile[];
  files: ChannelFile[];
  links: ChannelLink[];
}

/** What of a channel's files and links is asked for. */
export function filterChannelFiles(
  files: readonly ChannelFile[],
  links: readonly ChannelLink[],
  kind: FileKind,
  query: string,
  order: FileOrder,
): ShownFiles {
  const wanted = query.trim().toLowerCase();
  const direction = order === "oldest" ? 1 : -1;
  const pick = <T>(items: readonly T[], words: (item: T) => string, time: (item: T) => string): T[] =>
    items
      .filter((item) => words(item).toLowerCase().includes(wanted))
      .sort((a, b) => direction * (timestampMs(time(a)) - timestampMs(time(b))));
  const shows = (part: FileKind) => kind === "all" || kind === part;

  const found = pick(
    files,
    (file) => `${fileDisplayName(file)} ${file.uploader_name}`,
    (file) => file.created_at,
  );
  const isMedia = (file: ChannelFile) => isPreviewableImage(file) || isVideo(file);
  return {
    media: shows("media") ? found.filter(isMedia) : [],
    files: shows("files") ? found.filter((file) => !isMedia(file)) : [],
    links: shows("links")
      ? pick(
          links,
          (link) => `${link.url} ${link.authorName}`,
          (link) => link.createdAt,
        )
      : [],
  };
}
