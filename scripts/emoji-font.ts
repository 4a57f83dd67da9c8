import { brotliCompressSync, brotliDecompressSync, constants } from "node:zlib";
import type { Plugin } from "vite";

const HEADER = 48;
/** The numbers of the tables that a font names by their place in the format's list. */
const GLYF = 10;
const LOCA = 11;
const SVG = 36;
const NAMED_IN_FULL = 63;

/** Cuts one table out of a font in the WOFF2 format; the others keep the form in which they are packed. */
export function withoutSvgTable(font: Buffer): Buffer {
  let at = HEADER;
  const number = () => {
    let value = 0;
    for (;;) {
      const byte = font.readUInt8(at++);
      value = value * 128 + (byte & 127);
      if (byte < 128) return value;
    }
  };
  const entries: Buffer[] = [];
  const kept: [start: number, end: number][] = [];
  let packedAt = 0;
  let cut = 0;
  for (let left = font.readUInt16BE(12); left > 0; left--) {
    const start = at;
    const flags = font.readUInt8(at++);
    const [table, form] = [flags & 63, flags >> 6];
    if (table === NAMED_IN_FULL) at += 4;
    const length = number();
    const isTransformed = table === GLYF || table === LOCA ? form !== 3 : form !== 0;
    const packed = isTransformed ? number() : length;
    if (table === SVG) cut = length;
    else {
      entries.push(font.subarray(start, at));
      kept.push([packedAt, packedAt + packed]);
    }
    packedAt += packed;
  }
  if (cut === 0) return font;

  const tables = brotliDecompressSync(font.subarray(at, at + font.readUInt32BE(20)));
  const packed = brotliCompressSync(Buffer.concat(kept.map(([start, end]) => tables.subarray(start, end))), {
    params: { [constants.BROTLI_PARAM_QUALITY]: 6, [constants.BROTLI_PARAM_LGWIN]: 22 },
  });
  const header = Buffer.from(font.subarray(0, HEADER));
  const directory = Buffer.concat(entries);
  const length = HEADER + directory.length + packed.length;
  const padding = -length & 3;
  header.writeUInt32BE(length + padding, 8);
  header.writeUInt16BE(entries.length, 12);
  // Each table has an entry of 16 bytes in the font that is unpacked, and begins at a multiple of four.
  header.writeUInt32BE(font.readUInt32BE(16) - 16 - ((cut + 3) & ~3), 16);
  header.writeUInt32BE(packed.length, 20);
  // What lies behind the tables is left away.
  header.fill(0, 28);
  return Buffer.concat([header, directory, packed, Buffer.alloc(padding)]);
}

/**
 * The emoji's package draws each of them twice. The browser under the client knows only one of the two ways, and the other
 * is most of the file.
 */
export function slimEmojiFont(): Plugin {
  return {
    name: "slim-emoji-font",
    generateBundle(_, bundle) {
      for (const output of Object.values(bundle)) {
        if (output.type === "asset" && /noto-color-emoji.*\.woff2$/.test(output.fileName))
          output.source = withoutSvgTable(Buffer.from(output.source));
      }
    },
  };
}
