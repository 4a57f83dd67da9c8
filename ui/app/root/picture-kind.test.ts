/*
 * Feeds pictureKind hand-made PNGs as data addresses, just long enough for the bytes that it looks
 * at.
 */
import { expect, it } from "vitest";
import { pictureKind } from "./picture-kind";

it.each([
  ["IDAT", "still"],
  ["acTL", "animated"],
])(
  "tells by the beginning of a picture with %s that is on its way, and reads none of the rest",
  async (part, answer) => {
    // The header claims 4 bytes, so the walk goes from 8 to 8 + 12 + 4 = 24 and finds the name at
    // 28.
    const png = `\x89PNG\r\n\x1a\n\0\0\0\x04IHDR12345678\0\0\0\x00${part}`;
    const address = `data:image/png;base64,${btoa(png.padEnd(60_000))}`;
    expect(await pictureKind(address, 1)).toBe(answer);
    expect(await pictureKind(`${address}, of which nobody could read this`, 1)).toBe(answer);
  },
);

it.each([
  [0, "still"],
  [1, "endless"],
])("refuses a huge PNG that is drawn in several passes (%s)", async (interlaced, answer) => {
  // Twelve bytes of filling put the flag at byte 28, where it is read.
  const sizes = `${"\0".repeat(12)}${String.fromCharCode(interlaced)}`;
  const png = `\x89PNG\r\n\x1a\n\0\0\0\x0dIHDR${sizes}1234\0\0\0\x00IDAT`;
  expect(await pictureKind(`data:image/png;base64,${btoa(png)}`, 140_000_000)).toBe(answer);
});
