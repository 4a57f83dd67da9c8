const EXTENSIONS = new Map([
  ["image/png", "png"],
  ["image/jpeg", "jpg"],
  ["image/gif", "gif"],
  ["image/webp", "webp"],
  ["image/avif", "avif"],
  ["image/svg+xml", "svg"],
  ["image/bmp", "bmp"],
  ["image/x-icon", "ico"],
]);

/** The bytes as they stand in a "data:" address, so that animations and vector images survive; null without a payload. */
export function decodeInlineImage(dataUrl: string): { bytes: Buffer; extension: string } | null {
  const comma = dataUrl.indexOf(",");
  if (comma < 0) return null;
  const header = dataUrl.slice("data:".length, comma);
  // A percent sign that begins no escape stands for itself, as in the width of many a drawing.
  const payload = decodeURIComponent(dataUrl.slice(comma + 1).replace(/%(?![0-9a-f]{2})/gi, "%25"));
  const mediaType = header.split(";", 1)[0]?.toLowerCase() || "image/png";
  return {
    bytes: /;base64/i.test(header) ? Buffer.from(payload, "base64") : Buffer.from(payload),
    extension: EXTENSIONS.get(mediaType) ?? "png",
  };
}
