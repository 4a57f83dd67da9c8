import { expect, it } from "vitest";
import { pictureKind } from "./picture-kind";

it.each([
  ["IDAT", "still"],
  ["acTL", "animated"],
])(
  "tells by the beginning of a picture with %s that is on its way, and reads none of the rest",
  async (part, answer) => {
    const png = `\x89PNG\r\n\x1a\n\0\0\0\x04IHDR12345678\0\0\0\x00${part}`;
    const address = `data:image/png;base64,${btoa(png.padEnd(60_000))}`;
    expect(await pictureKind(address, 1)).toBe(answer);
    expect(await pictureKind(`${address}, of which nobody could read this`, 1)).toBe(answer);
  },
);
