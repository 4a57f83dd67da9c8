/*
 * Feeds `readJpeg` with pictures built from bytes, whole and cut off, and checks size, passes and
 * the verdict on drawing time. Each case gets the two opening bytes of a JPEG and is read as a
 * beginning, so null means that more bytes are needed.
 */
import { expect, it } from "vitest";
import { readJpeg } from "./read-jpeg";

/**
 * The length is two bytes, high one first, and counts itself.
 */
const part = (marker: number, ...content: number[]) => [
  255,
  marker,
  (content.length + 2) >> 8,
  (content.length + 2) & 255,
  ...content,
];
/**
 * Full of 255, which would pass for markers if the part were not skipped by its length.
 */
const camera = part(0xe1, ...Array(60_000).fill(255));
const [atOnce, inPasses] = [0xc0, 0xc2].map((marker) => part(marker, 8, 1, 0, 2, 0, 3)) as [number[], number[]];
const large = [8, 0x2e, 0xe0, 0x2e, 0xe0];
/**
 * The bytes after the part stand for picture data; neither 255, 0 nor the restart marker 255, 0xd0
 * may count as a part.
 */
const passes = (count: number) =>
  Array(count)
    .fill([...part(0xda, 0), 1, 255, 0, 255, 0xd0, 7])
    .flat();
const end = [255, 0xd9];
const usual = { pixels: 256 * 512, passes: 10, isEndless: false };
/**
 * 144 million points times 12 are 1.728 billion, under the limit of 2 billion; the 14th pass goes
 * over it.
 */
const largest = { pixels: 12_000 ** 2, passes: 12, isEndless: false };

it.each([
  ["a photo", [...camera, ...inPasses, ...passes(10), ...end], usual],
  ["one that is written at once, whatever follows", [...atOnce, ...passes(200)], { ...usual, passes: 0 }],
  ["one with something else behind it", [...inPasses, ...passes(10), ...end, ...passes(200)], usual],
  [
    "one of many passes",
    [...camera, ...inPasses, 255, ...passes(200), ...end],
    { ...usual, passes: 101, isEndless: true },
  ],
  ["a large photo", [...part(0xc2, ...large, 3), ...passes(12), ...end], largest],
  [
    "a large one of many passes",
    [...part(0xc2, ...large, 3), ...passes(50), ...end],
    { ...largest, passes: 14, isEndless: true },
  ],
  ["a large one for printers", [...part(0xc0, ...large, 4), ...end], { ...largest, passes: 40, isEndless: true }],
  ["the beginning of a photo", camera.slice(0, 30_000), null],
  ["a beginning that ends in the size", atOnce.slice(0, 8), null],
  ["the beginning of one in passes", [...inPasses, ...passes(50)], null],
])("tells of %s how much there is to draw", (_name, parts, answer) => {
  expect(readJpeg(Uint8Array.from([255, 0xd8, ...parts]), false)).toEqual(answer);
});
