/*
 * Checks on a fake clock how pictures share the host's memory: the oldest goes on, the others
 * wait, and one that stalls is given up. Small pictures must all fit without waiting.
 */
import { afterEach, expect, it, vi } from "vitest";
import { lengthOf } from "./pass-on-picture";
import { PictureRoom } from "./picture-room";

afterEach(() => vi.useRealTimers());

it("lets in so much of many pictures, goes on with the oldest, and gives up one that others wait for in vain", async () => {
  vi.useFakeTimers();
  const pictures = Array.from({ length: 100 }, () => new PictureRoom());
  const read = pictures.map(() => 0);
  const readOn = async (at: number, pieces: number) => {
    for (; read[at] !== pieces; read[at]!++) await pictures[at]?.takeMore();
  };
  const together = () => read.reduce((sum, pieces) => sum + pieces);
  // The first comes to half, and no further.
  void readOn(0, 15);
  for (const at of read.keys()) if (at) void readOn(at, 30);
  // Runs the promise steps that are due, but none of the 20-second timers.
  await vi.advanceTimersByTimeAsync(0);
  expect(read[0]).toBe(15);
  expect(together()).toBeLessThan(80);

  const lost = vi.fn();
  pictures[0]?.lost.catch(lost);
  // The first picture takes nothing more, so a waiting one finds its bytes unchanged after 20
  // seconds and rejects its `lost`.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(lost).toHaveBeenCalled();
  // Being lost frees nothing by itself; leaving does, and makes the second picture the oldest.
  pictures[0]?.leave();
  await vi.advanceTimersByTimeAsync(0);
  expect(read[1]).toBe(30);
  for (const picture of pictures) picture.leave();
});

it("lets hundreds of small pictures come slowly, and trusts no length that says nothing", async () => {
  vi.useFakeTimers();
  const length = { name: "Content-Length", value: "50000" };
  const pictures = Array.from({ length: 300 }, () => new PictureRoom(lengthOf([length])));
  const lost = vi.fn();
  let begun = 0;
  for (const picture of pictures) {
    picture.lost.catch(lost);
    void picture.takeMore().then(() => begun++);
  }
  // 300 times 50,000 bytes is 15,000,000, below the 64 MiB for all, so none waits and no timer
  // starts.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([begun, lost.mock.calls.length]).toEqual([300, 0]);
  for (const picture of pictures) picture.leave();
  const packed = { name: "content-encoding", value: "gzip" };
  expect(lengthOf([length, packed])).toBe(lengthOf([]));
});
