/*
 * Checks isEndlessJpeg on byte lists built from small parts instead of real pictures, with true,
 * false or null as the answer.
 */
import { expect, it } from "vitest";
import { isEndlessJpeg } from "./endless-jpeg";

/**
 * The length counts its own two bytes but not the marker's: with 8, six bytes of filling follow.
 */
const part = (marker: number, length: number, fill = 0) => [
  255,
  marker,
  length >> 8,
  length & 255,
  ...Array(length - 2).fill(fill),
];
const camera = part(0xe1, 60_000, 255);
/**
 * After the header comes drawn data, in which neither 255 0 nor 255 0xd0 begins a new part.
 */
const pass = [...part(0xda, 8), 1, 255, 0, 255, 0xd0, 7];
const passes = (count: number) => Array(count).fill(pass).flat();
const end = [255, 0xd9];

it.each([
  ["a photo", [...camera, ...part(0xc2, 11), ...passes(10), ...end], false],
  ["one that is written at once, whatever follows", [...part(0xc0, 11), ...passes(200)], false],
  ["one with something else behind it", [...part(0xc2, 11), ...passes(3), ...end, ...passes(200)], false],
  ["one of many passes", [...camera, ...part(0xc2, 11), 255, ...passes(200), ...end], true],
  ["the beginning of a photo", camera.slice(0, 30_000), null],
  ["the beginning of one in passes", [...part(0xc2, 11), ...passes(50)], null],
])("tells by %s whether it is drawn without end", (_name, parts, answer) => {
  expect(isEndlessJpeg(Uint8Array.from([255, 0xd8, ...parts]))).toBe(answer);
});
