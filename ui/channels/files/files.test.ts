import { expect, it } from "vitest";
import {
  type ChannelFile,
  extractChannelLinks,
  fileDisplayName,
  filterChannelFiles,
  firstLinkHost,
  formatChannelFileSize,
  formatShortDate,
  messageTitleLine,
} from ".";

const message = (id: string, content: string, createdAt = "2026-01-02T08:00:00.000Z", authorName = "Ines") => ({
  id,
  content,
  createdAt,
  authorName,
});

it.each([
  ["See https://www.halm.example/how/to?.", ["halm.example/how/to"]],
  ["(HTTP://Halm.Example) and **https://b.example/x**", ["halm.example", "b.example/x"]],
  ["https://user:secret@halm.example/", []],
  ["ftp://halm.example https://", []],
  [`https://halm.example/${"x".repeat(2000)}`, []],
])("finds the links in %j", (content, labels) => {
  expect(extractChannelLinks([message("1", content)]).map(({ label }) => label)).toEqual(labels);
});

it("gives a link to who posted it last, and keeps the 200 newest", () => {
  const link = "https://halm.example/";
  const twice = [message("1", link, "2026-01-02 08:00:00"), message("2", link, "2026-01-02T09:00:00Z", "")];
  expect(extractChannelLinks(twice.toReversed())).toMatchObject([{ messageId: "2", authorName: "Unknown" }]);

  const minute = (index: number) => new Date(Date.UTC(2026, 0, 1, 0, index)).toISOString();
  const many = Array.from({ length: 250 }, (_, index) => message(`${index}`, `${link}${index}`, minute(index)));
  const links = extractChannelLinks(many);
  expect([links.length, links[0]?.messageId]).toEqual([200, "249"]);
  expect(firstLinkHost(`first ${link} then https://b.example`)).toBe("halm.example");
});

const file = (id: string, file_type: string | null, created_at: string): ChannelFile => ({
  id,
  file_name: `${id}.bin`,
  file_type,
  file_size: 1,
  uploader_name: "Leila",
  created_at,
});
const FILES = [
  file("picture", "IMAGE/PNG; q=1", "2026-01-01"),
  file("vector", "image/svg+xml", "2026-01-02"),
  file("film", "video/mp4", "2026-01-03"),
  file("sheet", null, "2026-01-04"),
];
const LINKS = extractChannelLinks([message("1", "https://halm.example/frost")]);

it.each([
  ["all", "", "newest", ["film", "picture"], ["sheet", "vector"], 1],
  ["all", "LEILA", "oldest", ["picture", "film"], ["vector", "sheet"], 0],
  ["files", "", "newest", [], ["sheet", "vector"], 0],
  ["media", "film", "newest", ["film"], [], 0],
  ["links", "sheet", "newest", [], [], 0],
  ["links", "ines", "newest", [], [], 1],
] as const)("shows %s for %j, %s first", (kind, query, order, media, files, links) => {
  const shown = filterChannelFiles(FILES, LINKS, kind, query, order);
  const ids = (list: readonly ChannelFile[]) => list.map(({ id }) => id);
  expect([ids(shown.media), ids(shown.files), shown.links.length]).toEqual([media, files, links]);
});

it("writes sizes, names and dates", () => {
  const sizes = [0, 1500, 1.5 * 1024 ** 2, -1, Number.NaN, null];
  expect(sizes.map(formatChannelFileSize)).toEqual(["0 B", "1 KB", "1.5 MB", "", "", ""]);
  const names = [" \0a\nb ", "", "invoice\u202efdp.exe"].map((file_name) => fileDisplayName({ file_name }));
  expect(names).toEqual(["ab", "Untitled file", "invoicefdp.exe"]);
  const noon = new Date(2026, 0, 2, 12).toISOString().replace("T", " ");
  expect([formatShortDate(noon), formatShortDate("soon")]).toEqual(["Jan 2", ""]);
  expect([messageTitleLine(" \n Frost \n tonight"), messageTitleLine(" \n")]).toEqual(["Frost", "Message"]);
});
